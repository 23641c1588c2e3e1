// How the work on the project goes, as the coding agent tells it. Once a minute it gets what was answered, and reports;
// what it said last stays, and pages mark it as old.
import { safeParse } from 'valibot';
import type { AgentJob, ProjectStatusReport } from '../../../app/shared/console/agent-actions.ts';
import { FRESH_FOR, isFresh } from '../../../app/shared/console/formats.ts';
import { isProjectChat } from '../../../app/shared/console/served.ts';
import type { AgentTold } from '../../ai/agent-service.ts';
import type { Ground } from '../../endpoint.ts';
import { inTransaction, migrate } from '../../migrations.ts';
import { scheduleEvery } from '../../schedule.ts';
import { seconds } from '../../seconds.ts';
import { withTimeout } from '../../timeout.ts';
import { AGENT_REPORT } from './agent-report.ts';
import { type AgentQuestions, openAgentQuestions } from './questions.ts';

const MINUTE = 60_000;
/** An agent that says nothing for longer may never answer. */
const TIMEOUT = 10 * MINUTE;
/** In seconds: how long a report of the work counts as new. */
const REPORT_HOLDS = 900;

export interface CodingAgent extends Pick<AgentQuestions, 'answer'> {
  readonly questions: AgentQuestions['list'];
  status(): ProjectStatusReport;
  /** Whether the agent has said anything of its work yet. */
  readonly hasReported: boolean;
  /** What the agents do that it leads, each by its own report. */
  jobs(): readonly AgentJob[];
  /** The address at which the conversation with it opens. */
  chat(): string | undefined;
  /** From now on, the server asks once a minute. */
  begin(): void;
  /** Asks once. While a round is under way, this is that one. */
  look(): Promise<void>;
  close(): void;
}

const STEPS = ['CREATE TABLE agent_report (number INTEGER PRIMARY KEY CHECK (number = 1), record TEXT NOT NULL)'];

export const migrateAgentReport = (database: Ground['database']): void => migrate(database, 'agent-report', STEPS);

type StoredReport = Omit<AgentTold, 'questions' | 'taken' | 'jobs'> & Partial<Pick<AgentTold, 'jobs'>>;

export function openCodingAgent(ground: Pick<Ground, 'database' | 'clock' | 'agent'>): CodingAgent {
  const { database, clock, agent } = ground;
  const questions = openAgentQuestions(ground);
  const write = database.prepare('INSERT OR REPLACE INTO agent_report VALUES (1, ?)');
  const storedRow = database.prepare('SELECT record FROM agent_report WHERE number = 1').get();
  let lastReport: StoredReport = storedRow ? JSON.parse(String(storedRow.record)) : {};
  let isClosed = false;
  let round: Promise<void> | undefined;

  async function requestReport(): Promise<void> {
    if (!agent) return;
    questions.closeOld();
    const answers = questions.waiting();
    try {
      const report = safeParse(AGENT_REPORT, await withTimeout(agent(answers), TIMEOUT));
      if (isClosed) return;
      if (!report.success) throw new Error(`The coding agent's report can't be read: ${report.issues[0].message}`);
      const { questions: _, taken: __, ...rest } = report.output;
      inTransaction(database, () => {
        questions.follow(report.output, answers);
        write.run(JSON.stringify(rest));
      });
      lastReport = rest;
    } catch (error) {
      // The agent's last report grows old, and the answers for it wait for the next round.
      if (!isClosed) console.error(error);
    }
  }

  const runRound: CodingAgent['look'] = () => {
    round ??= requestReport().finally(() => (round = undefined));
    return round;
  };
  const schedule = scheduleEvery(runRound, () => MINUTE);

  return {
    questions: questions.list,
    answer: questions.answer,
    get hasReported() {
      return lastReport.work !== undefined || lastReport.ssh !== undefined;
    },
    status() {
      const now = seconds(clock.now());
      const { work, ssh, usage } = lastReport;
      return {
        snapshot: {
          ...(work && { state: work.state, activity: work.activity, next: work.next, updatedAt: work.at }),
          ...(ssh && { ssh }),
          ...(usage && { usage }),
        },
        ssh: { ...ssh, fresh: ssh !== undefined && isFresh(ssh.checkedAt, now), staleAfterSeconds: FRESH_FOR },
        fresh: work !== undefined && isFresh(work.at, now, REPORT_HOLDS),
        now,
      };
    },
    jobs() {
      const now = seconds(clock.now());
      return (lastReport.jobs ?? []).map(({ at, ...job }) => ({ ...job, updatedAt: at, fresh: isFresh(at, now) }));
    },
    chat: () => (isProjectChat(lastReport.chat) ? lastReport.chat : undefined),
    begin() {
      if (agent) schedule.begin();
    },
    look: runRound,
    close() {
      isClosed = true;
      schedule.close();
    },
  };
}
