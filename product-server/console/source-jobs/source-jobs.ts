// The worker that prepares changes of the source, for owners who gave it a key, a limit and jobs.
import { boolean, object } from 'valibot';
import { isFresh } from '../../../app/shared/console/formats.ts';
import {
  type DevelopmentWorker,
  EURO,
  MOST_EURO,
  type SourceWorkState,
} from '../../../app/shared/console/source-jobs-actions.ts';
import type { BackgroundWork } from '../../background-work.ts';
import type { Ground } from '../../endpoint.ts';
import { createSchedule, type Schedule } from '../../schedule.ts';
import { whole } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import type { Setting } from '../../settings.ts';
import { openSourceJobList, type SourceJobList } from './jobs.ts';
import { openSource, type Source } from './source.ts';
import { createWork, MOST_A_CALL } from './work.ts';

const FIRST_LIMIT = 10;
const SCOPE = 'Bereitet private Änderungsvorschläge vor. Veröffentlicht und installiert nichts.';
const MEANING = 'Die Beträge sind eigene Schätzungen nach der Preistabelle, keine Rechnung.';
const ALONE =
  'Auf diesem Server ist kein Entwicklungsdienst angeschlossen. Aufträge werden gespeichert und warten; es wird nichts gesendet.';

interface Settings {
  readonly enabled: boolean;
  readonly monthlyLimitEuro: number;
}

export interface SourceJobs extends BackgroundWork {
  readonly settings: Setting<Settings>;
  readonly jobs: SourceJobList;
  readonly source: Source;
  readonly schedule: Schedule;
  /**
   * Describes the worker. Only owners, who may give jobs, get the list of files, unless they have that of this digest.
   */
  worker(isOwner: boolean, knownDigest?: string): Promise<DevelopmentWorker>;
}

export function openSourceJobs(
  ground: Pick<Ground, 'database' | 'clock' | 'ai' | 'develop'> & { readonly settings: Ground['settings'] },
  /** The folder with the source that the server runs from. */
  folder?: string,
): SourceJobs {
  const { ai, clock, develop } = ground;
  const schema = object({ enabled: boolean(), monthlyLimitEuro: whole(1, MOST_EURO) });
  const start = { enabled: false, monthlyLimitEuro: FIRST_LIMIT };
  const settings = ground.settings.of('development-worker', schema, start);
  const jobs = openSourceJobList(ground);
  const source = openSource(folder);
  const limit = () => {
    const { enabled, monthlyLimitEuro } = settings.now().values;
    return enabled ? monthlyLimitEuro * EURO : undefined;
  };
  const schedule = createSchedule(createWork({ ai, clock, develop, jobs, source, limit }), clock.now);

  function stateOf(configured: boolean, enabled: boolean, remaining: number): SourceWorkState {
    const { ok, at } = schedule.last;
    if (!configured) return 'setup-required';
    if (!enabled || !develop) return 'paused';
    if (ai.calls.latest('development')?.state === 'running') return 'running';
    if (at !== null && !ok) return 'error';
    if (!isFresh(at && seconds(at), seconds(clock.now()))) return 'unconfirmed';
    if (develop.pricesUntil <= clock.now()) return 'price-review-required';
    if (jobs.open().length === 0) return 'idle';
    return remaining < MOST_A_CALL ? 'budget-wait' : 'ready';
  }

  return {
    settings,
    jobs,
    source,
    schedule,
    begin() {
      schedule.begin();
      // The catalogue is read now, so that nobody waits for it later. Those who need it hear what went wrong.
      source.catalogue().catch(() => {});
    },
    close: schedule.close,
    async worker(isOwner, knownDigest) {
      const { revision, values } = settings.now();
      const { configured, projectLabel, revision: keyRevision } = ai.keys.now('development');
      const limitMicros = values.monthlyLimitEuro * EURO;
      const used = ai.uses.now('development-micros', 'month');
      const remainingMicros = Math.max(0, limitMicros - used);
      const enabled = values.enabled && develop !== undefined;
      const { at } = schedule.last;
      const catalogue = await source.catalogue();
      const newFiles = isOwner && catalogue?.digest !== knownDigest ? catalogue?.files : undefined;
      return {
        state: stateOf(configured, enabled, remainingMicros),
        scope: SCOPE,
        ...(develop && { model: develop.model }),
        configured,
        enabled,
        // Without a service, there is nothing that the worker could do.
        lastRun: develop && at !== null ? { at: seconds(at) } : {},
        // Nobody knows on whose machine this server runs.
        runsWithPcOff: false,
        budget: {
          limitMicros,
          committedAndReservedMicros: used,
          remainingMicros,
          ...(develop && { priceBookValidUntil: seconds(develop.pricesUntil) }),
          conversionMeaning: MEANING,
        },
        limitations: develop ? [] : [ALONE],
        sourceCatalog: {
          available: catalogue !== undefined,
          files: Object.fromEntries(Array.from(newFiles ?? [], ([path, bytes]) => [path, { bytes }])),
          revision: catalogue?.revision ?? '',
          sourceDigest: catalogue?.digest ?? '',
        },
        jobs: jobs.list(),
        configurationRevision: revision,
        credential: { projectLabel, revision: keyRevision },
      };
    },
  };
}
