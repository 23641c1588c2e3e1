// All that members have published for everybody, the newest first.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { statusLine } from '../../../../page/kit/status.ts';
import {
  type PublicItem,
  type PublicPage,
  type PublicView,
  SEARCH_LENGTH,
} from '../../../../shared/moderation/moderation-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { filters } from '../blocks/filters.ts';
import { cursors } from '../blocks/pager.ts';
import { nothingHere, panel } from '../blocks/panel.ts';
import { type Open, type Page, view } from '../page.ts';
import { deleteContent } from './delete-content.ts';
import { openContent } from './open-content.ts';
import { contentAuthor, headingOf, kindOf, typeOf, VIEWS } from './public-item.ts';
import { contentMedia } from './public-media.ts';

/** The filter and the place in the list outlive a visit of another page. */
const filter: { kind: PublicView; search: string } = { kind: 'all', search: '' };
const pages = cursors();

const PREVIEW =
  'Isolierter Arbeitsstand: Diese Inhalte und Löschungen gehören ausschließlich zur getrennten Testdatenbank.';
const PUBLIC =
  'Nur öffentlich geteilte Inhalte. Persönliche Nachrichten, private Gruppen und private Profilbeiträge sind ausgeschlossen.';

/** The kinds of content that can be chosen. If the server doesn't name them, the reader's rights decide. */
function offeredViews(page: Page, allowed: readonly PublicView[] | undefined): Readonly<Record<string, string>> {
  const may: Readonly<Partial<Record<PublicView, boolean>>> = {
    rating: page.may('moderation-ratings'),
    image: page.may('moderation-media'),
    video: page.may('moderation-media'),
    'profile-media': page.may('moderation-media'),
    chat: page.role !== 'moderator',
  };
  const views = Object.entries(VIEWS) as [PublicView, string][];
  return Object.fromEntries(views.filter(([view]) => (allowed ? allowed.includes(view) : may[view] !== false)));
}

function deletion(page: Page, item: PublicItem, { chatModeration }: PublicPage): TemplateResult | typeof nothing {
  if (!page.may('moderation-delete')) return nothing;
  const waits = item.deletion?.ready === false || (item.kind === 'chat' && chatModeration?.ready === false);
  const why = waits ? item.deletion?.reason || chatModeration?.reason : undefined;
  return html`<button type="button" class="btn bad small" ?disabled=${waits} title=${why ?? nothing}
    @click=${() => deleteContent(page, item)}>Löschen</button>${why ? html`<p class="note">${why}</p>` : nothing}`;
}

function row(page: Page, given: PublicItem, reply: PublicPage): TemplateResult {
  const item = given.kind ? given : { ...given, kind: filter.kind as PublicItem['kind'] };
  const { id, kind, title, body, bodyTruncated, files = [] } = item;
  const types = [...new Set(files.map(({ mime }) => mime))].join(', ');
  return html`<article class="item" data-dashboard-key=${`${kind}:${id}`}><h3>${headingOf(item)}</h3>
    <p class="note kind">${kindOf(item)} · ${typeOf(item)}</p>${contentAuthor(page, item)}
    ${body && body !== title ? html`<p class="wording told">${body}${bodyTruncated ? ' …' : ''}</p>` : nothing}
    ${files.length > 0 ? html`<p class="note files">${files.length} ${files.length === 1 ? 'Medium' : 'Medien'} · ${types}</p>${contentMedia(page, files, 4)}` : nothing}
    <div class="acts"><button type="button" class="btn line small" @click=${() => openContent(page, { kind, id })}>Prüfen & Details</button>${deletion(page, item, reply)}</div></article>`;
}

export const open: Open = (page) => {
  const load = async () =>
    (await pages.placed(page.ask('moderation-list', { ...filter, cursor: pages.at }))) as PublicPage;
  return view({
    load: () =>
      load().catch((error) => {
        if (!(error instanceof UserError) || error.status !== 403 || filter.kind === 'all') throw error;
        // The reader may no longer see this kind, and would find no filter to choose another.
        filter.kind = 'all';
        pages.first();
        return load();
      }),
    draw(reply) {
      const { items, nextCursor, allowedKinds, preview, chatModeration, issues = [] } = reply;
      const isAboutChat = filter.kind === 'all' || filter.kind === 'chat';
      return html`${filters({
        choices: [
          { name: 'kind', label: 'Inhaltsbereich', options: offeredViews(page, allowedKinds), list: true, first: true },
        ],
        search: {
          label: 'Öffentliche Inhalte durchsuchen',
          placeholder: 'Text, Nutzername, öffentliche Adresse oder ID',
          length: SEARCH_LENGTH,
        },
        values: filter,
        deeds: page.mayOpen('reports')
          ? html`<button type="button" class="btn line small" @click=${() => page.go('reports')}>Inhalts- und Nutzermeldungen</button>`
          : nothing,
        change(values) {
          // Another kind is searched for the same words as before, not for what was typed since.
          if (values.kind === filter.kind) filter.search = values.search ?? '';
          filter.kind = values.kind as PublicView;
          pages.first();
          return page.refresh();
        },
      })}
      ${panel(
        {
          title: 'Öffentlich veröffentlichte Inhalte',
          detail: 'Alle Bereiche gemeinsam oder gezielt filtern · 25 Einträge pro Seite',
        },
        html`<p class="note">${preview === true ? PREVIEW : PUBLIC}</p>`,
        chatModeration?.ready === false && isAboutChat ? html`<p class="note">${chatModeration.reason}</p>` : nothing,
        issues.map((text) => statusLine({ text, tone: 'bad' })),
        items.length > 0
          ? html`<div class="rows">${repeat(
              items,
              ({ kind, id }) => `${kind} ${id}`,
              (item) => row(page, item, reply),
            )}</div>`
          : nothingHere('Keine passenden öffentlichen Inhalte gefunden.'),
      )}
      <div class="below">${pages.ways(nextCursor, page.refresh)}</div>`;
    },
  });
};
