// What was built since the last publication: each state, with the pages that it changed.
import { setImmediate as pause } from 'node:timers/promises';
import type { DevelopmentLogEntry } from '../../../app/shared/console/review-history.ts';
import { AREAS, changesOf } from '../../publishing/changes.ts';
import type { Publishing } from '../../publishing/publishing.ts';
import type { Origin, PageState } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';
import { pagesIn } from './version-history.ts';

const TITLES: Readonly<Record<Origin, string>> = {
  build: 'Arbeitsstand gebaut',
  start: 'Arbeitsstand mit dem Start des Servers gekommen',
  restored: 'Früherer Stand wiederhergestellt',
  feedback: 'Feedback umgesetzt',
};

interface StateChanges {
  /** The id of the state with which this one is compared. */
  readonly before: string | undefined;
  readonly files: number;
  /** The SHA-256 of each file that the state changed; empty for files that it took away. */
  readonly changed: readonly (readonly [file: string, sha256: string])[];
  readonly entry: DevelopmentLogEntry;
}

function compareStates(state: PageState, before: PageState | undefined): StateChanges {
  const changes = changesOf(before, state);
  const areas = AREAS.filter(({ id }) => changes.some(({ area }) => area === id));
  return {
    before: before?.id,
    files: Object.keys(state.files).length,
    changed: changes.flatMap(({ files }) =>
      Object.entries(files).map(([file, { after }]): [string, string] => [file, after]),
    ),
    entry: {
      title: TITLES[state.origin],
      detail: changes.length > 0 ? `Geändert: ${pagesIn(changes)}.` : 'Keine Seite ist anders als zuvor.',
      at: seconds(state.builtAt),
      area: areas.map(({ label }) => label).join(', ') || 'Website',
      candidate: state.id,
      digest: state.digest,
    },
  };
}

export function createDevelopmentLog({
  states,
  matching,
}: Pick<Publishing, 'states' | 'matching'>): () => Promise<DevelopmentLogEntry[]> {
  let changesById = new Map<string, StateChanges>();

  return async () => {
    const since = states.since();
    const newChangesById = new Map<string, StateChanges>();
    for (const [at, id] of since.entries()) {
      const before = since[at + 1] ?? states.served()?.id;
      let stateChanges = changesById.get(id);
      if (!stateChanges || stateChanges.before !== before) {
        const state = states.find(id);
        if (!state) continue;
        stateChanges = compareStates(state, before === undefined ? undefined : states.find(before));
        // After a start there may be many states, with thousands of files.
        await pause();
      }
      newChangesById.set(id, stateChanges);
    }
    changesById = newChangesById;
    const working = states.newest();
    /** Whether nothing of a state was changed again, or left out: then the state that is looked through now has it. */
    const isIn = ({ changed }: StateChanges) =>
      changed.every(([file, sha256]) => (working?.files[file]?.sha256 ?? '') === sha256);
    return [...newChangesById].map(([id, stateChanges]) => {
      const { files } = stateChanges;
      const entry =
        working && isIn(stateChanges)
          ? { ...stateChanges.entry, candidate: working.id, digest: working.digest }
          : stateChanges.entry;
      const right = matching.get(id);
      const evidence = `${right} von ${files} Dateien stimmen mit der Liste überein.`;
      return { ...entry, ...(right !== undefined && { evidence }) };
    });
  };
}
