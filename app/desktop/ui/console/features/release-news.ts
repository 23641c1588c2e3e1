// News of versions by mail: whether they go out, why, and the owner's switches.
import { html, nothing } from 'lit-html';
import { RELEASE_MAIL, type ReleaseMailSwitch, type ReleaseNews } from '../../../../shared/console/features-actions.ts';
import { NONE, toTheSecond } from '../../../../shared/console/formats.ts';
import { ownOf } from '../../../../shared/word-for.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { tick } from '../blocks/fields.ts';
import { withOwnChoices } from '../blocks/own-choices.ts';
import { ownerPassword } from '../blocks/owner-password.ts';
import { facts, panel } from '../blocks/panel.ts';
import { table } from '../blocks/table.ts';
import type { Page } from '../page.ts';

type Settings = NonNullable<ReleaseNews['settings']>;

const SWITCHES = Object.entries(RELEASE_MAIL) as readonly (readonly [ReleaseMailSwitch, string])[];
const REASONS: Readonly<Record<string, string>> = {
  'operator-paused': 'Vom Inhaber pausiert',
  'publication-unconfirmed': 'Veröffentlichung nicht bestätigt',
  'publication-in-progress': 'Veröffentlichung läuft noch',
  'news-build-not-published': 'Neuigkeitenstand noch nicht veröffentlicht',
  'evidence-missing': 'Änderungsnachweis fehlt',
  'evidence-invalid': 'Änderungsnachweis nicht gültig',
  'app-change-published': 'Veröffentlichte App-Änderung belegt',
  'no-app-change': 'Keine App-Änderung in dieser Veröffentlichung',
  'component-paused': 'Versand für betroffene Komponente pausiert',
};
const reasonOf = (key: string) => ownOf(REASONS, key) ?? 'Kein bestätigter Grund übermittelt';
const yesOrNo = (is: boolean | undefined) => (is === undefined ? 'Nicht bestätigt' : is ? 'Ja' : 'Nein');

function evidence({ eligibility, lastWorker, applies, consent }: ReleaseNews) {
  const notes = [applies, consent].filter(Boolean).map((text) => html`<p class="note">${text}</p>`);
  if (!eligibility) return notes;
  const { allowed, reason, build, at, components } = eligibility;
  return html`<div class="one-column">${facts(
    [
      ['Zulässigkeit', allowed ? 'Nach geltenden Regeln zulässig' : 'Aktuell nicht freigegeben'],
      ['Grund', reasonOf(reason)],
      ['Geprüfter Build', build || NONE],
      ['Prüfzeit', toTheSecond(at)],
      ['PC-App geändert', yesOrNo(components?.pcapp?.changed)],
      ['Web-App geändert', yesOrNo(components?.webapp?.changed)],
      ['Letzter Versandlauf', toTheSecond(lastWorker?.at)],
    ],
    ['Versandnachweis', 'Stand'],
  )}</div>${notes}`;
}

function change(page: Page, settings: Settings, revision: number): Edit {
  const names = SWITCHES.map(([name]) => name);
  const password = ownerPassword(names, settings, 'Inhaberpasswort · nur zum erneuten Aktivieren');
  const dialog = openEdit(page, {
    heading: 'Versionsneuigkeiten einstellen',
    className: 'small',
    fields:
      () => html`<div class="checks">${SWITCHES.map(([name, label]) => tick({ name, label, value: settings[name] === true }))}</div>
      ${password.field()}`,
    send: 'Speichern',
    async submit(data) {
      const values = Object.fromEntries(names.map((name) => [name, data.has(name)]));
      await page.ask('admin-feature-save', { group: 'releaseMail', revision, values, ...password.typed(data) });
      await page.refresh();
    },
    conflict: 'Lade die aktuellen Werte erneut, bevor du speicherst.',
    reload: withOwnChoices(async () => {
      const { settings: newest, revision: now } = (await page.ask('admin-mail', {})).releaseNews ?? {};
      return newest && (() => change(page, newest, Number(now)));
    }),
  });
  password.watch(dialog);
  dialog.element.querySelector<HTMLElement>(`[name=${names[0]}]`)?.focus();
  return dialog;
}

export function releaseNews(page: Page, news: ReleaseNews = {}) {
  const { settings, revision, note } = news;
  const head = { title: 'Versionsneuigkeiten per E-Mail', detail: 'Versandsteuerung für App und Web-App' };
  if (!settings || !Number.isInteger(revision)) {
    return panel(
      { ...head, health: 'attention' },
      html`<p class="note">Der Einstellungsstand ist noch nicht bestätigt. Es wird keine Versandfreigabe angenommen.</p>`,
    );
  }
  return panel(
    head,
    table(
      ['Bereich', 'Aktueller Versandstatus'],
      SWITCHES.map(([key, label]) => ({
        key,
        cells: [label, settings[key] === true ? 'Aktiviert' : html`<span class="muted">Pausiert</span>`],
      })),
    ),
    html`<button type="button" class="btn soft" @click=${() => change(page, settings, Number(revision))}>Versand einstellen</button>
      <p class="note">Es werden weiterhin nur die vorhandenen Versandregeln und individuellen Abonnements berücksichtigt. Pausieren erzeugt keine E-Mail. Erneutes Aktivieren benötigt dein Inhaberpasswort.</p>
      ${note ? html`<p class="note">${note}</p>` : nothing}`,
    evidence(news),
  );
}
