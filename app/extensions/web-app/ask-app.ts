// Questions to the app, each answered by its number.
import type { FromApp, FromExtension, UntrustedMessage } from '../../shared/browsers/extension-messages.ts';
import type { Environment } from '../environment.ts';
import { type Link, liveSocket } from '../link.ts';

type Question = Extract<
  FromExtension,
  { readonly type: 'web-login' | 'web-control' | 'plugin-package' | 'open-target' }
>;
type Ask = Question extends infer One ? (One extends Question ? Omit<One, 'requestId'> : never) : never;
export type AppAnswer = Extract<
  UntrustedMessage<FromApp>,
  { readonly type: 'web-login-result' | 'web-control-result' | 'open-target-result' }
>;

const TIMEOUT = 10_000;
/** Somebody waits for a page to open: without an answer, it opens in another way. */
const SHORT_TIMEOUT = 1500;

export function createAskApp(link: Link, environment: Pick<Environment, 'after'>) {
  const pendingQuestions = new Map<unknown, (answer?: AppAnswer) => void>();
  return {
    /** Gives nothing without a connection, and when no answer comes in time. */
    ask(question: Ask): Promise<AppAnswer | undefined> {
      if (!liveSocket(link)) return Promise.resolve(undefined);
      const isTarget = question.type === 'open-target';
      const id = crypto.randomUUID();
      const requestId = isTarget ? id : id.replaceAll('-', '');
      return new Promise((done) => {
        const finish = (answer?: AppAnswer) => {
          pendingQuestions.delete(requestId);
          stop();
          done(answer);
        };
        const stop = environment.after(isTarget ? SHORT_TIMEOUT : TIMEOUT, finish);
        pendingQuestions.set(requestId, finish);
        link.say({ ...question, requestId });
      });
    },
    answered: (answer: AppAnswer): void => pendingQuestions.get(answer.requestId)?.(answer),
  };
}

export type AskApp = ReturnType<typeof createAskApp>;
