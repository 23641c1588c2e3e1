// The states of the web pages that the server knows: the one that is built, those that were published, and what each of
// them held. A published one has a folder of its own, in which nothing ever changes.
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { releaseInfo, versionLabel } from '../../app/shared/updates/release-info.ts';
import { namesIn } from '../../platform/files/folders.ts';
import type { Ground } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import { newId } from '../new-id.ts';
import type { FileList } from './file-list.ts';

/** How many states can be restored. */
export const KEPT = 10;
/** A state that was never published is forgotten once there are so many newer ones. */
const REMEMBERED = 50;

export type Origin = 'build' | 'start' | 'restored' | 'feedback';

export interface PageState {
  /** The id is part of addresses. A state gets another one each time that it becomes the working one. */
  readonly id: string;
  /** The digest of the state's list of files. */
  readonly digest: string;
  readonly files: FileList;
  /** In milliseconds. */
  readonly builtAt: number;
  /** Designs are counted: which number this state's has. */
  readonly design: number;
  readonly origin: Origin;
  /** What its changes are to say beside their files, by their items: that they come from feedback, say. */
  readonly notes: Readonly<Record<string, object>>;
  /** How the build beside the server looked then: a state that came otherwise counts until it looks different. */
  readonly seen: string;
  /** When it became a restore point, in milliseconds. */
  readonly point?: number;
  readonly published?: { readonly version: string; readonly at: number; readonly changes: readonly PublishedChange[] };
}

export interface PublishedChange {
  readonly area: string;
  readonly item: string;
  readonly title: string;
}

export interface PublishedState extends Pick<PageState, 'id' | 'origin'>, NonNullable<PageState['published']> {}

export type NewState = Omit<PageState, 'id' | 'published' | 'point' | 'notes'> & Partial<Pick<PageState, 'notes'>>;

const STEPS = [
  `CREATE TABLE page_states (
    number INTEGER PRIMARY KEY AUTOINCREMENT, id TEXT NOT NULL UNIQUE, digest TEXT NOT NULL, files TEXT NOT NULL,
    built INTEGER NOT NULL, design INTEGER NOT NULL, origin TEXT NOT NULL, notes TEXT NOT NULL, seen TEXT NOT NULL,
    -- Once it is published: the how many-th it was.
    place INTEGER UNIQUE, version TEXT, published INTEGER, changes TEXT,
    -- When it became a restore point: all of its files lie in its folder.
    point INTEGER
  )`,
  // It began with the numbers of the disk and of the file.
  `UPDATE page_states SET seen = substr(seen, instr(seen, ':') + 1);
  UPDATE page_states SET seen = substr(seen, instr(seen, ':') + 1)`,
];

export const migratePageStates = (database: Ground['database']): void => migrate(database, 'page-states', STEPS);

export const siteLabel = (version: string): string =>
  versionLabel(version, releaseInfo.build).replace(/^[A-Z]+/, 'SITE');

export interface States {
  /** The published one that people see. */
  served(): PageState | undefined;
  /** The state that was published before: its pages may still be open somewhere. */
  before(): PageState | undefined;
  newest(): PageState | undefined;
  find(id: string): PageState | undefined;
  /** The restore points, the newest first. However many drafts came since, the last two that were published are there. */
  history(): PageState[];
  /** Makes a state a restore point, or no longer one: a damaged one can't come back. */
  keep(id: string, isPoint: boolean): void;
  /** Ids of the states that came after the served one, the newest first. */
  since(): string[];
  /** Every publication, the newest first. */
  released(): PublishedState[];
  /** An id for a state whose files come first: its folder stays. */
  newId(): string;
  add(state: NewState, id?: string): PageState;
  /** No number comes twice. */
  nextVersion(): string;
  publish(id: string, changes: readonly PublishedChange[]): void;
  /** `run` is called in the transaction that publishes a state. */
  whenPublished(run: (state: PageState) => void): void;
  /** Where a state lies, or will. */
  folderOf(id: string): string;
  /** Takes away what nobody needs any more, but for what the remembered states held. */
  cleanUp(remembered: readonly string[]): Promise<void>;
}

export function openStates({ database, clock, folder }: Pick<Ground, 'database' | 'clock' | 'folder'>): States {
  const pagesFolder = join(folder, 'pages');
  const select = (rest: string) => database.prepare(`SELECT * FROM page_states ${rest}`);
  const published = select('WHERE place IS NOT NULL ORDER BY place DESC LIMIT ?');
  const newest = select('ORDER BY number DESC LIMIT 1');
  const byId = select('WHERE id = ?');
  const findSince =
    database.prepare(`SELECT id FROM page_states WHERE place IS NULL AND number > ifnull((SELECT number FROM page_states WHERE place IS NOT NULL
    ORDER BY place DESC LIMIT 1), 0) ORDER BY number DESC`);
  const points = database.prepare(`SELECT * FROM (SELECT * FROM page_states WHERE point IS NOT NULL
    ORDER BY ifnull(place >= (SELECT max(place) - 1 FROM page_states), 0) DESC, point DESC, number DESC LIMIT ?)
    ORDER BY point DESC, number DESC`);
  const released = database.prepare(`SELECT id, origin, version, published, changes FROM page_states
    WHERE place IS NOT NULL ORDER BY place DESC`);
  const setPoint = database.prepare('UPDATE page_states SET point = ? WHERE id = ?');
  const findNextPlace = database.prepare('SELECT ifnull(max(place) + 1, 0) AS next FROM page_states');
  const insert = database.prepare(`INSERT INTO page_states (id, digest, files, built, design, origin, notes, seen)
    VALUES (?, ?, ?, ?, ?, ?, ?, ?)`);
  const publish = database.prepare(
    `UPDATE page_states SET place = ?, version = ?, published = ?3, point = ?3, changes = ?
      WHERE id = ? AND place IS NULL`,
  );
  const forget = database.prepare(`DELETE FROM page_states WHERE place IS NULL
    AND number <= (SELECT max(number) FROM page_states) - ? AND id NOT IN (SELECT value FROM json_each(?))`);
  const empty = database.prepare(
    "UPDATE page_states SET files = '{}' WHERE place IS NOT NULL AND id NOT IN (SELECT value FROM json_each(?))",
  );

  const unfinishedIds = new Set<string>();
  const followers: ((state: PageState) => void)[] = [];
  /** Lists are long, and asked for with every page: so they are kept ready. */
  let cachedStates = new Map<string, { readonly row: string; readonly state: PageState }>();
  type Row = NonNullable<ReturnType<typeof byId.get>>;
  function stateOf(row: Row | undefined): PageState | undefined {
    if (!row) return undefined;
    const id = String(row.id);
    const version = `${row.place} ${row.point} ${String(row.files).length}`;
    const before = cachedStates.get(id);
    if (before?.row === version) return before.state;
    const state: PageState = {
      id,
      digest: String(row.digest),
      files: JSON.parse(String(row.files)),
      builtAt: Number(row.built),
      design: Number(row.design),
      origin: row.origin as Origin,
      notes: JSON.parse(String(row.notes)),
      seen: String(row.seen),
      ...(row.point !== null && { point: Number(row.point) }),
      ...(row.place !== null && {
        published: {
          version: String(row.version),
          at: Number(row.published),
          changes: JSON.parse(String(row.changes)),
        },
      }),
    };
    if (cachedStates.size > REMEMBERED) cachedStates = new Map();
    cachedStates.set(id, { row: version, state });
    return state;
  }
  const statesOf = (rows: readonly Row[]) => rows.flatMap((row) => stateOf(row) ?? []);
  const nextPlace = () => Number(findNextPlace.get()?.next);
  const versionAt = (place: number) => [...releaseInfo.version.split('.').slice(0, 2), place].join('.');

  const states: States = {
    served: () => statesOf(published.all(1))[0],
    before: () => statesOf(published.all(2))[1],
    newest: () => stateOf(newest.get()),
    find: (id) => stateOf(byId.get(id)),
    history: () => statesOf(points.all(KEPT)),
    keep: (id, isPoint) => void setPoint.run(isPoint ? clock.now() : null, id),
    since: () => findSince.all().map(({ id }) => String(id)),
    released: () =>
      released.all().map(({ id, origin, version, published, changes }) => ({
        id: String(id),
        origin: origin as Origin,
        version: String(version),
        at: Number(published),
        changes: JSON.parse(String(changes)),
      })),
    newId() {
      const id = `stand-${newId().slice(0, 12)}`;
      unfinishedIds.add(id);
      return id;
    },
    add({ digest, files, builtAt, design, origin, notes = {}, seen }, id = states.newId()) {
      const texts = [JSON.stringify(files), Math.floor(builtAt), design, origin, JSON.stringify(notes), seen] as const;
      insert.run(id, digest, ...texts);
      unfinishedIds.delete(id);
      return states.find(id) as PageState;
    },
    nextVersion: () => versionAt(nextPlace()),
    publish(id, changes) {
      const place = nextPlace();
      publish.run(place, versionAt(place), clock.now(), JSON.stringify(changes), id);
      const state = states.find(id);
      if (state) for (const run of followers) run(state);
    },
    folderOf: (id) => join(pagesFolder, id),
    whenPublished: (run) => void followers.push(run),
    async cleanUp(remembered) {
      const shown = [states.served(), states.before(), states.newest(), ...states.history()];
      const kept = shown.flatMap((state) => state?.id ?? []);
      const json = JSON.stringify([...kept, ...remembered]);
      forget.run(REMEMBERED, json);
      empty.run(json);
      for (const name of namesIn(pagesFolder))
        if (!kept.includes(name) && !unfinishedIds.has(name))
          await rm(join(pagesFolder, name), { recursive: true, force: true });
    },
  };
  return states;
}
