// What of a selected text may become the draft of a post, and where it stands.
import type { BrowserTab, MenuClick } from '../browser-api.ts';
import type { QuoteNotice } from '../open-pages.ts';
import { classifyURL, layerFor } from '../site-keys.ts';

/** A selection with more UTF-16 units is never looked at. */
const LONGEST_SELECTION = 8192;
const LONGEST_SOURCE = 2048;
/** How many characters a quote may have, as people count them. */
const LONGEST_QUOTE = 500;

export interface Quote {
  readonly quote: string;
  readonly source: string;
}

/** `tab` is the tab as it is now, and `clicked` as it was when somebody chose the entry. */
export function quoteIn(click: MenuClick, clicked: BrowserTab, tab: BrowserTab | undefined): Quote | QuoteNotice {
  const { editable, frameId = 0, frameUrl, pageUrl, selectionText = '' } = click;
  if (!tab || tab.incognito || editable || tab.url !== clicked.url) return 'quote-protected';
  if ((pageUrl !== undefined && pageUrl !== tab.url) || (frameId > 0 && !frameUrl)) return 'quote-protected';
  const page = classifyURL(tab.url);
  const source = classifyURL(frameUrl || tab.url);
  if (!page.allowed || !source.allowed || !layerFor(source.url)) return 'quote-protected';
  if (new URL(source.url).origin !== new URL(page.url).origin) return 'quote-protected';
  if (source.url.length > LONGEST_SOURCE) return 'quote-protected';
  if (selectionText.length > LONGEST_SELECTION) return 'quote-too-long';
  const quote = selectionText.replace(/\s+/gu, ' ').trim();
  if (!quote || /[\u0000-\u001f\u007f]/.test(quote)) return 'quote-open-failed';
  return [...quote].length > LONGEST_QUOTE ? 'quote-too-long' : { quote, source: source.url };
}
