// Jobs for the worker that prepares changes. Each keeps what its files were like when it was given.
import type {
  JobSummary,
  SourceJob,
  SourceJobResult,
  SourceWorkState,
} from '../../../app/shared/console/source-jobs-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { migrate } from '../../migrations.ts';
import { newId } from '../../new-id.ts';
import { seconds } from '../../seconds.ts';
import { changedMeanwhile } from '../../settings.ts';

const STEPS = [
  `CREATE TABLE development_jobs (
    id TEXT PRIMARY KEY, request TEXT NOT NULL UNIQUE, title TEXT NOT NULL, instruction TEXT NOT NULL,
    -- Of each path, the SHA-256 of its content.
    files TEXT NOT NULL,
    state TEXT NOT NULL, revision INTEGER NOT NULL, created INTEGER NOT NULL, updated INTEGER NOT NULL,
    attempts INTEGER NOT NULL DEFAULT 0, error TEXT, response TEXT, result TEXT, is_open INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX development_jobs_open ON development_jobs (is_open, created);
  CREATE INDEX development_jobs_latest ON development_jobs (created);
  CREATE TABLE development_events (
    job TEXT NOT NULL REFERENCES development_jobs ON DELETE CASCADE, number INTEGER NOT NULL, created INTEGER NOT NULL,
    event TEXT NOT NULL, PRIMARY KEY (job, number)
  ) WITHOUT ROWID;`,
];

export const migrateSourceJobs = (database: Ground['database']): void => migrate(database, 'development-jobs', STEPS);

/** How many jobs are listed. */
const LISTED = 50;
/** Nothing goes on by itself with jobs in these states. */
const RESTING: readonly SourceWorkState[] = [
  'outcome-unknown',
  'cancelled',
  'needs-review',
  'needs-rebase',
  'rejected',
  'failed',
];

export interface Submission {
  readonly requestId: string;
  readonly title: string;
  readonly instruction: string;
  /** The SHA-256 of each file's content, by its path. */
  readonly files: Readonly<Record<string, string>>;
}

export interface StoredJob extends Omit<Submission, 'requestId'> {
  readonly id: string;
  readonly state: SourceWorkState;
  readonly revision: number;
  readonly attempts: number;
  readonly response: string | undefined;
}

export interface Step {
  readonly event?: string;
  /** What went wrong, in one word. */
  readonly error?: string;
  readonly response?: string;
  readonly result?: SourceJobResult;
  readonly attempts?: number;
}

export interface SourceJobList {
  list(): JobSummary[];
  detail(id: string): SourceJob;
  find(id: string): StoredJob;
  /** Finds a job. Refuses operators who saw an older state of it. */
  seen(id: string, revision: number): StoredJob;
  /** Whether this request has made a job. */
  has(requestId: string): boolean;
  /** Adds a job. The same request again is the same job. */
  submit(job: Submission): string;
  move(id: string, state: SourceWorkState, step?: Step): void;
  /** The jobs with which the worker goes on, the oldest first. */
  open(): StoredJob[];
}

export function openSourceJobList({ database, clock }: Pick<Ground, 'database' | 'clock'>): SourceJobList {
  const listLatest = database.prepare(
    `SELECT id, title, state, updated FROM development_jobs WHERE created > 0 ORDER BY created DESC LIMIT ${LISTED}`,
  );
  const findJob = database.prepare('SELECT * FROM development_jobs WHERE id = ?');
  const findByRequest = database.prepare('SELECT id FROM development_jobs WHERE request = ?');
  const listOpen = database.prepare('SELECT * FROM development_jobs WHERE is_open = 1 ORDER BY created');
  const add = database.prepare(
    `INSERT INTO development_jobs (id, request, title, instruction, files, state, revision, created, updated, is_open)
      VALUES (?1, ?2, ?3, ?4, ?5, 'queued', 1, ?6, ?6, 1)`,
  );
  const change = database.prepare(
    `UPDATE development_jobs SET state = ?2, revision = revision + 1, updated = ?3, is_open = ?4, error = ?5,
      response = coalesce(?6, response), result = coalesce(?7, result), attempts = coalesce(?8, attempts) WHERE id = ?1`,
  );
  const listEvents = database.prepare('SELECT created, event FROM development_events WHERE job = ? ORDER BY number');
  const addEvent = database.prepare(
    `INSERT INTO development_events
      SELECT ?1, (SELECT count(*) FROM development_events WHERE job = ?1), ?2, ?3`,
  );

  const rowOf = (id: string) => {
    const row = findJob.get(id);
    if (!row) throw Refused.of('Diesen Entwicklungsauftrag gibt es nicht.', 404);
    return row;
  };
  const summaryOf = ({ id, title, state, updated }: Record<string, unknown>): JobSummary => ({
    id: String(id),
    title: String(title),
    state: state as SourceWorkState,
    updated: seconds(updated),
  });
  const stored = (row: Record<string, unknown>): StoredJob => ({
    id: String(row.id),
    title: String(row.title),
    instruction: String(row.instruction),
    files: JSON.parse(String(row.files)),
    state: row.state as SourceWorkState,
    revision: Number(row.revision),
    attempts: Number(row.attempts),
    response: row.response === null ? undefined : String(row.response),
  });

  const jobs: SourceJobList = {
    list: () => listLatest.all().map(summaryOf),
    detail(id) {
      const row = rowOf(id);
      return {
        ...summaryOf(row),
        created: seconds(row.created),
        revision: Number(row.revision),
        ...(row.error !== null && { error: String(row.error) }),
        instruction: String(row.instruction),
        ...(row.result !== null && { result: JSON.parse(String(row.result)) }),
        events: listEvents.all(id).map(({ created, event }) => ({ created: seconds(created), event: String(event) })),
      };
    },
    find: (id) => stored(rowOf(id)),
    seen(id, revision) {
      const job = jobs.find(id);
      if (job.revision !== revision) throw changedMeanwhile();
      return job;
    },
    has: (requestId) => findByRequest.get(requestId) !== undefined,
    submit({ requestId, title, instruction, files }) {
      const before = findByRequest.get(requestId);
      if (before) {
        const { id, ...job } = jobs.find(String(before.id));
        const isSameFiles = String(Object.keys(job.files)) === String(Object.keys(files));
        if (job.title === title && job.instruction === instruction && isSameFiles) return id;
        throw Refused.of(
          'Dieser Auftrag ist schon eingereicht, mit seinem früheren Text. Öffne ihn in der Liste.',
          409,
        );
      }
      const id = newId();
      add.run(id, requestId, title, instruction, JSON.stringify(files), clock.now());
      addEvent.run(id, clock.now(), 'Auftrag eingereicht');
      return id;
    },
    move(id, state, { event, error, response, result, attempts } = {}) {
      const now = clock.now();
      const kept = result ? JSON.stringify(result) : null;
      const isOpen = RESTING.includes(state) ? 0 : 1;
      change.run(id, state, now, isOpen, error ?? null, response ?? null, kept, attempts ?? null);
      if (event) addEvent.run(id, now, event);
    },
    open: () => listOpen.all().map(stored),
  };
  return jobs;
}
