// What a post has to be like before it can be published: the editor and the server judge it the same way.

/** How many code points a title may have, and the beginning of the text that stands in for a missing one. */
export const SUBJECT_LENGTH = 200;
/** How many UTF-16 code units the text may have. */
export const BODY_LENGTH = 20_000;
/** How many code points a quote may have, once each run of white space is a single blank. */
const QUOTE_LENGTH = 500;
/** How many pictures and films a post may have, gallery items and own files together. */
export const MOST_MEDIA = 8;

export const pointsIn = (text: string): number => Array.from(text).length;

/** The title, or without one the beginning of the text. */
export const subjectOf = (title: string, body: string): string =>
  title.trim() || Array.from(body.trim()).slice(0, SUBJECT_LENGTH).join('');

/** The title that somebody wrote, without a beginning of the text that stood in for one. */
export const ownTitle = ({ title, body }: { readonly title: string; readonly body: string }): string =>
  title === subjectOf('', body) ? '' : title;

/** The text as a quote; nothing where it can't be quoted. */
export function quoteIn(text: string): string | undefined {
  if (/[\u0000-\u0008\u000e-\u001f\u007f-\u009f]/.test(text)) return undefined;
  const quote = text.replace(/\s+/g, ' ').trim();
  return pointsIn(quote) <= QUOTE_LENGTH ? quote : undefined;
}
