// What a page asks its reader: messages, questions, and whether it may be left. It stands still until it is answered.
import type { Message } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';
import type { SurfaceAnswer, SurfaceQuestion } from './surface-script.ts';
import type { ViewOptions } from './view.ts';

export interface Questions {
  heard(dialog: Message): Promise<void>;
  /** Somebody goes elsewhere: an open question is answered with no. */
  dismiss(): void;
  /** The next page begins, and may ask again. What the last one asked goes with it. */
  renew(): void;
}

export function createQuestions(
  page: Command,
  texts: ViewOptions['texts'],
  surface: { ask(question: SurfaceQuestion): Promise<SurfaceAnswer>; dismiss(): void },
): Questions {
  let questionCount = 0;
  let silent = false;
  let currentQuestion = 0;
  const answer = (accept: boolean, promptText = '') =>
    page('Page.handleJavaScriptDialog', { accept, promptText }).then(
      () => {},
      () => {},
    );
  return {
    async heard({ url, type, message, defaultPrompt }) {
      const leaving = type === 'beforeunload';
      if (silent) return answer(leaving);
      const ownQuestion = ++currentQuestion;
      const { says, leave, cancel, silence } = texts(URL.parse(url)?.host || url);
      const reply = await surface.ask({
        says,
        message: leaving ? leave : message,
        ...(type === 'prompt' ? { text: defaultPrompt ?? '' } : {}),
        ...(type === 'alert' ? {} : { cancel }),
        ...(++questionCount > 1 ? { silence } : {}),
      });
      if (ownQuestion !== currentQuestion) return;
      silent ||= reply.silence === true;
      await answer(reply.accept, reply.text);
    },
    dismiss() {
      currentQuestion++;
      surface.dismiss();
      void answer(false);
    },
    renew() {
      currentQuestion++;
      surface.dismiss();
      questionCount = 0;
      silent = false;
    },
  };
}
