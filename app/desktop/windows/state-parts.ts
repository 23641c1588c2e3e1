// Makes the parts of a snapshot that travel: the fields whose text is new to the document, and of long lists only the
// new rows. Texts are compared, not objects, for some records change in place.
import type { AppState, BrowserGroup } from '../../shared/app-state.ts';

/** One field of a snapshot. */
interface Part {
  readonly number: number;
  readonly texts: readonly string[];
  /** What is new since the part that the document has; nothing when it is the same. */
  since(before: Part | undefined): string | undefined;
}
export type Parts = ReadonlyMap<string, Part>;

let lastPartNumber = 0;

/** Keeps the last comparison, because most windows have the same part before this one. */
function createPart(texts: readonly string[], compare: (before: Part | undefined) => string): Part {
  // The number stands for the part before: the part itself would keep its own predecessor, and so all that ever were.
  let lastNews: { readonly before: number | undefined; readonly news: string | undefined } | undefined;
  const same = (before: Part | undefined) =>
    before?.texts.length === texts.length && texts.every((text, place) => text === before.texts[place]);
  return {
    number: ++lastPartNumber,
    texts,
    since(before) {
      if (!lastNews || lastNews.before !== before?.number) {
        lastNews = { before: before?.number, news: same(before) ? undefined : compare(before) };
      }
      return lastNews.news;
    },
  };
}

const textOf = (value: unknown): string => JSON.stringify(value) ?? 'null';

/**
 * A list as runs of the rows that the document has, each with its first place and the one after its last, and the new
 * rows between them: `[[0,7],{…},[8,400]]`.
 */
function runs(previousRows: readonly string[], rows: readonly string[]): string {
  let places: ReadonlyMap<string, number> | undefined;
  const placeOf = (row: string) => {
    places ??= new Map(previousRows.map((text, place) => [text, place]));
    return places.get(row);
  };
  const parts: string[] = [];
  let [start, end] = [0, 0];
  const close = () => {
    if (end > start) parts.push(`[${start},${end}]`);
  };
  rows.forEach((row, index) => {
    if (row === previousRows[end]) {
      end++;
      return;
    }
    close();
    // Nearly always a row has changed where it stands: then nobody needs to look for it.
    const changed = index + 1 < rows.length && rows[index + 1] === previousRows[end + 1];
    const place = changed ? undefined : placeOf(row);
    if (place === undefined) parts.push(row);
    start = place ?? end + 1;
    end = place === undefined ? start : place + 1;
  });
  close();
  return `[${parts.join()}]`;
}

/** Rows are never changed in place, and stay the same as long as nothing in them is new. */
const rowTexts = new WeakMap<object, string>();
function rowText(row: object): string {
  const known = rowTexts.get(row);
  if (known !== undefined) return known;
  const text = textOf(row);
  rowTexts.set(row, text);
  return text;
}

const rowsPart = (rows: readonly object[]): Part => {
  const texts = rows.map(rowText);
  return createPart(texts, (before) => runs(before?.texts ?? [], texts));
};

interface GroupText {
  readonly id: string;
  readonly own: string;
  readonly tabs: readonly string[];
}
interface GroupsPart extends Part {
  readonly groups: readonly GroupText[];
}

/** A group stays the same as long as its browser tells nothing new. */
const groupTexts = new WeakMap<BrowserGroup, GroupText>();
function groupText(browser: BrowserGroup): GroupText {
  const known = groupTexts.get(browser);
  if (known) return known;
  const { tabs, ...group } = browser;
  const text = { id: group.id, own: textOf(group), tabs: tabs.map(rowText) };
  groupTexts.set(browser, text);
  return text;
}

function browsersPart(browsers: readonly BrowserGroup[]): GroupsPart {
  const groups = browsers.map(groupText);
  const texts = groups.flatMap(({ own, tabs }) => [own, ...tabs]);
  const compare = (before: Part | undefined) => {
    const known = (before as GroupsPart | undefined)?.groups ?? [];
    const news = groups.map(({ id, own, tabs }) => {
      const had = known.find((group) => group.id === id)?.tabs ?? [];
      return `${own.slice(0, -1)},"tabs":${runs(had, tabs)}}`;
    });
    return `[${news.join()}]`;
  };
  return { ...createPart(texts, compare), groups };
}

function partOf(field: string, value: unknown): Part {
  if (field === 'rooms') return rowsPart(value as AppState['rooms']);
  if (field === 'browsers') return browsersPart(value as AppState['browsers']);
  const text = textOf(value);
  return createPart([text], () => text);
}

export const partsOf = (fields: Partial<AppState>): Parts =>
  new Map(Object.entries(fields).map(([field, value]) => [field, partOf(field, value)]));

/** The text of what is new; nothing when all is as it was. */
export function news(before: Parts | undefined, next: Parts): string | undefined {
  const changed = [...next].flatMap(([field, each]) => {
    const text = each.since(before?.get(field));
    return text === undefined ? [] : [`${JSON.stringify(field)}:${text}`];
  });
  return changed.length ? `{${changed.join()}}` : undefined;
}
