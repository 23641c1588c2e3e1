// Goes on with the jobs: asks the service for each once, and keeps what it proposes. Whatever a job lacks, it waits for.
import type { SourceJobResult } from '../../../app/shared/console/source-jobs-actions.ts';
import { sha256 } from '../../../platform/files/digest.ts';
import type { DevelopAccess, DevelopmentAnswer, DevelopService } from '../../ai/develop-service.ts';
import { NotDone } from '../../ai/functions.ts';
import type { Ground } from '../../endpoint.ts';
import { withTimeout } from '../../timeout.ts';
import type { SourceJobList, StoredJob } from './jobs.ts';
import { readResult } from './result.ts';
import type { Source } from './source.ts';

/** What one call may cost, in millionths of a euro: that amount is kept back for it. */
export const MOST_A_CALL = 1_000_000;
const ATTEMPTS = 3;
/**
 * In milliseconds: a service that is silent for longer may never answer, and all other jobs wait behind it. A look
 * tells what became of it.
 */
const TIMEOUT = 3_600_000;

export interface WorkParts extends Pick<Ground, 'ai' | 'clock'> {
  readonly develop: DevelopService | undefined;
  readonly jobs: SourceJobList;
  readonly source: Source;
  /** The month's limit in millionths of a euro; nothing while the worker is paused. */
  limit(): number | undefined;
}

export function createWork({ ai, clock, develop, jobs, source, limit }: WorkParts): () => Promise<boolean> {
  /** Gives the files of the job, unless one of them has changed since. */
  async function filesOf({ files }: StoredJob): Promise<{ path: string; content: string }[] | undefined> {
    const contents: { path: string; content: string }[] = [];
    for (const [path, digest] of Object.entries(files)) {
      const content = await source.read(path).catch(() => undefined);
      if (content === undefined || sha256(content) !== digest) return undefined;
      contents.push({ path, content });
    }
    return contents;
  }

  const keep = (id: string) => (answer: DevelopmentAnswer) => {
    const { state, files } = jobs.find(id);
    const { result, error, cost } = readResult(answer, files);
    if (state === 'cancel-requested' || state === 'cancelled') {
      jobs.move(id, 'cancelled', { event: 'Aufruf beendet, Ergebnis verworfen' });
    } else if (error) jobs.move(id, 'rejected', { event: 'Ergebnis eingegangen', error, ...resultOf(result) });
    else jobs.move(id, 'needs-review', { event: 'Vorschlag eingegangen', ...resultOf(result) });
    return cost === undefined ? {} : { 'development-micros': cost };
  };
  const resultOf = (result: SourceJobResult | undefined) => result && { result };

  async function inspectCall(
    service: DevelopService,
    { id, response = '' }: StoredJob,
    access: DevelopAccess,
  ): Promise<void> {
    try {
      const answer = await withTimeout(service.look(response, access), TIMEOUT);
      // A call without an end gives no answer yet: the next round looks again.
      if (answer) ai.calls.settle('development', id, () => keep(id)(answer));
    } catch {
      // What a service says may repeat the key.
      console.error(`The service could not tell what became of the call ${access.call}`);
      if (jobs.find(id).state !== 'inspection-requested') return;
      jobs.move(id, 'outcome-unknown', { event: 'Vorhandener Aufruf nicht bestätigt', error: 'inspection-failed' });
    }
  }

  async function requestChange(service: DevelopService, job: StoredJob, most: number, key: string): Promise<void> {
    const { id, title, instruction, attempts, state } = job;
    const waitFor = (reason: 'price-review-required' | 'budget-wait') => {
      if (state !== reason) jobs.move(id, reason);
    };
    if (service.pricesUntil <= clock.now()) return waitFor('price-review-required');
    if (ai.uses.now('development-micros', 'month') + MOST_A_CALL > most) return waitFor('budget-wait');
    const files = await filesOf(job);
    // Somebody may have cancelled the job meanwhile, or changed what may be spent.
    if (jobs.find(id).state !== state || limit() !== most) return;
    if (!files) return jobs.move(id, 'needs-rebase', { event: 'Quelldateien haben sich geändert' });
    jobs.move(id, 'request-starting');
    const end = await ai.calls.once({
      purpose: 'development',
      job: id,
      uses: [{ of: 'development-micros', per: 'month', most, amount: MOST_A_CALL }],
      ask(call) {
        if (jobs.find(id).state !== 'request-starting') throw new NotDone('It was cancelled');
        jobs.move(id, 'running', { event: 'Aufruf begonnen' });
        const task = { title, instruction, files };
        const access = { key, model: service.model, call, mostMicros: MOST_A_CALL };
        return withTimeout(service.develop(task, access), TIMEOUT);
      },
      keep: keep(id),
    });
    if (end === 'limit') jobs.move(id, 'budget-wait');
    if (end === 'outcome-unknown') unknown(id);
    if (end !== 'not-done') return;
    if (jobs.find(id).state === 'cancel-requested') jobs.move(id, 'cancelled', { event: 'Abgebrochen' });
    else if (attempts + 1 < ATTEMPTS)
      jobs.move(id, 'queued', { attempts: attempts + 1, event: 'Dienst hat abgelehnt' });
    else jobs.move(id, 'failed', { event: 'Dienst hat mehrmals abgelehnt', error: 'refused' });
  }

  const unknown = (id: string) => jobs.move(id, 'outcome-unknown', { event: 'Ausgang des Aufrufs unbekannt' });

  return async () => {
    for (const { id } of jobs.open()) {
      // The job before may have taken long: so this one is looked at anew.
      const job = jobs.open().find((each) => each.id === id);
      if (!job) continue;
      const { state } = job;
      // The server was stopped in the middle of the call.
      if (state !== 'inspection-requested' && ai.calls.of('development', id)?.state === 'outcome-unknown') {
        unknown(id);
        continue;
      }
      // The server was stopped before the call had begun.
      if (state === 'cancel-requested') {
        jobs.move(id, 'cancelled', { event: 'Abgebrochen' });
        continue;
      }
      const key = ai.keys.open('development');
      if (!develop || !key) continue;
      const most = limit();
      if (state === 'inspection-requested') {
        await inspectCall(develop, job, {
          key,
          model: develop.model,
          call: `development-${id}`,
          mostMicros: MOST_A_CALL,
        });
      } else if (most !== undefined) await requestChange(develop, job, most, key);
    }
    return false;
  };
}
