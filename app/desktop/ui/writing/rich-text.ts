// What people wrote, with its links, its mentions, and up to three media below. It never becomes markup.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { wordsOf } from '../../../page/kit/label.ts';
import { linkedText } from '../../../page/kit/linked-text.ts';
import { bareAddress } from '../../../page/kit/place.ts';
import { t } from '../../../page/texts.ts';
import { format } from '../../../shared/addresses/site-presentation.ts';
import type { LayerContent } from '../../../shared/layers/layer-contents.ts';
import { splitMentions } from '../../../shared/layers/mentions.ts';
import { mentionLink } from '../faces/name-link.ts';
import { request } from '../ground/bridge.ts';
import { mediaLinks, openLink } from './media-links.ts';

const withMentions = (words: string) =>
  splitMentions(words).map((part, place) => (place % 2 ? mentionLink(part) : part));

/** `rest` follows without links or mentions. */
export const richText = (text: string, rest = ''): TemplateResult =>
  html`<p dir="auto">${linkedText(text, openLink, withMentions)}${rest}</p>${mediaLinks.previews(text)}`;

/** The address with which a browser goes to the passage itself, as far as the page still has it. */
function passageAddress(page: string, quote: string): string {
  const url = new URL(page);
  const [anchor = ''] = url.hash.slice(1).split(':~:');
  url.hash = `${anchor}:~:text=${encodeURIComponent(quote).replaceAll('-', '%2D')}`;
  return url.href;
}

async function openPassage(page: string, quote: string): Promise<void> {
  const opened = await request('open-share-service', passageAddress(page, quote)).catch(() => undefined);
  if (!opened?.ok) openLink(page);
}

/** A passage of the page, as with a highlighter. Only the open page can be turned to. */
export function quotation({ quote, layer }: LayerContent, open: { readonly id: string; readonly url: string }) {
  const words = quote?.replace(/\s+/g, ' ').trim();
  if (!words) return undefined;
  const way = html`<figcaption><button type="button" class="link" @click=${() => openPassage(open.url, words)}>${wordsOf(
    t('Originalstelle öffnen ↗'),
  )}</button>${icon('ext', 'xs')}</figcaption>`;
  return html`<figure class="passage"><blockquote dir="auto"><span>${words}</span></blockquote>${layer === open.id ? way : ''}</figure>`;
}

/** Which page a review is about. */
export function ratedAddress(url: string): TemplateResult {
  const { fullAddress } = format(url);
  return html`<p class="note rated"><span>${t('Bewertet wird:')}</span> <span class="cut" tabindex="0" role="note" title=${fullAddress}
    aria-label=${fullAddress}>${bareAddress(fullAddress)}</span></p>`;
}
