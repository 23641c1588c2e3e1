// What operators did, page by page: the change log.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import {
  ACTIVITY_PAGE,
  type ActivityEntry,
  type ActivityFilters,
  type Outcome,
} from '../../../../shared/console/activity-actions.ts';
import { counted, NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { confirmed } from '../blocks/confirmed.ts';
import { chosen, optionsOf, settle } from '../blocks/follow.ts';
import { cursors } from '../blocks/pager.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type BadgeKind, badge, shortId } from '../blocks/signs.ts';
import { named, table } from '../blocks/table.ts';
import { type Open, type Page, view } from '../page.ts';
import { openChange } from './change.ts';
import { offerExport } from './export.ts';
import { OUTCOME_NAMES, outcomeName } from './outcomes.ts';

const SIGNS: Readonly<Record<Outcome, BadgeKind>> = {
  ok: 'online',
  denied: 'attention',
  failed: 'blocked',
  unknown: 'unknown',
};

function entries(page: Page, items: readonly ActivityEntry[]): TemplateResult {
  const heads = [named('Zeit'), 'Konto', 'Aktion', 'Ziel', 'Ergebnis', 'Details'];
  return table(
    heads,
    items.map((item, at) => ({
      key: item.correlationId ?? `${item.at}-${at}`,
      cells: [
        toTheMinute(item.at),
        item.actor?.id
          ? html`<b>${item.actor.username || 'Gelöschtes Konto'}</b> · ${shortId(item.actor.id)}`
          : `Gelöschtes Konto · ${NONE}`,
        html`<code>${item.action}</code>`,
        html`<span class="cut" title=${item.target}>${item.target}</span>`,
        badge(outcomeName(item.outcome), SIGNS[item.outcome] ?? ''),
        html`<button type="button" class="btn quiet small" @click=${() => openChange(page, item)}>Änderung ansehen</button>`,
      ],
    })),
    { look: 'list dense' },
  );
}

/** The chosen filters outlive a visit of another page. Typed ones count once somebody presses the button. */
let filters: ActivityFilters = {};

const field = (name: keyof ActivityFilters, label: string, placeholder: string, length: number) =>
  html`<input class="input" type=${name === 'query' ? 'search' : 'text'} name=${name} aria-label=${label} placeholder=${placeholder}
    maxlength=${length} .defaultValue=${filters[name] ?? ''}>`;

export const open: Open = (page) => {
  const pages = cursors();
  const log = confirmed(page, async () => {
    const refuseUnread = () => {
      if (page.offline) throw UserError.of('Das aktuelle Änderungsprotokoll ist offline nicht verfügbar.');
      if (!page.may('admin-activity')) throw UserError.of('Keine aktuelle Berechtigung für das Änderungsprotokoll.');
    };
    refuseUnread();
    const cursor = pages.at;
    const reply = await pages.placed(
      page.ask('admin-activity', { ...filters, ...(cursor && { cursor }), limit: ACTIVITY_PAGE }),
    );
    // The reader may have lost the right meanwhile.
    refuseUnread();
    if (!Array.isArray(reply.items)) throw UserError.of('Protokollantwort nicht bestätigt.');
    return reply;
  });
  function apply(event: SubmitEvent): void {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    filters = Object.fromEntries(new FormData(form));
    settle(form);
    pages.first();
    void page.refresh();
  }
  const tools = () => html`<form class="filters" novalidate @submit=${apply}>
    <div class="joined">${field('query', 'Protokoll durchsuchen', 'Änderungen durchsuchen', 100)}${field(
      'actor',
      'Akteur filtern',
      'Kontokennung',
      32,
    )}${field('eventAction', 'Aktion filtern', 'Exakte Aktion', 100)}</div>
    <span class="pick"><select name="outcome" aria-label="Ergebnis filtern">${optionsOf({
      '': 'Alle Ergebnisse',
      ...OUTCOME_NAMES,
    })}${chosen(filters.outcome ?? '')}</select>${icon('open', 's')}</span><button class="btn line small">Filtern</button></form>`;

  return view({
    load: log.load,
    failed: log.failed,
    draw() {
      const { now: latest, failure } = log;
      const next = latest?.more
        ? (latest.cursor ?? (latest as { readonly nextCursor?: string }).nextCursor)
        : undefined;
      return panel(
        {
          title: 'Aktivität & Änderungen',
          detail: 'Nachvollziehbare Änderungen mit Konto, Ziel und Ergebnis',
          look: 'area',
        },
        tools(),
        html`<p role="status" class=${failure ? 'alert' : ''}>${
          latest
            ? `Seite ${pages.number} · ${counted(latest.items.length, 'Eintrag', 'Einträge')} · serverseitig freigegebener Verlauf`
            : failure
        }</p>`,
        latest
          ? html`<div class="found">${latest.items.length > 0 ? entries(page, latest.items) : nothingHere('Keine passenden Einträge.')}</div>
            <div class="below">${pages.ways(next, page.refresh, { on: 'Weitere Änderungen →', counts: false })}${
              page.may('admin-activity-export')
                ? html`<button type="button" class="btn line small" @click=${press(page, () => offerExport(page, filters))}>JSON-Ausschnitt exportieren</button>`
                : nothing
            }</div>`
          : nothing,
        html`<p class="note">Private Kommunikation, Kennwörter, Sitzungsschlüssel und Befehlsinhalte werden nicht angezeigt. Alte Basiseinträge können weniger Details enthalten.</p>`,
      );
    },
  });
};
