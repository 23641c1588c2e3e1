// What a state changes, in the owner's words: an item for each page and area. Each changed file is in exactly one.
import { oneDigit } from '../../app/shared/console/formats.ts';
import type { ChangedFile, ReviewGroup, SinceApproval } from '../../app/shared/console/review-workspace.ts';
import { inBerlin } from '../in-berlin.ts';
import type { FileList } from './file-list.ts';
import type { PageState } from './states.ts';

export const AREAS = [
  {
    id: 'design.website',
    label: 'Design · Website DE / EN / ES / FR',
    group: 'design',
    holds: /\.(?:css|woff2|png|svg)$/,
  },
  { id: 'content', label: 'Website · Inhalte & Funktionen', group: 'product', holds: /(?:)/ },
] as const satisfies readonly { id: string; label: string; group: ReviewGroup; holds: RegExp }[];
export type AreaId = (typeof AREAS)[number]['id'];

const LOOK = 'In beiden Designs und auf dem Telefon ansehen.';
const READ = 'In allen vier Sprachen lesen und jedem Link folgen.';

/**
 * A file belongs to the first page whose pattern it fits. The last text tells how to see what the page's functions do.
 */
const PAGES = [
  ['konto', 'Kontoseite', /^konto\./, 'Anmelden, den Namen ändern, wieder abmelden.'],
  ['control-login', 'Anmeldung zum Control Room', /^control-login\./, 'Vom Control Room abmelden und wieder anmelden.'],
  ['open', 'Seite für geteilte Links', /^open\./, 'Einen geteilten Link im Browser öffnen und in die App wechseln.'],
  ['anleitung', 'Anleitung', /^(?:ANLEITUNG|guide)[.-]/, 'Ein Thema suchen, öffnen und die Sprache wechseln.'],
  ['startseite', 'Startseite', /^index\./, READ],
  ['impressum', 'Impressum', /^impressum\./, READ],
  ['datenschutz', 'Datenschutz', /^datenschutz\./, READ],
  ['downloads', 'Downloads', /^downloads\./, 'Jeden Download öffnen und die Angaben vergleichen.'],
  ['mitmachen', 'Mitmachen', /^mitmachen\./, READ],
  ['unterstuetzen', 'Unterstützen', /^unterstuetzen\./, 'Jeden Weg zur Unterstützung bis zur Zahlung öffnen.'],
  [
    'informationen',
    'Informationsseiten gemeinsam',
    /^about\./,
    'Startseite, Datenschutz und Downloads öffnen, Sprache und Design wechseln.',
  ],
  ['rest', 'Übrige Dateien', /(?:)/, 'Startseite und Kontoseite öffnen: Schrift, Bilder und Lizenzen sind da.'],
] as const satisfies readonly (readonly [id: string, title: string, holds: RegExp, test: string])[];

interface Place {
  readonly area: (typeof AREAS)[number];
  readonly page: (typeof PAGES)[number];
}
const keyOf = ({ area, page }: Place) => `${area.id}/${page[0]}`;
/** Every read asks for the places of all files, and there may be thousands. */
const places = new Map<string, Place>();
const MOST = 10_000;

function placeOf(file: string): Place {
  const known = places.get(file);
  if (known) return known;
  const area = AREAS.find(({ holds }) => holds.test(file)) ?? AREAS[1];
  const page = PAGES.find(([, , holds]) => holds.test(file)) ?? PAGES[0];
  if (places.size >= MOST) places.clear();
  places.set(file, { area, page });
  return { area, page };
}
export const areaOf = (file: string): AreaId => placeOf(file).area.id;

export interface Change {
  readonly area: AreaId;
  readonly id: string;
  readonly title: string;
  readonly before: string;
  readonly after: string;
  readonly test: string;
  readonly files: Readonly<Record<string, ChangedFile>>;
}

const time = inBerlin({ dateStyle: 'medium', timeStyle: 'short' });
function sizeText(bytes: number): string {
  return bytes < 1_000_000 ? `${oneDigit.format(bytes / 1000)} KB` : `${oneDigit.format(bytes / 1_000_000)} MB`;
}

/** "22.08.2026, 13:38 · 3 Dateien · 48,9 KB": nobody writes notes, so these facts have to do. */
function factsOf(state: PageState | undefined, names: readonly string[]): string {
  const sizes = names.flatMap((name) => state?.files[name]?.size ?? []);
  if (!state || sizes.length === 0) return 'Nicht vorhanden';
  const count = sizes.length === 1 ? '1 Datei' : `${sizes.length} Dateien`;
  return [time.format(state.builtAt), count, sizeText(sizes.reduce((sum, size) => sum + size, 0))].join(' · ');
}

function differences(before: FileList, after: FileList): [file: string, ChangedFile][] {
  const names = [...new Set([...Object.keys(before), ...Object.keys(after)])].sort();
  return names.flatMap((file) => {
    const [old, now] = [before[file], after[file]];
    if (old?.sha256 === now?.sha256) return [];
    return [[file, { before: old?.sha256 ?? '', after: now?.sha256 ?? '', size: now?.size ?? 0 }]];
  });
}

export function changesOf(served: PageState | undefined, working: PageState): Change[] {
  const changed = Map.groupBy(differences(served?.files ?? {}, working.files), ([file]) => keyOf(placeOf(file)));
  return AREAS.flatMap((area) =>
    PAGES.flatMap((page) => {
      const files = changed.get(keyOf({ area, page }));
      if (!files) return [];
      const [id, title, , test] = page;
      const isDesign = area.group === 'design';
      const names = files.map(([file]) => file);
      return {
        area: area.id,
        id,
        title: isDesign ? `${title} · Aussehen` : title,
        before: factsOf(served, names),
        after: factsOf(working, names),
        test: isDesign ? LOOK : test,
        files: Object.fromEntries(files),
      };
    }),
  );
}

export interface ChangedPage {
  readonly title: string;
  readonly file: string;
}

/** Gives the pages on which one sees what changed. What many pages share shows on the first of them. */
export function pagesOf(changes: readonly Pick<Change, 'id'>[], files: FileList): ChangedPage[] {
  const documents = Object.keys(files).filter((file) => file.endsWith('.html'));
  const home = documents.find((file) => file === 'index.html');
  const changedDocuments = changes.flatMap(({ id }) => {
    // The German document of a page has the shortest name.
    const [own = home] = documents
      .filter((file) => placeOf(file).page[0] === id)
      .sort((one, other) => one.length - other.length);
    return own ?? [];
  });
  return [...new Set(changedDocuments)].map((file) => ({ title: placeOf(file).page[1], file }));
}

/** What the owner ticked last, and when. */
export interface LastTick {
  readonly at: number;
  readonly state: string;
  readonly test: string;
}

/** Compares the change with the state on which it was ticked: that one's list is kept. */
export function sinceTick(change: Change, working: PageState, tick: LastTick, then: FileList): SinceApproval {
  const here = differences(then, working.files).filter(([file]) => {
    const { area, page } = placeOf(file);
    return area.id === change.area && page[0] === change.id;
  });
  const files = here.map(([path, { before, after }]) => ({
    kind: before === '' ? 'neu' : after === '' ? 'entfernt' : 'geändert',
    path,
    before,
    after,
  }));
  const [first] = files;
  const otherCount = files.length - 1;
  const also =
    otherCount === 0 ? '' : otherCount === 1 ? ' und eine weitere Datei' : ` und ${otherCount} weitere Dateien`;
  const descriptionChanged = tick.test !== change.test;
  return {
    at: Math.floor(tick.at / 1000),
    candidate: tick.state,
    changed: files.length > 0 || descriptionChanged,
    descriptionChanged,
    ...(descriptionChanged && { previousDescription: tick.test, currentDescription: change.test }),
    files,
    ...(first && { delta: `Seitdem ${otherCount === 0 ? 'wurde' : 'wurden'} ${first.path}${also} geändert.` }),
  };
}

/** Gives the number of the state's design: one more when styles, fonts or pictures have changed. */
export function designOf(served: PageState | undefined, files: FileList): number {
  const isNew = differences(served?.files ?? {}, files).some(([file]) => areaOf(file) === 'design.website');
  return (served?.design ?? 0) + Number(isNew);
}
