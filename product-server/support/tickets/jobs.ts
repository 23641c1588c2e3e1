// The change that a ticket asks for: assessed outside, permitted by the owner, prepared in a working state, published.
// Nothing here changes a page. The module that prepares changes asks for what may be done, and tells what became of it:
//
//   const { jobs } = ground.feedback;
//   jobs.open()  jobs.archive()                    what the development page shows
//   jobs.permit(ticket, proposal)  jobs.defer(ticket)
//   jobs.next()                                    what may be carried out now: permitted, or so small that nobody is asked
//   jobs.prepared(ticket, { revision, operations })
//   jobs.published(tickets, version)               into the archive
//
//   queued ──▶ analyzing ──▶ auto-preparing (level 0 to 4) ────────────────▶ prepared ──▶ archive
//                  │    └──▶ needs-approval (from 5 on) ──▶ approved ──────▶ prepared ──▶ archive
//                  ├──▶ ready-for-developer: it proposes nothing that could be carried out. Tickets whose authors weren't
//                  │    told of a service outside begin there, and their text never leaves this server
//                  └──▶ needs-review: nobody saw the end of the assessment, which isn't repeated
//   Each of them can be deferred, and goes to the archive with its ticket.
import type { AppliedOperation, FeedbackJob, FeedbackProposal } from '../../../app/shared/console/feedback-jobs.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';

/** From this level on, the owner permits the change first. */
const ASKS_FROM = 5;
/** The most jobs of each list; those that wait for the owner come first. */
const SHOWN = 50;

export type JobState =
  | 'queued'
  | 'analyzing'
  | 'needs-approval'
  | 'approved'
  | 'auto-preparing'
  | 'prepared'
  | 'needs-review'
  | 'ready-for-developer'
  | 'deferred';

/** What the service outside makes of a ticket. All of it is text, whatever it says. */
export interface Assessed {
  readonly title: string;
  readonly summary: string;
  readonly reason: string;
  readonly level: number;
  readonly proposals: readonly Omit<FeedbackProposal, 'id'>[];
}

/** Nothing else of a ticket leaves this server. */
export interface Unassessed {
  readonly ticket: string;
  readonly category: string;
  readonly version: string;
  readonly text: string;
}

export interface JobCounts {
  /** Counts only jobs that aren't in the archive: nobody waits there for anything. */
  readonly states: Readonly<Partial<Record<JobState, number>>>;
  readonly recordedJobs: number;
  /** This and the next two count all jobs. */
  readonly withProposal: number;
  readonly automaticPrepared: number;
  readonly ownerApprovedPrepared: number;
}

export interface FeedbackJobs {
  open(): readonly FeedbackJob[];
  archive(): readonly FeedbackJob[];
  /** Counts the jobs, in the searching thread: there may be many. */
  counts(): Promise<JobCounts>;
  /** Permits a proposal. Refuses one that isn't there, or no longer waits. Permitting it again changes nothing. */
  permit(ticket: string, proposal: string): void;
  defer(ticket: string): void;
  /** Gives the job that waits longest to be carried out. */
  next(): { readonly job: FeedbackJob; readonly proposal: FeedbackProposal } | undefined;
  /** Whether nobody has put the job off since then, or finished its ticket. */
  isStillWanted(ticket: string): boolean;
  prepared(ticket: string, by: { readonly revision: string; readonly operations: readonly AppliedOperation[] }): void;
  published(tickets: readonly string[], version: string): void;

  /** Adds the job of a ticket that came. `isRead`: its author knows that a service outside reads it. */
  add(ticket: string, isRead: boolean): void;
  close(ticket: string, isClosed: boolean): void;
  /**
   * Gives the newest ticket that nobody has assessed: what somebody reported just now counts more than what is a year
   * old.
   */
  unassessed(): Unassessed | undefined;
  begin(ticket: string): void;
  /** Lets the job wait on, as if it had never begun. All of them do when the server starts: each is looked at anew. */
  putBack(ticket: string): void;
  putAllBack(): void;
  assessed(ticket: string, by: Assessed): void;
  /** Notes that somebody has to look at the job. */
  lost(ticket: string, reason: string): void;
}

const COLUMNS = 'feedback_jobs.*, category, version, text AS body FROM feedback_jobs JOIN feedback USING (ticket)';
const PREPARED = "state = 'prepared'";
const OPEN = 'SELECT state, count(*) AS count FROM feedback_jobs WHERE archived IS NULL GROUP BY state';
const ALL = `SELECT sum(proposed) AS proposed, sum(${PREPARED} AND mode = 'automatic') AS automatic,
    sum(${PREPARED} AND mode = 'owner-approved') AS permitted
  FROM feedback_jobs`;

/** The list shows jobs in this order. Deferred ones are out of the way. */
const IN_VIEW: readonly JobState[] = [
  'needs-approval',
  'approved',
  'auto-preparing',
  'prepared',
  'needs-review',
  'ready-for-developer',
  'analyzing',
  'queued',
];
const CARRIED_OUT: readonly JobState[] = ['approved', 'auto-preparing'];

const jobGone = () => Refused.of('Diesen Feedbackvorgang gibt es nicht mehr.', 404);

function jobIn(row: Readonly<Record<string, unknown>>): FeedbackJob {
  const { revision, mode, implemented, published, archived } = row;
  return {
    ticket: String(row.ticket),
    title: String(row.title),
    category: String(row.category),
    state: String(row.state),
    level: Number(row.level),
    summary: String(row.summary),
    body: String(row.body),
    reason: String(row.reason),
    proposals: JSON.parse(String(row.proposals)),
    updatedAt: seconds(row.changed),
    ...(revision !== null && {
      revision: String(revision),
      implementationMode: mode as NonNullable<FeedbackJob['implementationMode']>,
      implementedAt: seconds(implemented),
      appliedOperations: JSON.parse(String(row.operations)),
    }),
    ...(published !== null && { publishedVersion: String(published) }),
    ...(archived !== null && { archivedAt: seconds(archived) }),
  };
}

export function openFeedbackJobs({
  database,
  clock,
  search,
}: Pick<Ground, 'database' | 'clock' | 'search'>): FeedbackJobs {
  const inState = (state: JobState, order: 'ASC' | 'DESC', limit: number) =>
    database.prepare(
      `SELECT ${COLUMNS} WHERE archived IS NULL AND state = '${state}' ORDER BY changed ${order} LIMIT ${limit}`,
    );
  const findShown = IN_VIEW.map((state) => inState(state, 'DESC', SHOWN));
  const findWaiting = CARRIED_OUT.map((state) => inState(state, 'ASC', 1));
  const findWanted = database.prepare(
    `SELECT 1 FROM feedback_jobs WHERE ticket = ? AND archived IS NULL AND state IN ('${CARRIED_OUT.join("', '")}')`,
  );
  const unassessed = inState('queued', 'DESC', 1);
  const archived = database.prepare(
    `SELECT ${COLUMNS} WHERE archived IS NOT NULL ORDER BY archived DESC LIMIT ${SHOWN}`,
  );
  const byTicket = database.prepare(`SELECT ${COLUMNS} WHERE ticket = ?`);
  const insert = database.prepare('INSERT OR IGNORE INTO feedback_jobs (ticket, state, changed) VALUES (?, ?, ?)');
  const move = database.prepare('UPDATE feedback_jobs SET state = ?, changed = ? WHERE ticket = ?');
  /** The job keeps its place in the list. */
  const pause = database.prepare("UPDATE feedback_jobs SET state = ? WHERE ticket = ? AND state <> 'deferred'");
  const resume = database.prepare("UPDATE feedback_jobs SET state = 'queued' WHERE state = 'analyzing'");
  const choose = database.prepare('UPDATE feedback_jobs SET chosen = ? WHERE ticket = ?');
  const explain = database.prepare('UPDATE feedback_jobs SET reason = ? WHERE ticket = ?');
  const keep = database.prepare(
    `UPDATE feedback_jobs SET title = ?1, summary = ?2, reason = ?3, level = ?4, proposals = ?5,
      proposed = ?5 <> '[]', chosen = ?6 WHERE ticket = ?7`,
  );
  const prepare = database.prepare(
    'UPDATE feedback_jobs SET revision = ?, mode = ?, operations = ?, implemented = ? WHERE ticket = ?',
  );
  const publish = database.prepare('UPDATE feedback_jobs SET published = ?, archived = ? WHERE ticket = ?');
  /** A job that was published stays in the archive. */
  const close = database.prepare('UPDATE feedback_jobs SET archived = ? WHERE ticket = ? AND published IS NULL');

  function find(ticket: string) {
    const row = byTicket.get(ticket);
    if (!row) throw jobGone();
    return { job: jobIn(row), chosen: row.chosen };
  }
  const moveTo = (state: JobState, ticket: string) => void move.run(state, clock.now(), ticket);
  /** A job that was deferred meanwhile stays so. */
  const moveUnlessDeferred = (state: JobState, ticket: string) => {
    if (find(ticket).job.state !== 'deferred') moveTo(state, ticket);
  };

  return {
    open: () =>
      findShown
        .flatMap((rows) => rows.all())
        .slice(0, SHOWN)
        .map(jobIn),
    archive: () => archived.all().map(jobIn),
    async counts() {
      const [open, [all]] = await Promise.all([search(OPEN), search(ALL)]);
      return {
        states: Object.fromEntries(open.map(({ state, count }) => [state, Number(count)])),
        recordedJobs: open.reduce((sum, { count }) => sum + Number(count), 0),
        withProposal: Number(all?.proposed),
        automaticPrepared: Number(all?.automatic),
        ownerApprovedPrepared: Number(all?.permitted),
      };
    },
    permit(ticket, proposal) {
      const { job, chosen } = find(ticket);
      // After a lost answer, the same permission comes again.
      if (job.state === 'approved' && chosen === proposal) return;
      if (job.state !== 'needs-approval' || !job.proposals.some(({ id }) => id === proposal)) {
        throw Refused.of(
          'Dieser Vorschlag wartet nicht mehr auf deine Erlaubnis. Bitte lade den aktuellen Stand.',
          409,
        );
      }
      choose.run(proposal, ticket);
      moveTo('approved', ticket);
    },
    defer(ticket) {
      const { job } = find(ticket);
      if (job.state !== 'deferred') moveTo('deferred', ticket);
    },
    next() {
      const [row] = findWaiting.flatMap((rows) => rows.all());
      const job = row && jobIn(row);
      const proposal = job?.proposals.find(({ id }) => id === row?.chosen);
      return job && proposal && { job, proposal };
    },
    isStillWanted: (ticket) => findWanted.get(ticket) !== undefined,
    prepared(ticket, { revision, operations }) {
      const { job } = find(ticket);
      const mode = job.level < ASKS_FROM ? 'automatic' : 'owner-approved';
      prepare.run(revision, mode, JSON.stringify(operations), clock.now(), ticket);
      moveUnlessDeferred('prepared', ticket);
    },
    published(tickets, version) {
      for (const ticket of tickets) publish.run(version, clock.now(), ticket);
    },

    add: (ticket, isRead) => void insert.run(ticket, isRead ? 'queued' : 'ready-for-developer', clock.now()),
    close: (ticket, isClosed) => void close.run(isClosed ? clock.now() : null, ticket),
    unassessed() {
      const row = unassessed.get();
      if (!row) return undefined;
      const { ticket, category, version, body } = row;
      return { ticket: String(ticket), category: String(category), version: String(version), text: String(body) };
    },
    begin: (ticket) => void pause.run('analyzing', ticket),
    putBack: (ticket) => void pause.run('queued', ticket),
    putAllBack: () => void resume.run(),
    assessed(ticket, { title, summary, reason, level, proposals }) {
      const named = proposals.map((proposal, at) => ({ id: String(at + 1), ...proposal }));
      const asks = level >= ASKS_FROM;
      const [first] = named;
      keep.run(title, summary, reason, level, JSON.stringify(named), (!asks && first?.id) || null, ticket);
      moveUnlessDeferred(!first ? 'ready-for-developer' : asks ? 'needs-approval' : 'auto-preparing', ticket);
    },
    lost(ticket, reason) {
      explain.run(reason, ticket);
      moveUnlessDeferred('needs-review', ticket);
    },
  };
}
