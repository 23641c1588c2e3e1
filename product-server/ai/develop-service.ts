// The service outside that prepares a change of the source. It gets the files of the job, and nothing else.
import type { OnceAccess } from './functions.ts';

export interface DevelopmentTask {
  readonly title: string;
  readonly instruction: string;
  readonly files: readonly { readonly path: string; readonly content: string }[];
}

/** A proposal is text, whatever it says: nobody runs or applies it. */
export interface DevelopmentProposal {
  readonly summary: string;
  readonly modelTestSummary: string;
  readonly patches: readonly { readonly path: string; readonly content: string }[];
  readonly providerShellEvidence: readonly {
    readonly commands: readonly string[];
    readonly outcome: string;
    readonly exitCode?: number;
    readonly stdout: string;
    readonly stderr: string;
  }[];
}

export interface DevelopmentAnswer {
  readonly proposal: DevelopmentProposal;
  /** In millionths of a euro. */
  readonly costMicros: number;
}

export interface DevelopAccess extends OnceAccess {
  /** The call has to end before it costs more, in millionths of a euro. */
  readonly mostMicros: number;
}

export interface DevelopService {
  readonly model: string;
  /** Until when the service's prices hold, in milliseconds. */
  readonly pricesUntil: number;
  develop(task: DevelopmentTask, access: DevelopAccess): Promise<DevelopmentAnswer>;
  /**
   * Looks at a call that was made, and makes none. Gives nothing while that call has no end, and fails where it is
   * another `call`.
   */
  look(response: string, access: DevelopAccess): Promise<DevelopmentAnswer | undefined>;
}
