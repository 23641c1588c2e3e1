// What the coding agent wants to know, and what owners answered. An answer stays until the agent has taken it.
import { type AgentQuestion, QUESTIONS_SHOWN, type QuestionState } from '../../../app/shared/console/agent-actions.ts';
import type { AgentTold, StoredAnswer } from '../../ai/agent-service.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { migrate } from '../../migrations.ts';
import { seconds } from '../../seconds.ts';

const STEPS = [
  `CREATE TABLE agent_questions (
    id TEXT PRIMARY KEY, question TEXT NOT NULL, choices TEXT NOT NULL, state TEXT NOT NULL, updated INTEGER NOT NULL,
    answer TEXT
  ) WITHOUT ROWID;
  CREATE INDEX agent_questions_open ON agent_questions ((state = 'open'), updated);
  CREATE INDEX agent_questions_answered ON agent_questions (state) WHERE state = 'answered';`,
];

export const migrateAgentQuestions = (database: Ground['database']): void =>
  migrate(database, 'agent-questions', STEPS);

const MOST_OPEN = 100;
/** In milliseconds: by then, the agent has long gone on. */
const OPEN_FOR = 7 * 86_400_000;

export interface AgentQuestions {
  /** Open questions come first, then the last others. */
  list(): AgentQuestion[];
  /** Closes questions that nobody has answered for a week. */
  closeOld(): void;
  /** The answers that the agent hasn't taken yet. */
  waiting(): StoredAnswer[];
  /** Answers a question. The states before and after are for the log. */
  answer(id: string, answer: string): { readonly before: QuestionState; readonly after: QuestionState };
  /** Follows a report. It has to run within a transaction. `handedAnswers` are those that the agent had got. */
  follow(report: AgentTold, handedAnswers: readonly StoredAnswer[]): void;
}

export function openAgentQuestions({ database, clock }: Pick<Ground, 'database' | 'clock'>): AgentQuestions {
  const listOf = (isOpen: 0 | 1, most: number) =>
    database.prepare(
      `SELECT id, question, choices, state, updated, answer FROM agent_questions WHERE (state = 'open') = ${isOpen}
        ORDER BY updated DESC LIMIT ${most}`,
    );
  const openQuestions = listOf(1, -1);
  const otherQuestions = listOf(0, QUESTIONS_SHOWN);
  const answeredQuestions = database.prepare("SELECT id, answer FROM agent_questions WHERE state = 'answered'");
  const find = database.prepare('SELECT state, answer FROM agent_questions WHERE id = ?');
  const storeAnswer = database.prepare(
    "UPDATE agent_questions SET state = 'answered', answer = ?, updated = ? WHERE id = ?",
  );
  const setState = database.prepare('UPDATE agent_questions SET state = ?, updated = ? WHERE id = ?');
  const add = database.prepare("INSERT INTO agent_questions VALUES (?, ?, ?, 'open', ?, NULL)");
  const close = database.prepare(
    "UPDATE agent_questions SET state = 'closed', updated = ? WHERE (state = 'open') = 1 AND updated <= ?",
  );

  const questionIn = ({ id, question, choices, state, updated, answer }: Record<string, unknown>): AgentQuestion => ({
    id: String(id),
    question: String(question),
    state: state as QuestionState,
    updated: seconds(updated),
    choices: JSON.parse(String(choices)),
    ...(answer !== null && { answer: String(answer) }),
  });

  return {
    list: () => [...openQuestions.all(), ...otherQuestions.all()].map(questionIn),
    closeOld: () => void close.run(clock.now(), clock.now() - OPEN_FOR),
    waiting: () => answeredQuestions.all().map(({ id, answer }) => ({ id: String(id), answer: String(answer) })),
    answer(id, answer) {
      const row = find.get(id);
      if (!row) throw Refused.of('Diese Rückfrage gibt es nicht.', 404);
      const before = row.state as QuestionState;
      if (before === 'closed') throw Refused.of('Diese Rückfrage ist inzwischen geschlossen.', 409);
      if (before === 'open') {
        storeAnswer.run(answer, clock.now(), id);
        return { before, after: 'answered' };
      }
      // After a lost reply, the same answer comes again.
      if (row.answer !== answer) throw Refused.of('Diese Rückfrage ist schon beantwortet.', 409);
      return { before, after: before };
    },
    follow({ questions, taken }, handedAnswers) {
      const now = clock.now();
      for (const { id } of handedAnswers) if (taken.includes(id)) setState.run('received', now, id);
      let room = MOST_OPEN - openQuestions.all().length;
      for (const { id, question, choices = [], isClosed = false } of questions) {
        const state = find.get(id)?.state;
        if (isClosed && (state === 'open' || state === 'answered')) setState.run('closed', now, id);
        // A question keeps its words: the owner who answers it has read them. Questions that find no room come again.
        if (state === undefined && !isClosed && room-- > 0) add.run(id, question, JSON.stringify(choices), now);
      }
    },
  };
}
