// The service outside that answers questions and writes down spoken ones, as far as the owner's settings and limits go.
// Beyond them, the guide answers.
import type { Language } from '../../app/shared/texts/language.ts';
import type { HelpQuestion } from '../ai/help-service.ts';
import type { Use } from '../ai/uses.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { hashOf } from '../hash.ts';
import { LINE_HAS, lineOf, withoutLine } from '../networks.ts';
import { withTimeout } from '../timeout.ts';
import { helpSettingsOf } from './help-settings.ts';
import { secondsOfWav } from './wav.ts';

/** In milliseconds. The app waits a little longer. */
const TIMEOUT = 25_000;
/**
 * Anyone who drops the cookie is a new visitor: all visitors of one network together get as much as this many alone.
 */
const VISITORS_AT_ONE_PLACE = 5;

export interface Visitor {
  /** The visitor's cookie. */
  readonly conversation: string;
  readonly network: string;
}

export interface HelpOutside {
  readonly isOn: boolean;
  readonly listens: boolean;
  /** Gives nothing where the guide has to answer. */
  answer(asked: HelpQuestion, visitor: Visitor): Promise<string | undefined>;
  transcribe(recording: Uint8Array, language: Language, visitor: Visitor): Promise<string>;
}

function ofVisitor({ conversation, network }: Visitor, use: Omit<Use, 'per' | 'visitor'>): Use[] {
  const line = lineOf(network);
  const most = use.most * VISITORS_AT_ONE_PLACE;
  return [
    { ...use, per: 'day', visitor: hashOf(conversation) },
    { ...use, per: 'day', visitor: hashOf(`network ${withoutLine(network)}`), most },
    ...(line === network
      ? []
      : [{ ...use, per: 'day', visitor: hashOf(`line ${line}`), most: most * LINE_HAS } as const]),
  ];
}

export function openHelpOutside({ ai, help, settings }: Pick<Ground, 'ai' | 'help' | 'settings'>): HelpOutside {
  const helpSettings = helpSettingsOf(settings);
  const keyFor = (slot: 'help' | 'help-voice', isOn: boolean) => (isOn ? ai.keys.open(slot) : undefined);
  const answering = () => keyFor('help', help !== undefined && helpSettings.now().values.enabled);
  const listening = () =>
    keyFor('help-voice', help?.transcribe !== undefined && helpSettings.now().values.voiceEnabled);

  return {
    get isOn() {
      return answering() !== undefined;
    },
    get listens() {
      return listening() !== undefined;
    },
    async answer(question, visitor) {
      const key = answering();
      if (!help || !key) return undefined;
      const { model, maxOutputTokens, maxDailyCalls, perVisitorDaily, monthlyTokenLimit } = helpSettings.now().values;
      // No token is shorter than a byte.
      const maxTokens = Buffer.byteLength(JSON.stringify(question)) + maxOutputTokens;
      const counted = ai.uses.take([
        { of: 'help', per: 'day', most: maxDailyCalls },
        ...ofVisitor(visitor, { of: 'help', most: perVisitorDaily }),
        { of: 'help-tokens', per: 'month', most: monthlyTokenLimit, amount: maxTokens },
      ]);
      if (!counted) return undefined;
      // What the service doesn't tell of its use stays counted as the most that it was allowed.
      return withTimeout(help.answer(question, { key, model, maxOutputTokens, maxTokens }), TIMEOUT).catch(
        () => undefined,
      );
    },
    async transcribe(recording, language, visitor) {
      const key = listening();
      if (!help?.transcribe || !key) throw new Refused('Spracheingabe ist derzeit nicht eingerichtet.', 503);
      const { voiceModel, voiceDailySeconds, voiceVisitorDailySeconds, voiceMonthlySeconds } =
        helpSettings.now().values;
      const amount = secondsOfWav(recording);
      if (amount === undefined) throw notUnderstood(415);
      const counted = ai.uses.take([
        { of: 'voice-seconds', per: 'day', most: voiceDailySeconds, amount },
        ...ofVisitor(visitor, { of: 'voice-seconds', most: voiceVisitorDailySeconds, amount }),
        { of: 'voice-seconds', per: 'month', most: voiceMonthlySeconds, amount },
      ]);
      if (!counted) throw new Refused('Für heute ist die Spracheingabe aufgebraucht. Bitte schreibe deine Frage.', 429);
      return withTimeout(help.transcribe(recording, language, { key, model: voiceModel }), TIMEOUT).catch(() => {
        throw notUnderstood(502);
      });
    },
  };
}

const notUnderstood = (status: number) => new Refused('Die Aufnahme konnte nicht in Text umgewandelt werden.', status);
