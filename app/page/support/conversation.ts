// What was asked and answered since the help's window opened. Answers out of what others wrote are no part of the talk:
// they go with the next question, and as soon as their sources do.

import { isSharePath } from '../../shared/support/doc-address.ts';
import { type HelpAnswer, type HelpTurn, HISTORY, LONGEST_REMEMBERED } from '../../shared/support/help.ts';
import type { Language } from '../../shared/texts/language.ts';
import { type AskSources, watchSources } from './watch-sources.ts';

interface ConversationPart {
  readonly key: number;
  readonly language: Language;
}
export interface AskedQuestion extends ConversationPart {
  readonly question: string;
}
export interface AnsweredQuestion extends ConversationPart {
  /** The question that it answers. */
  readonly to: string;
  readonly answer: HelpAnswer;
  /** The answer is hidden until its sources are confirmed again. */
  readonly hidden: boolean;
  /** Its sources couldn't be confirmed. */
  readonly gone: boolean;
}
export type Entry = AskedQuestion | AnsweredQuestion;

export interface ConversationParts {
  /** A refusal fails, with a text for the reader. */
  ask(
    question: string,
    about: { readonly language: Language; readonly history: readonly HelpTurn[]; readonly communityCursor?: string },
  ): Promise<HelpAnswer>;
  readonly checkSources: (tokens: readonly string[], language: Language, signal: AbortSignal) => ReturnType<AskSources>;
  changed(): void;
  readonly signal: AbortSignal;
}

export interface Conversation {
  readonly entries: readonly Entry[];
  readonly busy: boolean;
  send(question: string, language: Language, cursor?: string): Promise<HelpAnswer>;
  /** Lets the next question stand for itself. */
  forget(): void;
}

export function createConversation({ ask, checkSources, changed, signal }: ConversationParts): Conversation {
  let entries: readonly Entry[] = [];
  let history: readonly HelpTurn[] = [];
  let busy = false;
  let lastKey = 0;
  const languages = new Map<string, Language>();
  const watcher = watchSources((answers, until) => {
    const tokens = answers.map(({ token }) => token);
    return checkSources(tokens, languages.get(tokens[0] ?? '') ?? 'de', until);
  }, signal);

  function change(key: number, to: Partial<AnsweredQuestion>): void {
    entries = entries.map((entry) => (entry.key === key ? { ...entry, ...to } : entry));
    changed();
  }

  function watch({ key, answer, language }: AnsweredQuestion, turns: readonly HelpTurn[]): void {
    const { sourceWatch, localOnly, links } = answer;
    // The server has told that the answer needs no watch, or it is made of the guide alone.
    if (sourceWatch === null) return;
    if (!sourceWatch && !localOnly && !links.some(({ path }) => isSharePath(path))) return;
    const token = sourceWatch?.token ?? '';
    languages.set(token, language);
    watcher.add({
      token,
      isThere: () => entries.some((entry) => entry.key === key),
      show: (shown) => change(key, { hidden: !shown }),
      replace() {
        history = history.filter((turn) => !turns.includes(turn));
        const { fallbackAnswer = '', fallbackLinks = [] } = sourceWatch ?? {};
        const kept = fallbackLinks.filter(({ path, title }) => typeof title === 'string' && !isSharePath(path));
        const { communityPage: _, ...rest } = answer;
        change(key, { answer: { ...rest, answer: fallbackAnswer, links: kept }, gone: true, hidden: false });
      },
    });
  }

  /** Takes away answers that count only for the moment: for the next question, or for their own next page. */
  function makeRoom(): void {
    entries = entries.filter((entry) => 'question' in entry || !entry.answer.localOnly);
  }

  return {
    get entries() {
      return entries;
    },
    get busy() {
      return busy;
    },
    forget() {
      history = [];
    },
    async send(question, language, cursor) {
      busy = true;
      // A further page belongs to the question that stands there.
      if (cursor === undefined) {
        makeRoom();
        const before = entries.at(-1);
        const isAgain = before && 'question' in before && before.question === question;
        if (!isAgain) entries = [...entries, { key: ++lastKey, question, language }];
      }
      changed();
      try {
        const page = cursor === undefined ? {} : { communityCursor: cursor };
        const answer = await ask(question, { language, history: cursor === undefined ? history : [], ...page });
        if (signal.aborted) return answer;
        // Until the next page has come, the one before it is there, and with it the way on.
        if (cursor !== undefined) makeRoom();
        const entry: AnsweredQuestion = { key: ++lastKey, language, to: question, answer, hidden: false, gone: false };
        entries = [...entries, entry];
        const turns: readonly HelpTurn[] = answer.localOnly
          ? []
          : [
              { role: 'user', content: question },
              { role: 'assistant', content: answer.answer.slice(0, LONGEST_REMEMBERED) },
            ];
        history = [...history, ...turns].slice(-HISTORY);
        watch(entry, turns);
        return answer;
      } finally {
        busy = false;
        changed();
      }
    },
  };
}
