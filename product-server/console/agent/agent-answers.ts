// What owners are answered about the coding agent.
import { check, maxLength, object, pipe, string } from 'valibot';
import { type AGENT_ACTIONS, type AgentActions, ANSWER_LENGTH } from '../../../app/shared/console/agent-actions.ts';
import { projectStatus } from '../../../app/shared/console/agent-status.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import type { Area } from '../console-answers.ts';

const answer = pipe(
  string(),
  maxLength(ANSWER_LENGTH),
  check((text) => text.trim() !== '', 'Bitte gib eine Antwort ein.'),
);

export function agentArea({ codingAgent }: Pick<Ground, 'codingAgent'>): Area<AgentActions, typeof AGENT_ACTIONS> {
  return {
    health: {
      projectchat() {
        const report = codingAgent.status();
        const { ssh, work } = projectStatus(report, report.now);
        const found = [ssh.health, work.health];
        const isAsked = codingAgent.questions().some(({ state }) => state === 'open');
        const health = found.includes('critical')
          ? 'critical'
          : isAsked || found.includes('attention')
            ? 'attention'
            : 'ok';
        return { health, checkedAt: report.now, ...(isAsked && { message: 'Rückfragen warten auf deine Antwort.' }) };
      },
    },
    answers: {
      'admin-agent-state': {
        takes: object({}),
        run() {
          const status = codingAgent.status();
          return { ...status, questions: codingAgent.questions(), at: status.now };
        },
      },
      'admin-agent-answer': {
        takes: object({ id: pipe(string(), maxLength(100)), answer }),
        run({ id, answer: text }, { log }) {
          const target = { kind: 'question', id };
          log(target);
          const { before, after } = codingAgent.answer(id, text);
          log(target, { state: before }, { state: after });
          return {};
        },
      },
      'admin-project-chat': {
        takes: object({}),
        run() {
          const url = codingAgent.chat();
          if (url === undefined) throw Refused.of('Projektchat nicht verfügbar.', 409);
          return { url };
        },
      },
    },
  };
}
