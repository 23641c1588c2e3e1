// What owners ask about the coding agent that works on the project: how far it is, what it wants to know, and the
// conversation with it. Times are seconds since 1970.
import type { Traits } from '../action-traits.ts';
import type { ProjectReport } from './agent-status.ts';
import { rightsIn } from './rights.ts';

/** How many characters an answer may have. */
export const ANSWER_LENGTH = 6000;
/** How many of the last questions are told beside those that are open. */
export const QUESTIONS_SHOWN = 25;

/** `answered`: kept until the agent takes it. `closed`: it no longer wants to know. */
export type QuestionState = 'open' | 'answered' | 'received' | 'closed';

export interface AgentQuestion {
  readonly id: string;
  readonly question: string;
  readonly state: QuestionState;
  readonly updated: number;
  readonly choices?: readonly string[];
  readonly answer?: string;
}

/** How much of its subscription the agent has used: a measure of the whole account. */
export interface AgentUsage {
  readonly at: number;
  readonly windows: readonly { readonly label: string; readonly usedPercent: number; readonly resetsAt: number }[];
  readonly credits?: { readonly balance: number | string; readonly unlimited: boolean };
  readonly resets?: number;
}

/** What a single agent does, by its own report. */
export interface AgentJob {
  readonly id: string;
  readonly name: string;
  readonly state: string;
  readonly task: string;
  readonly source: string;
  readonly updatedAt: number;
  /** The report is fresh: otherwise nobody knows whether the agent still does this. */
  readonly fresh: boolean;
}

/** What the agent reported last, as `projectStatus` judges it. */
export interface ProjectStatusReport extends ProjectReport {
  readonly snapshot?: NonNullable<ProjectReport['snapshot']> & { readonly usage?: AgentUsage };
  readonly now: number;
}

export interface AgentState extends ProjectStatusReport {
  readonly questions: readonly AgentQuestion[];
  readonly at: number;
}

export interface AgentActions {
  'admin-agent-state': { in: object; out: AgentState };
  'admin-agent-answer': { in: { readonly id: string; readonly answer: string }; out: object };
  /** Tells where the conversation with the agent opens: `isProjectChat`. */
  'admin-project-chat': { in: object; out: { readonly url: string } };
}

const development = rightsIn('development');

export const AGENT_ACTIONS = {
  'admin-agent-state': { ...development('owner', 'Stand und Rückfragen der Entwicklung ansehen'), again: true },
  'admin-agent-answer': development('owner', 'Rückfragen der Entwicklung beantworten'),
  'admin-project-chat': { ...development('owner', 'Projektchat öffnen'), again: true },
} as const satisfies Traits<AgentActions>;
