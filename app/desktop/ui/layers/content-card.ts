// What somebody published, as the board shows it: a card with words, or a picture of the gallery.
import { html, nothing, type TemplateResult } from 'lit-html';
import { card } from '../../../page/kit/card.ts';
import { count, counted } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { addressesIn } from '../../../shared/addresses/addresses-in-text.ts';
import { beginningOf } from '../../../shared/clean-text.ts';
import type { LayerContent } from '../../../shared/layers/layer-contents.ts';
import { splitMentions } from '../../../shared/layers/mentions.ts';
import { ownTitle } from '../../../shared/layers/submission.ts';
import { face } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { moderatorButton } from '../moderation/moderator-button.ts';
import { ratingOf } from '../ratings/rating.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { bookmarkWords, commentWords } from '../writing/bookmarks.ts';
import { medium, publicMedium } from '../writing/medium.ts';
import { quotation, richText } from '../writing/rich-text.ts';

export interface CardParts {
  readonly layer: { readonly id: string; readonly url: string };
  open(item: LayerContent): void;
  bookmark(item: LayerContent): void;
  remove(item: LayerContent): Promise<unknown>;
  /** Runs after a moderator has taken something away. */
  gone(): unknown;
}

const EXCERPT = 280;
/** A list or a poem would fill the board with a word for each line. */
const LINES = 10;
const FULL = 5;

const lengthOf = (text: string) => Math.min(EXCERPT, text.split('\n', LINES).join('\n').length);
const cut = (text: string) => {
  const end = lengthOf(text);
  return text.length > end ? `${beginningOf(text, end)} …` : text;
};

/** Where an address or somebody's name begins that goes on behind this place. */
function splitAt(text: string, end: number): number | undefined {
  const address = addressesIn(text).find(({ index, address }) => index < end && index + address.length > end);
  if (address) return address.index;
  let start = 0;
  for (const [place, part] of splitMentions(text).entries()) {
    if (place % 2 && start < end && start + part.length > end) return start;
    start += part.length;
  }
  return undefined;
}

/** The beginning of a text. Half an address or name at its end would lead elsewhere, and becomes no link. */
function excerpt(text: string): unknown {
  const split = splitAt(text, lengthOf(text));
  return split === undefined ? richText(cut(text)) : richText(text.slice(0, split), cut(text).slice(split));
}

/** Anyone who wrote no title has one that only says how the text begins. */
export const isRepeated = (item: Pick<LayerContent, 'title' | 'body'>): boolean => item.body !== '' && !ownTitle(item);

export const givenStars = (rating = 0): TemplateResult => {
  const words = counted(rating, '1 Stern', '{count} Sterne');
  return html`<span class="given" role="img" aria-label=${words}>${'★'.repeat(rating)}<i>${'☆'.repeat(FULL - rating)}</i></span>`;
};

/** The server takes no report of what is one's own. `gone` refreshes what showed it, after a moderator took it away. */
export function menuOf(item: LayerContent, remove: () => Promise<unknown>, gone: () => unknown): TemplateResult {
  const { id, canDelete } = item;
  const menu = contentMenu({ kind: 'content', id, public: true, canDelete, canReport: !canDelete, onDelete: remove });
  return html`${menu}${moderatorButton('content', item, gone)}`;
}

export function contentCard(item: LayerContent, { layer, open, bookmark, remove, gone }: CardParts): TemplateResult {
  const { title, body, username, author, created, edited, files, actions, commentsCount, type } = item;
  const press = () => open(item);
  const pressPicture = ({ target }: Event) => target instanceof HTMLImageElement && press();
  // A title that only repeats how the text begins goes: the text itself opens the post.
  const repeats = isRepeated(item) && !addressesIn(body).length;
  const [first] = files;
  const words = body
    ? repeats
      ? html`<p class="first" dir="auto"><button type="button" @click=${press}>${cut(body)}</button></p>`
      : excerpt(body)
    : nothing;
  const way = html`<figcaption><button type="button" class="link" @click=${press}>${t('Öffnen & kommentieren')}</button></figcaption>`;
  return card({
    face: face({ user: author }, username, 's'),
    name: nameLink(markedMember(author, item), username),
    at: created * 1000,
    about: ratingOf({ kind: 'user', target: author, title: username }, item.authorStars, 'compact'),
    more: html`${edited ? html`<span class="edited">· ${t('bearbeitet')}</span>` : nothing}${menuOf(item, () => remove(item), gone)}`,
    title: repeats ? undefined : html`<button type="button" @click=${press}>${title}</button>`,
    body: html`${type === 'review' ? givenStars(item.rating) : nothing}${quotation(item, layer)}${words}${
      first
        ? html`<div @click=${pressPicture}>${publicMedium(first, title, way, true, !item.canDelete)}</div>`
        : nothing
    }`,
    foot: html`${ratingOf({ kind: 'content', target: item.id, title }, item.stars)}<span>${commentWords(commentsCount)}</span><button type="button" aria-pressed=${actions.bookmark} @click=${() =>
      bookmark(item)}>${bookmarkWords(actions)}</button>`,
  });
}

export function galleryPiece(item: LayerContent, { open, bookmark, remove, gone }: CardParts): TemplateResult {
  const { title, username, author, files, actions, commentsCount } = item;
  const press = () => open(item);
  const [first] = files;
  const preview = first ? medium(first, title) : nothing;
  const way = `${t('Öffnen & kommentieren')}: ${title}`;
  const bookmarkLabel = bookmarkWords(actions);
  return html`<article class="piece">
    ${
      first?.kind === 'video'
        ? html`<div class="view">${preview}</div>`
        : html`<div class="view" title=${way} @click=${press}>${preview}</div>`
    }${menuOf(item, () => remove(item), gone)}
    <h3><button type="button" class="cut" dir="auto" title=${title} @click=${press}>${title}</button></h3>
    <div class="line"><span class="who" role="img" aria-label=${username} title=${username}>${face({ user: author }, username, 's')}</span>
      ${ratingOf({ kind: 'content', target: item.id, title }, item.stars, 'compact')}
      <span class="rate" title=${commentWords(commentsCount)}>${icon('chat', 'xs')}<span aria-hidden="true">${count(commentsCount)}</span
        ><span class="sr">${commentWords(commentsCount)}</span></span>
      <button type="button" class="btn icon small" title=${bookmarkLabel} aria-label=${bookmarkLabel} aria-pressed=${actions.bookmark}
        @click=${() => bookmark(item)}>${icon('mark', 's')}</button></div>
  </article>`;
}
