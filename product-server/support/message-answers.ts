// What pages hear of the operators' messages: those that wait for the reader, the most urgent first.
import { array, boolean, exactOptional, literal, maxLength, nullable, number, object, picklist, pipe } from 'valibot';
import { SURFACES } from '../../app/shared/support/help.ts';
import {
  ERROR_CODES,
  MOST_EVENTS,
  MOST_MESSAGES,
  type OperatorClientInfo,
  type OperatorMessage,
  type OperatorTemplate,
  RECEIPTS,
  RULES_HOLD,
  type SERVICE_MESSAGE_ACTIONS,
  SEVERITIES,
  type ServiceMessageActions,
  wholeIn,
} from '../../app/shared/support/service-messages.ts';
import { LANGUAGES, type Language } from '../../app/shared/texts/language.ts';
import type { Answers } from '../actions.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createRateLimit, LEFT_BY_STRANGERS } from '../rate-limits.ts';
import { id, text } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import { untilWritable } from '../writable.ts';
import type { Asker } from './automatic-messages.ts';
import { isFor } from './messages.ts';
import { scopeOf } from './receipts.ts';
import { expiryOf } from './written-messages.ts';

const client = {
  client: id,
  platform: picklist(SURFACES),
  version: nullable(text(40)),
  language: picklist(LANGUAGES),
  capabilities: object({
    operatorMessages: literal(1),
    appRepair: picklist([0, 1]),
    nativeWindows: boolean(),
    checkUpdate: boolean(),
  }),
};
const code = picklist(ERROR_CODES);
const event = object({ id, code, resolved: exactOptional(literal(true)) });

const HOUR = 3_600_000;

type Waiting = Omit<OperatorMessage, 'title' | 'body' | 'language'> & Pick<OperatorTemplate, 'texts'>;

const inWords = ({ texts: written, ...message }: Waiting, wanted: Language): OperatorMessage => {
  const texts = wholeIn(written);
  const language = texts[wanted] ? wanted : 'de';
  return { ...message, ...(texts[wanted] ?? texts.de), language };
};

const urgentFirst = (one: Waiting, other: Waiting) =>
  SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity) || other.published - one.published;

export function messageAnswers(ground: Ground): Answers<ServiceMessageActions, typeof SERVICE_MESSAGE_ACTIONS> {
  const { clock, operatorMessages } = ground;
  const { written: writtenMessages, automatic, receipts, receivers, settings } = operatorMessages;
  /** How much pages leave on the server: anybody can make up pages and errors. */
  const traces = createRateLimit(clock, LEFT_BY_STRANGERS, HOUR);
  /** Whether something of this page may be written down. If not, it still hears all that is for it. */
  function mayLeave(events: number, client: string, owner: string): boolean {
    const amount = events + (receivers.isKnown(client) ? 0 : 1);
    if (amount > 0 && traces.isReached(owner, amount)) return false;
    if (amount > 0) traces.count(owner, amount);
    return true;
  }
  const times = ({ published, expires }: Record<'published' | 'expires', number>) => ({
    published: seconds(published),
    expires: seconds(expires),
  });
  const writtenFor = (asker: OperatorClientInfo, member: Member | undefined): Waiting[] =>
    writtenMessages
      .current()
      .filter(({ targets }) => isFor(targets, asker, member?.id))
      .map((message) => {
        const { id, texts, severity, action, published } = message;
        const during = times({ published: Number(published), expires: expiryOf(message) });
        return { id, kind: 'manual', texts, severity, action, ...during };
      });
  const madeFor = (asker: Asker): Waiting[] =>
    automatic.of(asker).map(({ id, texts, severity, action, code, ...message }) => {
      return { id, kind: 'automatic', texts, severity, action, errorCode: code, ...times(message) };
    });

  return {
    'operator-message-poll': {
      takes: object({
        ...client,
        settingsRevision: number(),
        events: pipe(array(event), maxLength(MOST_EVENTS)),
        resolved: pipe(array(code), maxLength(ERROR_CODES.length)),
      }),
      async run({ events: reported, resolved, settingsRevision, ...asker }, { member, owner }) {
        await untilWritable(ground);
        const now = seconds(clock.now());
        const { revision, values } = settings.now();
        const { enabled, websiteEnabled, rules, templates, pollSeconds, maxAutomaticPerHour } = values;
        const scope = scopeOf(member?.id, asker.client);
        const scopedAsker = { ...asker, scope };
        const isOn = enabled && (asker.platform !== 'website' || websiteEnabled);
        const isCounted = mayLeave(reported.length, asker.client, owner);
        const events = isCounted ? reported : [];
        if (isCounted) receivers.heard(asker, member?.id, events.at(-1)?.code);
        // The errors of a day count also while nothing is said about them.
        for (const each of events) automatic.report(each, scopedAsker, isOn ? values : { ...values, rules: {} });
        const over = events.flatMap((event) => (event.resolved ? event.code : []));
        for (const each of new Set([...resolved, ...over])) automatic.resolve(each, scopedAsker);
        const waiting = isOn ? [...writtenFor(asker, member), ...madeFor(scopedAsker)] : [];
        const messages = waiting
          .filter(({ id }) => !receipts.has(id, scope, 'acknowledged'))
          .sort(urgentFirst)
          .slice(0, MOST_MESSAGES)
          .map((message) => inWords(message, asker.language));
        if (isCounted) for (const message of messages) receipts.count(message.id, scope, 'offered');
        return {
          scope,
          enabled: isOn,
          pollSeconds,
          messages,
          revoked: writtenMessages.withdrawn(),
          settingsRevision: revision,
          ...(revision !== settingsRevision && { rules, templates }),
          maxAutomaticPerHour,
          rulesValidUntil: now + RULES_HOLD,
          serverTime: now,
        };
      },
    },
    'operator-message-ack': {
      takes: object({ ...client, message: id, status: picklist(RECEIPTS) }),
      run({ message, status, client }, { member }) {
        const scope = scopeOf(member?.id, client);
        if (!receipts.has(message, scope, 'offered')) throw new Refused('Nicht gefunden.', 404);
        receipts.count(message, scope, status);
        return {};
      },
    },
  };
}
