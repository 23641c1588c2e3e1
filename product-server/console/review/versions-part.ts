// Looks back: all versions, what was built since the last one, how far our requirements are, and the states that can
// become the working one again.
import { maxLength, object, pipe, string } from 'valibot';
import type { RestorePoint } from '../../../app/shared/console/review-history.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import type { PageState } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';
import { auditRows } from './audit-rows.ts';
import { createDevelopmentLog } from './development-log.ts';
import type { ReviewPart } from './parts.ts';
import { createVersionHistory, pagesIn } from './version-history.ts';

const text = pipe(string(), maxLength(100));

function reasonOf({ published, origin }: PageState): string {
  if (!published) return 'Arbeitsstand vor einer Wiederherstellung oder Korrektur';
  const how = origin === 'start' ? 'Mit dem Start des Servers gekommen' : 'Veröffentlicht';
  return `${how} als Version ${published.version} · ${pagesIn(published.changes)}`;
}

const pointOf = (state: PageState): RestorePoint => ({
  id: state.id,
  digest: state.digest,
  at: seconds(state.point ?? state.builtAt),
  reason: reasonOf(state),
});

export function versionsPart({ publishing }: Pick<Ground, 'publishing'>): ReviewPart {
  const { states, working } = publishing;
  const versionHistory = createVersionHistory(publishing);
  const developmentLog = createDevelopmentLog(publishing);
  return {
    async workspace() {
      await publishing.look();
      const items = await developmentLog();
      return {
        history: states.history().map(pointOf),
        versionHistory: versionHistory(),
        developmentLog: { items },
      };
    },
    release: async () => ({ audit: auditRows(await publishing.audit()) }),
    answers: {
      'work-restore': {
        takes: object({ id: text, digest: text }),
        async first({ id, digest }, { log }) {
          const state = states.history().find((each) => each.id === id && each.digest === digest);
          if (!state) throw Refused.of('Diesen Wiederherstellungspunkt gibt es nicht mehr.', 404);
          const stateBefore = working.now().state;
          log({ kind: 'page-state', id }, stateBefore && { state: stateBefore.id });
          // When this is asked again after a lost answer, the state is there already.
          if (stateBefore?.digest === digest) return () => ({});
          const { files, notes, published } = state;
          const from = states.folderOf(id);
          // Once changes were published, nobody needs to know any more that they came from feedback.
          const brought = { files, from, origin: 'restored', ...(!published && { notes }) } as const;
          const { id: restored } = await publishing.bring(brought);
          log({ kind: 'page-state', id }, stateBefore && { state: stateBefore.id }, { state: restored });
          return () => ({});
        },
      },
    },
  };
}
