// Looks for words in this Second Layer, or in all of them.
import { html, nothing } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { createPagedList, type Page, type PagedList } from '../../../page/kit/paged-list.ts';
import { t } from '../../../page/texts.ts';
import type { MeetingActions, SearchHit } from '../../../shared/layers/meeting-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { profileNow } from '../ground/state.ts';
import { backToBoard } from './back-to-board.ts';
import { foundRow, openElsewhere, tellFound } from './found-rows.ts';
import type { View, ViewContext } from './views.ts';

type SearchQuery = Omit<MeetingActions['search']['in'], 'offset'>;

/** The last search: anyone who opens a hit finds the others again, also when it led to another Second Layer. */
interface LastSearch {
  readonly profile: string;
  readonly wanted: SearchQuery;
  /** The fields of the form, as they were filled in. */
  readonly fields: Readonly<Record<string, unknown>>;
  readonly page: Page<SearchHit>;
  readonly opened: string;
}
let lastSearch: LastSearch | undefined;

const keyOf = ({ id, comment }: SearchHit) => comment ?? id;

const DAY = 86_400;
const TYPES = {
  all: 'Alle Inhalte',
  post: 'Beiträge',
  comment: 'Kommentare',
  review: 'Bewertungen',
  image: 'Bilder',
  video: 'Videos',
} as const;
const PERIODS = { 0: 'Jeder Zeitraum', 1: 'Letzte 24 Stunden', 7: 'Letzte 7 Tage', 30: 'Letzte 30 Tage' } as const;

/** The period counts from the moment of the press, so that further pages belong to the same search. */
function wantedIn(form: FormData, layer: string): SearchQuery {
  const days = Number(form.get('period'));
  return {
    query: String(form.get('query')),
    type: form.get('type') as SearchQuery['type'],
    sort: form.get('sort') as SearchQuery['sort'],
    since: days ? Math.floor(Date.now() / 1000) - days * DAY : 0,
    ...(form.get('area') === 'current' ? { layer } : {}),
  };
}

export function openSearch({ layer: { layer }, signal, redraw, navigate }: ViewContext): View {
  let hits: PagedList<SearchHit> | undefined;
  let needsFocus = true;
  let opened = '';
  const isMine = lastSearch?.profile === profileNow() && (lastSearch.wanted.layer ?? layer.id) === layer.id;
  const before = isMine ? lastSearch : undefined;

  function open(hit: SearchHit): void {
    const { id, comment } = hit;
    opened = keyOf(hit);
    if (hit.layer !== layer.id) void openElsewhere(hit);
    else void navigate('detail', { type: 'layer', id: layer.id, item: id, ...(comment ? { comment } : {}) });
  }
  function look(search: SearchQuery, fields: LastSearch['fields'], page?: Page<SearchHit>): PagedList<SearchHit> {
    const list = createPagedList<SearchHit>({
      load: (offset) => askServer('search', { ...search, offset }),
      key: keyOf,
      row: (hit) => foundRow(hit, open),
      further: () => t('Weitere Treffer'),
      nothing: () => html`<p class="note">${t('Keine passenden Inhalte.')}</p>`,
      before: page,
      redraw,
      signal,
    });
    const keep = () => {
      if (hits === list && list.loaded)
        lastSearch = { profile: profileNow(), wanted: search, fields, page: list.shown, opened };
    };
    signal.addEventListener('abort', keep, { once: true });
    return list;
  }
  function search(event: SubmitEvent): void {
    event.preventDefault();
    const form = new FormData(event.target as HTMLFormElement);
    const wanted = wantedIn(form, layer.id);
    if (!wanted.query.trim()) return;
    opened = '';
    const list = look(wanted, Object.fromEntries(form));
    hits = list;
    void list.reload().then(() => hits === list && tellFound(list));
  }
  if (before) {
    hits = look(before.wanted, before.fields, before.page);
    // The list is renewed a moment later, because this runs in the middle of drawing.
    queueMicrotask(hits.refresh);
  }

  const choice = (name: string, label: string, options: readonly (readonly [string, string])[]) =>
    html`<label class="pick"><span class="sr">${label}</span><select name=${name} aria-label=${label}>${options.map(
      ([value, text]) => html`<option value=${value} ?selected=${before?.fields[name] === value}>${text}</option>`,
    )}</select>${icon('open', 's')}</label>`;

  return {
    draw: () => html`<section class="finding">${backToBoard({ navigate })}
      <form role="search" @submit=${search}>
        <div class="line"><input class="input" name="query" type="search" required maxlength="200" dir="auto" value=${before?.wanted.query ?? ''}
          placeholder=${t('Beiträge, Kommentare, Bewertungen und Medien durchsuchen')} aria-label=${t('Second Layer durchsuchen')}>
          <button class="btn main">${t('Suchen')}</button></div>
        <div class="choices">
          ${choice('area', t('Bereich'), [
            ['current', t('Dieser Second Layer')],
            ['all', t('Alle Second Layer')],
          ])}
          ${choice(
            'type',
            t('Inhaltstyp'),
            Object.entries(TYPES).map(([value, text]) => [value, t(text)]),
          )}
          ${choice(
            'period',
            t('Zeitraum'),
            Object.entries(PERIODS).map(([value, text]) => [value, t(text)]),
          )}
          ${choice('sort', t('Sortierung'), [
            ['new', t('Neueste zuerst')],
            ['activity', t('Zuletzt aktiv')],
          ])}
        </div>
        <p class="note">${t('Webseiten-Chats behalten die letzten 300 Nachrichten und sind nicht durchsuchbar. Persönliche Chats und Gruppen durchsuchst du rechts.')}</p>
      </form>
      ${hits ? html`<h2>${t('Suchergebnisse')}</h2>${hits.draw()}` : nothing}
    </section>`,
    settle() {
      if (!needsFocus) return;
      needsFocus = false;
      const field = document.querySelector<HTMLInputElement>('.finding [name=query]');
      const row = document.querySelector<HTMLElement>(`.finding [data-share-id="${before?.opened}"] > .found`);
      row?.scrollIntoView({ block: 'center' });
      if (document.hasFocus()) (row ?? field)?.focus({ preventScroll: true });
      // The last words are selected, so that other ones take their place.
      if (!row) field?.select();
    },
  };
}
