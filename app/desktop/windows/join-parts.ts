// The page's end of a snapshot in parts. The text of this function runs in every document before its own scripts,
// so it may use nothing from outside itself.
import type { AppState, BrowserGroup } from '../../shared/app-state.ts';

/** Each entry stands for rows that are there already, from the first place up to the second, or is a new row. */
type Runs<Row> = readonly (readonly [from: number, to: number] | Row)[];

export interface StateParts extends Partial<Omit<AppState, 'rooms' | 'browsers'>> {
  readonly rooms?: Runs<AppState['rooms'][number]>;
  readonly browsers?: readonly (Omit<BrowserGroup, 'tabs'> & { readonly tabs: Runs<BrowserGroup['tabs'][number]> })[];
}

/** The whole snapshot, in which everything that didn't change stays the very same. */
export function joinParts(previousState: AppState | undefined, parts: StateParts): AppState {
  const join = <Row>(known: readonly Row[], runs: Runs<Row>): readonly Row[] => {
    const rows = runs.flatMap((run) => (Array.isArray(run) ? known.slice(run[0], run[1]) : [run as Row]));
    return rows.length === known.length && rows.every((row, place) => row === known[place]) ? known : rows;
  };
  const { rooms, browsers } = parts;
  const lists: { rooms?: AppState['rooms']; browsers?: AppState['browsers'] } = {};
  if (rooms) lists.rooms = join(previousState?.rooms ?? [], rooms);
  if (browsers) {
    lists.browsers = browsers.map((news) => {
      const known = previousState?.browsers.find(({ id }) => id === news.id);
      const group: BrowserGroup = { ...news, tabs: join(known?.tabs ?? [], news.tabs) };
      const fields = Object.keys(group) as (keyof BrowserGroup)[];
      return known && fields.every((field) => group[field] === known[field]) ? known : group;
    });
  }
  return { ...previousState, ...parts, ...lists } as AppState;
}
