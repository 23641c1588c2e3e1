// "Meine Favoriten", for windows without the list of saved pages.
import { html, type TemplateResult } from 'lit-html';
import { drawNews } from '../../../page/kit/blind-press.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { createLeavingRows } from '../../../page/kit/leaving-rows.ts';
import { longList } from '../../../page/kit/long-list.ts';
import { bareAddress, mark, placed } from '../../../page/kit/place.ts';
import { failed } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import { type AccountFavorite, favouriteKey } from '../../../shared/pages/account-favourites.ts';
import { UserError } from '../../../shared/user-error.ts';
import { favouriteKindWords } from '../faces/favourite-kinds.ts';
import { request } from '../ground/bridge.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { collectionFilter } from '../levels/collection-filter.ts';
import { favourites } from '../pages/own-favourites.ts';

function openFavourites(): void {
  if (!requireAccount()) return;
  let allFavourites: readonly AccountFavorite[] | undefined;
  /** The favourites of the chosen collection. */
  let shownFavourites: readonly AccountFavorite[] = [];
  let trouble = '';
  const redraw = () => drawNews(dialog.redraw);

  async function attempt(step: () => Promise<unknown>): Promise<void> {
    trouble = '';
    try {
      await step();
    } catch (error) {
      trouble = failureText(error);
    }
    redraw();
  }
  const press = (step: () => Promise<unknown>) => async (event: Event) => {
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    await attempt(step);
    button.disabled = false;
  };

  async function read(): Promise<void> {
    allFavourites = await favourites.read(true);
    shownFavourites = allFavourites;
    redraw();
    const filter = dialog.element.querySelector<HTMLElement>('.filter');
    if (!filter || !allFavourites.length) return;
    await collectionFilter(filter, allFavourites, (items) => {
      shownFavourites = items;
      redraw();
    });
  }

  const load = () =>
    attempt(async () => {
      try {
        await read();
        retry.stop();
      } catch (error) {
        retry.after(error);
        throw error;
      }
    });

  async function visit({ kind, url, title }: AccountFavorite): Promise<void> {
    const reply = await request('open-page', { url, title, scope: kind === 'site' ? 'site' : 'page' })
      // A Second Layer's own window may open other Second Layers, but no whole pages.
      .catch(() => request('open-layer', { url, title }))
      .catch((): { ok: false; error?: string } => ({ ok: false }));
    if (!reply.ok) throw UserError.of(reply.error || 'Die Webseite konnte nicht geöffnet werden.');
    dialog.close();
  }

  const leaving = createLeavingRows(redraw);
  const removed = new Set<AccountFavorite>();
  const remove = (favourite: AccountFavorite) =>
    leaving.remove(favouriteKey(favourite), async () => {
      await favourites.set(favourite, false);
      removed.add(favourite);
    });
  const isHere = (favourite: AccountFavorite) => !removed.has(favourite) && !leaving.has(favouriteKey(favourite));

  function row(favourite: AccountFavorite): TemplateResult {
    const { kind, url, title } = favourite;
    const host = URL.parse(url)?.hostname ?? '';
    return html`<li class="placed" ${placed(host)} title=${url}>
      ${mark(host)}
      <div class="what"><b class="cut" dir="auto">${title || host}</b><small class="cut">${favouriteKindWords(kind)} · ${bareAddress(url)}</small></div>
      <span class="acts">
        <button type="button" class="btn line small" @click=${press(() => visit(favourite))}>${t('Öffnen')}</button>
        <button type="button" class="btn quiet small" @click=${press(() => remove(favourite))}>${t('Entfernen')}</button>
      </span>
    </li>`;
  }

  const dialog = openDialog({
    heading: t('Meine Favoriten'),
    className: 'favourites',
    intro: () => statusLine({ text: allFavourites ? trouble : '', tone: 'bad' }),
    body: () => html`<div class="filter"></div><p class="note">${t('Second Layer und Webseiten-Chats · mit deinem Konto auf allen Geräten verfügbar.')}</p>
      ${!allFavourites && trouble ? failed(trouble, retry.now) : ''}
      ${shownFavourites.length ? html`<ul>${longList(shownFavourites.filter(isHere), favouriteKey, row)}</ul>` : ''}
      ${allFavourites && !allFavourites.some(isHere) ? html`<p class="note">${t('Markiere einen Second Layer oder Webseiten-Chat mit ☆ Favorit.')}</p>` : ''}`,
  });
  const retry = tryAgain(load, dialog.signal);
  void load();
}

/** Opens the list of favourites, or that of all saved pages if the window around this page has one. */
export function showFavourites(): void {
  const host = globalThis.frameElement ? window.parent : window;
  const { TivoraSavedPages: list } = host as { TivoraSavedPages?: { open?(): unknown } };
  if (list?.open) list.open();
  else openFavourites();
}
