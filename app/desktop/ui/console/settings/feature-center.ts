// What owners set for the whole service, and every function of the console, to be found by its name.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { backupClock } from '../../../../shared/console/backup-window.ts';
import { number, toTheSecond } from '../../../../shared/console/formats.ts';
import type {
  FeatureCatalogEntry,
  FeatureCenter,
  OperatingGroup,
  SettingsFieldSpec,
} from '../../../../shared/console/operating-actions.ts';
import { whyFailed } from '../blocks/attempt.ts';
import { facts, nothingHere, panel, row, sheet } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type Open, type Page, view } from '../page.ts';
import { controlApp } from './control-app.ts';
import { editGroup } from './edit-group.ts';

/** How many milliseconds lie between two questions: others seldom change what is shown here. */
const POLL_INTERVAL = 30_000;
/** The group that is set on the page about mails instead. */
const ELSEWHERE: OperatingGroup = 'releaseMail';

function settingText({ unit = '', display }: SettingsFieldSpec, value: boolean | number | undefined): string {
  if (typeof value === 'boolean') return value ? 'Aktiviert' : 'Ausgeschaltet';
  return display === 'time' ? `${backupClock(value)} · Europe/Berlin` : `${number(value)} ${unit}`.trim();
}

const standOf = ({ catalog, at, preview }: FeatureCenter) =>
  `${catalog.length} erfasste Funktionen · Stand ${toTheSecond(at)} · ${
    preview
      ? 'isolierte Produktvorschau: Betriebswerte sind Beispiele; Speichern ist hier gesperrt.'
      : 'laufende Änderungen brauchen weiterhin ihre Freigabe.'
  }`;

const lower = (text: string) => text.toLocaleLowerCase('de');

export const open: Open = (page) => {
  if (page.role !== 'owner') {
    return view({ draw: () => nothingHere('Diese Steuerung ist dem Inhaber vorbehalten.') });
  }
  let search = '';
  let applied = '';
  let failure = '';
  /** Whether an answer was missing since the page was opened. */
  let wasUnsure = false;

  function find({ currentTarget }: Event): void {
    search = lower((currentTarget as HTMLInputElement).value);
    page.redraw();
  }
  const edit = (model: FeatureCenter, group: OperatingGroup) => () =>
    editGroup(page, model, group, (applies) => {
      applied = `${applies} `;
      page.redraw();
    });

  const settingsPanel = (model: FeatureCenter, group: OperatingGroup) => {
    const { title, fields } = model.groups[group];
    const rows = Object.entries(fields).map(
      ([key, spec]) => [spec.label, settingText(spec, model.settings[key])] as const,
    );
    return panel(
      { title, detail: `Einstellungsstand ${model.settings.revision}` },
      facts(rows, ['Einstellung', 'Aktueller Wert']),
      html`<div class="acts"><button type="button" class="btn line small" aria-label=${`${title} einstellen`}
        @click=${edit(model, group)}>Einstellen</button></div>`,
    );
  };
  const card = (
    model: FeatureCenter,
    { title, description, controls, page: place, settingsGroup }: FeatureCatalogEntry,
  ) =>
    html`<li><h3>${title}</h3>${description ? html`<p>${description}</p>` : nothing}<small>${controls}</small><span>${
      place === page.key ? nothing : linkToPage(page, place, 'Bereich öffnen', title)
    }${
      settingsGroup && settingsGroup !== ELSEWHERE
        ? html`<button type="button" class="btn quiet small here" aria-label=${`${title}: hier einstellen`}
            @click=${edit(model, settingsGroup)}>Hier einstellen</button>`
        : nothing
    }</span></li>`;

  function catalogue(model: FeatureCenter) {
    const found = model.catalog.filter(({ title, group, description, controls }) =>
      lower([title, group, description, controls].join(' ')).includes(search),
    );
    if (found.length === 0) return html`<div class="panel">${nothingHere('Keine passende Funktion gefunden.')}</div>`;
    return [...Map.groupBy(found, ({ group }) => group)].map(([title, entries]) =>
      panel(
        { title, detail: `${entries.length} ${entries.length === 1 ? 'Funktion' : 'Funktionen'}` },
        html`<ul class="functions">${entries.map((entry) => card(model, entry))}</ul>`,
      ),
    );
  }

  return view({
    wait: () => POLL_INTERVAL,
    async load() {
      const found = await page.ask('admin-feature-center', {});
      applied = failure = '';
      return found;
    },
    failed(error) {
      wasUnsure = true;
      failure = `Bestand momentan nicht bestätigt: ${whyFailed(error)}. Letzte Werte bleiben sichtbar.`;
    },
    draw(model) {
      const groups = (Object.keys(model.groups) as OperatingGroup[]).filter((group) => group !== ELSEWHERE);
      return html`${panel(
        { title: 'Funktionen & Einstellungen', look: 'intro', health: wasUnsure ? 'attention' : undefined },
        html`<p class="note">Menschlich bedienbar · KI ist optional. Alle vorhandenen Verwaltungsbereiche an einem Ort. Suche eine Funktion, öffne ihren zuständigen Bereich oder ändere die hier angebotenen Betriebseinstellungen. Deine Freigaben und der endgültige Veröffentlichungsknopf bleiben im Bereich Entwicklung &amp; Vorschau.</p>
        <div class="filters"><form class="find" @submit=${(event: Event) => event.preventDefault()}><input type="search"
            placeholder="Funktion, Einstellung oder Bereich suchen" aria-label="Funktionskatalog durchsuchen" @input=${find}></form>
          <button type="button" class="btn line small" @click=${press(page, page.refresh)}>${icon('reload', 's')}Bestand neu laden</button>
          <p class="note" role="status">${applied}${failure || standOf(model)}</p></div>`,
      )}${sheet(row(groups.map((group) => settingsPanel(model, group))), catalogue(model), byHand(page, model), model.controlApp ? controlApp(page, model.controlApp) : nothing)}`;
    },
  });
};

const linkToPage = (
  page: Page,
  to: FeatureCatalogEntry['page'],
  words: string,
  what: string,
): TemplateResult | typeof nothing =>
  page.mayOpen(to)
    ? html`<button type="button" class="btn quiet small" aria-label=${`${what}: ${words}`} @click=${() => page.go(to)}>${words}</button>`
    : nothing;

const byHand = (page: Page, { humanOperation, limits }: FeatureCenter): TemplateResult =>
  panel(
    {
      title: 'Ohne KI vom Vorgang bis zur Veröffentlichung',
      detail: 'Alle Schritte bleiben durch Menschen bedienbar',
    },
    html`<ol class="by-hand">${humanOperation.map(
      ({ step, detail, page: to }) =>
        html`<li><span><b>${step}</b> · ${detail}</span>${linkToPage(page, to, 'Öffnen', step)}</li>`,
    )}</ol>`,
    limits.map((text) => html`<p class="note">${text}</p>`),
  );
