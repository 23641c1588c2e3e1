// Looks for words in all Second Layers, from wherever the user is.
import { html, nothing } from 'lit-html';
import { openDialog } from '../../../page/kit/dialog.ts';
import { createPagedList, type PagedList } from '../../../page/kit/paged-list.ts';
import { t } from '../../../page/texts.ts';
import type { SearchHit } from '../../../shared/layers/meeting-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { foundRow, openElsewhere, tellFound } from './found-rows.ts';

const QUERY_LENGTH = 200;

export function searchAll(words: string): void {
  let hits: PagedList<SearchHit> | undefined;
  function search(query: string): void {
    if (!query) return;
    const list = createPagedList<SearchHit>({
      load: (offset) => askServer('search', { query, type: 'all', sort: 'new', offset }),
      key: ({ id, comment }) => comment ?? id,
      row: (hit) => foundRow(hit, open),
      nothing: () => html`<p class="note">${t('Keine passenden Inhalte.')}</p>`,
      further: () => t('Weitere Treffer'),
      redraw: dialog.redraw,
      signal: dialog.signal,
    });
    hits = list;
    void list.reload().then(() => hits === list && tellFound(list));
  }
  function open(hit: SearchHit): void {
    dialog.close();
    void openElsewhere(hit);
  }
  function submit(event: SubmitEvent): void {
    event.preventDefault();
    search(String(new FormData(event.target as HTMLFormElement).get('query')).trim());
  }
  const dialog = openDialog({
    className: 'search-all',
    heading: t('Second Layer durchsuchen'),
    intro: () => html`<form role="search" @submit=${submit}>
        <input class="input" name="query" enterkeyhint="search" required autofocus maxlength=${QUERY_LENGTH} dir="auto"
          aria-label=${t('Alle Second Layer durchsuchen')} .defaultValue=${words}>
        <button class="btn main">${t('Suchen')}</button></form>
      <p class="note">${t('Beiträge, Themen, Bewertungen und Kommentare. Webseiten-Chats sind nicht Teil dieser Suche.')}</p>`,
    body: () => hits?.draw() ?? nothing,
  });
  search(words.trim());
}
