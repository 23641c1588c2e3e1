// The service outside that assesses what people report. Address, screenshot and diagnostics stay here.
import type { OnceAccess } from './functions.ts';

export interface AssessedTicket {
  readonly category: string;
  readonly version: string;
  readonly text: string;
}

/** An assessment is text, whatever it says: nobody runs or applies it. */
export interface Assessment {
  readonly title: string;
  readonly summary: string;
  readonly reason: string;
  /** From level 5 on, only the owner permits what the assessment proposes. */
  readonly level: number;
  readonly proposals: readonly { readonly title: string; readonly description: string; readonly diff: string }[];
}

export type AssessService = (ticket: AssessedTicket, access: OnceAccess) => Promise<Assessment>;
