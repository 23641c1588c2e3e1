// What an appearance document may say: colours that can be read, a few choices, and short notices without links.
import { isRecord } from '../../shared/is-record.ts';
import { LANGUAGES, type Language } from '../../shared/texts/language.ts';

export interface Notice {
  readonly title?: string;
  readonly message?: string;
  readonly tip?: string;
}
export interface ExtensionAppearance {
  readonly schema: 1;
  readonly palette: Readonly<Record<keyof typeof PALETTE, string>>;
  readonly layout: Readonly<Record<keyof typeof LAYOUT, string>>;
  readonly notices: Readonly<Partial<Record<Language, Notice>>>;
}

/** The colours as the style sheet has them. */
const PALETTE = { accent: '#633783', highlight: '#08747b', surface: '#edf8fd' };
const TEXT = '#082d50';
const MUTED = '#526d80';
const WHITE = '#ffffff';

/** The first of each is what the style sheet shows. */
const LAYOUT = {
  density: ['comfortable', 'compact'],
  corners: ['soft', 'rounded', 'square'],
  noticePosition: ['top', 'bottom'],
};
/** How many UTF-16 units each line of a notice may have. */
const LENGTHS = { title: 60, message: 180, tip: 160 };
/** Markup, characters that nobody sees, and web addresses. */
const FORBIDDEN = /[<>\u0000-\u001f\u007f-\u009f\u2028-\u202e\u2066-\u2069]|https?:\/\/|www\./i;

type Fields = Readonly<Record<string, unknown>>;

/** The record, if it has no other members than these. A missing one counts as empty. */
function recordWithOnly(value: unknown, names: readonly string[]): Fields | undefined {
  if (value === undefined || value === null) return {};
  return isRecord(value) && Object.keys(value).every((name) => names.includes(name)) ? value : undefined;
}

function luminance(colour: string): number {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((place) => {
    const share = Number.parseInt(colour.slice(place, place + 2), 16) / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

export function contrast(one: string, other: string): number {
  const [darker = 0, lighter = 0] = [luminance(one), luminance(other)].sort((a, b) => a - b);
  return (lighter + 0.05) / (darker + 0.05);
}

const isReadable = ({ accent, highlight, surface }: typeof PALETTE) =>
  [
    [WHITE, accent],
    [surface, accent],
    [surface, TEXT],
    [surface, MUTED],
  ].every(([one = '', other = '']) => contrast(one, other) >= 4.5) &&
  [surface, WHITE].every((colour) => contrast(colour, highlight) >= 3);

function noticeIn(value: unknown): Notice | undefined {
  const given = isRecord(value) ? recordWithOnly(value, Object.keys(LENGTHS)) : undefined;
  const lines = Object.entries(given ?? {});
  const isGood = ([name, text]: (typeof lines)[number]) =>
    typeof text === 'string' && text.length <= LENGTHS[name as keyof Notice] && !FORBIDDEN.test(text);
  if (!given || !lines.every(isGood)) return undefined;
  return Object.fromEntries(lines.map(([name, text]) => [name, String(text).trim()]));
}

/** With a single fault, nothing of the document is used. */
export function validateAppearance(value: unknown): ExtensionAppearance | undefined {
  const document = isRecord(value) ? recordWithOnly(value, ['schema', 'palette', 'layout', 'notices']) : undefined;
  const palette = recordWithOnly(document?.palette, Object.keys(PALETTE));
  const layout = recordWithOnly(document?.layout, Object.keys(LAYOUT));
  const noticesByLanguage = recordWithOnly(document?.notices, LANGUAGES);
  if (document?.schema !== 1 || !palette || !layout || !noticesByLanguage) return undefined;
  if (!Object.values(palette).every((colour) => typeof colour === 'string' && /^#[0-9a-f]{6}$/i.test(colour))) {
    return undefined;
  }
  const isKnown = ([name, choice]: [string, unknown]) =>
    LAYOUT[name as keyof typeof LAYOUT].some((known) => known === choice);
  if (!Object.entries(layout).every(isKnown)) return undefined;
  const colours = { ...PALETTE, ...palette };
  const notices = Object.entries(noticesByLanguage).map(([language, notice]) => [language, noticeIn(notice)] as const);
  if (!isReadable(colours) || notices.some(([, notice]) => !notice)) return undefined;
  const choices = Object.entries(LAYOUT).map(([name, [first]]) => [name, layout[name] ?? first]);
  return { schema: 1, palette: colours, layout: Object.fromEntries(choices), notices: Object.fromEntries(notices) };
}
