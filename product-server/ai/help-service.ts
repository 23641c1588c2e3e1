// The service outside that answers questions about Tivora. It is asked only where the operators have one.

import type { HelpTurn } from '../../app/shared/support/help.ts';
import type { Language } from '../../app/shared/texts/language.ts';
import type { Access } from './functions.ts';

export interface HelpQuestion {
  readonly question: string;
  readonly history: readonly HelpTurn[];
  readonly language: Language;
  /** What the guide says about the question, the best first. */
  readonly guide: readonly string[];
}

export interface AnswerAccess extends Access {
  readonly maxOutputTokens: number;
  /** The limit for the answer together with all that is asked. */
  readonly maxTokens: number;
}

export interface HelpService {
  answer(asked: HelpQuestion, access: AnswerAccess): Promise<string>;
  /** Gives the words of a recording, a WAV file. */
  transcribe?(recording: Uint8Array, language: Language, access: Access): Promise<string>;
}
