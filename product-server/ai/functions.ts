// The common way to services of others that think for us.
//
// These services are functions handed to the server's start, like `help`. Without one nothing is sent, and what needs
// it waits, or does without. `ground.ai` has what every call needs:
//
//   const key = ai.keys.open('feedback');                 nothing while none is stored
//   ai.uses.take([{ of: 'help', per: 'day', most: 100 }])
//                                                         counts before the call; beyond a limit it gives nothing, and
//                                                         counts nothing. Days and months are those of UTC, over restarts
//
// What costs money and comes from a job is called once, ever, by the job's own name:
//
//   const end = await ai.calls.once({
//     purpose: 'feedback', job: ticket, uses: [{ of: 'feedback', per: 'day', most }],
//     ask: (call) => assess(report, { key, model, call }),
//     keep: (told) => { …the tables; one transaction with the end of the call },
//   });
//   'done'             `keep` has run, now or long ago
//   'limit'            nothing was sent: the job waits for another day
//   'not-done'         the service is sure that it did nothing (`NotDone`): it may be asked again
//   'outcome-unknown'  nobody saw the end, because of a failure or a restart. It is never repeated, and what it may have
//                      cost stays counted, until a look at the same call tells: `ai.calls.settle`
//   'running'          in this very moment
import type { AgentService } from './agent-service.ts';
import type { AssessService } from './assess-service.ts';
import type { DevelopService } from './develop-service.ts';
import type { HelpService } from './help-service.ts';
import type { ImplementService } from './implement-service.ts';

export interface AiFunctions {
  /** Answers questions about Tivora; without one, the server looks them up in the guide. */
  readonly help?: HelpService | undefined;
  /** Assesses what people report; without one, the server's own rules do. */
  readonly assess?: AssessService | undefined;
  /** Changes the web pages as feedback proposes; without one, what was permitted waits. */
  readonly implement?: ImplementService | undefined;
  /** Prepares changes of the source; without one, jobs wait. */
  readonly develop?: DevelopService | undefined;
  /** The coding agent of the project chat. */
  readonly agent?: AgentService | undefined;
}

/** What comes with each call. */
export interface Access {
  readonly key: string;
  /** The service chooses where it is empty. */
  readonly model: string;
}

/** By the name of the `call`, the service can be asked later what became of it. */
export interface OnceAccess extends Access {
  readonly call: string;
}

/**
 * Thrown by services that are sure to have done nothing, and to take nothing for it. Any other failure leaves both
 * open.
 */
export class NotDone extends Error {}
