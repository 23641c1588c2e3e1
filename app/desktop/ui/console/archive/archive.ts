// What was public and was deleted, case by case: whether that was right, and what its author says to it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../page/kit/icon.ts';
import {
  ARCHIVE_PAGE,
  type ArchiveActions,
  type ArchiveCard,
  type ArchivePerson,
} from '../../../../shared/console/archive-actions.ts';
import { counted, toTheMinute } from '../../../../shared/console/formats.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { confirmed } from '../blocks/confirmed.ts';
import { chosen, optionsOf, settle } from '../blocks/follow.ts';
import { cursors } from '../blocks/pager.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { badge, shortId } from '../blocks/signs.ts';
import { type Open, type Page, view } from '../page.ts';
import {
  APPEALS,
  appealOf,
  ERASED,
  isShown,
  isWaiting,
  KINDS,
  mayReadChats,
  personText,
  REVIEWS,
  reviewOf,
} from './archive-words.ts';
import { openCase } from './open-case.ts';

const NOTE =
  'Gesicherte öffentliche Beiträge, Kommentare und Medien sowie bestätigte Global- und Webseitenchats. Private und Gruppenchats sind ausgeschlossen, auch für Inhaber und volle Administratoren. Frühere Löschungen ohne vollständige Sicherung werden nicht nachträglich als wiederherstellbar ausgewiesen. Bei vollständiger Kontolöschung entfallen Archivinhalt, Medien und Wiederherstellung; ein inhaltfreier Prüfvermerk bleibt.';

const person = (given: ArchivePerson | undefined) =>
  given?.username ? html`<b>${given.username}</b> · ${shortId(given.id)}` : personText(given);

function card(page: Page, item: ArchiveCard): TemplateResult {
  const { id, preview, accountErased, author, deletedBy, deletedAt, deletionState, reason, case: reviewed } = item;
  const { restoredAt } = item;
  const appeal = APPEALS[appealOf(reviewed)];
  const review = REVIEWS[reviewOf(reviewed)];
  return html`<article class="case" data-dashboard-key=${`case:${id}`}>
    <h3 class="cut">${accountErased ? ERASED : preview?.title || preview?.body || 'Öffentlicher Inhalt'}</h3>
    <p class="note author">Verfasser: ${accountErased ? 'Konto vollständig gelöscht' : person(author)}</p>
    <p class="note by">${
      deletionState === 'pending' ? 'Entfernung noch nicht bestätigt · angefragt durch: ' : 'Gelöscht durch: '
    }${person(deletedBy)} · ${toTheMinute(deletedAt)}</p>
    <p class="note reason">${accountErased ? 'Nur inhaltfreier Prüfvermerk.' : reason || 'Kein Löschgrund erfasst'}</p>
    <p class="state">${restoredAt ? html`${badge('Wiederhergestellt', 'online')} · ${toTheMinute(restoredAt)}` : review}${
      restoredAt && appealOf(reviewed) === 'none'
        ? nothing
        : html` · ${isWaiting(reviewed) ? badge(appeal, 'attention') : appeal}`
    }</p>
    ${
      page.may('admin-archive-detail')
        ? html`<button type="button" class="btn line small" @click=${() => openCase(page, id)}>Inhalt & Prüfung öffnen</button>`
        : nothing
    }</article>`;
}

type ArchiveFilter = Pick<ArchiveActions['admin-archive']['in'], 'kind' | 'status'>;

/** The chosen filters and the place in the list outlive a visit of another page. */
let chosenFilter: ArchiveFilter = { kind: 'all', status: 'all' };
const pages = cursors();

export const open: Open = (page) => {
  const refuseUnread = () => {
    if (page.offline) throw UserError.of('Das Löscharchiv ist offline nicht zugänglich. Bitte online anmelden.');
    if (!page.may('admin-archive')) throw UserError.of('Keine aktuelle Berechtigung für das Löscharchiv.');
  };
  const archive = confirmed(page, async () => {
    refuseUnread();
    const cursor = pages.at;
    const reply = await pages.placed(
      page.ask('admin-archive', { ...chosenFilter, ...(cursor && { cursor }), limit: ARCHIVE_PAGE }),
    );
    // The reader may have lost the right meanwhile.
    refuseUnread();
    if (!Array.isArray(reply.items) || reply.privateMessagesIncluded !== false) {
      throw UserError.of('Der öffentliche Archivbereich wurde nicht bestätigt.');
    }
    return reply;
  });
  function apply(event: SubmitEvent): void {
    event.preventDefault();
    const form = event.currentTarget as HTMLFormElement;
    chosenFilter = Object.fromEntries(new FormData(form)) as unknown as ArchiveFilter;
    settle(form);
    pages.first();
    void page.refresh();
  }
  const list = (name: keyof ArchiveFilter, label: string, options: Readonly<Record<string, string>>) =>
    html`<span class="pick"><select name=${name} aria-label=${label}>${optionsOf(options)}${chosen(chosenFilter[name])}</select>${icon('open', 's')}</span>`;
  const { chat, ...others } = KINDS;
  const tools = () => html`<form class="filters" novalidate @submit=${apply}>
    ${list('kind', 'Archivierter Inhaltsbereich', mayReadChats(page) ? { ...others, chat } : others)}
    ${list('status', 'Prüfstand', { all: 'Alle Prüfstände', ...REVIEWS })}
    <button class="btn line small">Anzeigen</button></form>`;

  return view({
    load: archive.load,
    failed: archive.failed,
    draw() {
      const { now: latest, failure } = archive;
      const items = latest?.items.filter((item) => isShown(page, item)) ?? [];
      return panel(
        {
          title: 'Löscharchiv & Prüfung',
          detail: 'Öffentliche Inhalte, Entscheidungen und Inhaltseinsprüche',
          look: 'area',
        },
        tools(),
        html`<p role="status" class=${failure ? 'alert' : ''}>${latest ? `Seite ${pages.number} · ${counted(items.length, 'öffentlicher Vorgang', 'öffentliche Vorgänge')}` : failure}</p>`,
        latest
          ? html`<div class="found">${
              items.length > 0
                ? html`<div class="rows">${repeat(
                    items,
                    ({ id }) => id,
                    (item) => card(page, item),
                  )}</div>`
                : nothingHere('Keine passenden gesicherten öffentlichen Inhalte.')
            }</div>
            <div class="below">${pages.ways(latest.nextCursor, page.refresh, { on: 'Weitere Vorgänge →', counts: false })}</div>`
          : nothing,
        html`<p class="note">${NOTE}</p>`,
      );
    },
  });
};
