// The coding agent that works on the project: it takes the owner's answers, and tells how things stand.

export interface StoredAnswer {
  /** The id of the question. */
  readonly id: string;
  readonly answer: string;
}

/** What the agent tells is text, whatever it says. Times are seconds. */
export interface AgentTold {
  readonly work?: { readonly state: string; readonly activity: string; readonly next: string; readonly at: number };
  readonly ssh?: { readonly state: string; readonly connected: boolean; readonly checkedAt: number };
  readonly usage?: {
    readonly at: number;
    readonly windows: readonly { readonly label: string; readonly usedPercent: number; readonly resetsAt: number }[];
    readonly credits?: { readonly balance: number | string; readonly unlimited: boolean };
    readonly resets?: number;
  };
  readonly questions: readonly {
    readonly id: string;
    readonly question: string;
    readonly choices?: readonly string[];
    readonly isClosed?: boolean;
  }[];
  readonly jobs: readonly {
    readonly id: string;
    readonly name: string;
    readonly state: string;
    readonly task: string;
    readonly source: string;
    readonly at: number;
  }[];
  /** The address at which the project's chat opens. */
  readonly chat?: string;
  /** The answers that the agent has by now. */
  readonly taken: readonly string[];
}

/** The agent is asked once a minute, and never twice at once, unless it says nothing for ten minutes. */
export type AgentService = (answers: readonly StoredAnswer[]) => Promise<AgentTold>;
