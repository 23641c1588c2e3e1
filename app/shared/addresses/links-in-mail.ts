// What mail programs make a link of in plain text: much more than begins with "https://".

/** "boese.example", also in an address for mail, with whatever stands before and behind it. */
const NAMED_HOST = /[\p{L}\p{M}\d-]\.(?:[a-z]{2,}|xn--[a-z\d-]+|(?!\p{Script=Latin})\p{L}[\p{L}\p{M}]+)(?![\p{L}\d])/iu;
/** A telephone number may have points, too, but it has five or more groups. */
const NUMBERED_HOST = /(?<![\d.])\d{1,3}(?:\.\d{1,3}){3}(?!\.?\d)/;
/** "https://…", and a folder of another computer: \\name. */
const PATH = /:\/\/|\\\\[\p{L}\d]/u;

/**
 * The first word with a link in it. Each program has its own list of endings, so "gleich.Jo" counts as well: whoever
 * sees the word knows what to do.
 */
export const mailLinkIn = (text: string): string | undefined =>
  text.split(/\s+/).find((word) => [NAMED_HOST, NUMBERED_HOST, PATH].some((link) => link.test(word)));
