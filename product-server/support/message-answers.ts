// What pages hear of the operators' messages: those that wait for whoever asks, the most urgent first.
import {
  array,
  boolean,
  exactOptional,
  literal,
  maxLength,
  nullable,
  number,
  object,
  picklist,
  pipe,
  string,
} from 'valibot';
import { isNewer } from '../../app/shared/browsers/plugin-versions.ts';
import { SURFACES } from '../../app/shared/support/help.ts';
import {
  ERROR_CODES,
  MOST_EVENTS,
  MOST_MESSAGES,
  type OperatorClientInfo,
  type OperatorMessage,
  RECEIPTS,
  RULES_HOLD,
  type SERVICE_MESSAGE_ACTIONS,
  SEVERITIES,
  type ServiceMessageActions,
} from '../../app/shared/support/service-messages.ts';
import { LANGUAGES, type Language } from '../../app/shared/texts/language.ts';
import { hashOf } from '../account/accounts.ts';
import type { Answers } from '../actions.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import { id } from '../shapes.ts';
import { type AutomaticMessage, createAutomaticMessages } from './automatic-messages.ts';
import { openMessageFile } from './message-file.ts';
import type { Draft, Said } from './message-shape.ts';
import { openPublications, scopeOf } from './publications.ts';

const LOOK = 1000;

const client = {
  client: id,
  platform: picklist(SURFACES),
  version: nullable(string()),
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

function isFor({ targets }: Draft, { platform, version }: OperatorClientInfo, member: Member | undefined): boolean {
  const { mode, userIds, platforms, minVersion, maxVersion } = targets;
  if (mode === 'users' && !userIds.includes(member?.id ?? '')) return false;
  if (!platforms.includes(platform)) return false;
  if (minVersion && (!version || isNewer(minVersion, version))) return false;
  return !maxVersion || (version !== null && !isNewer(version, maxVersion));
}

type Waiting = Omit<OperatorMessage, 'title' | 'body' | 'language'> & Pick<Draft, 'texts'>;

const inWords = ({ texts, ...message }: Waiting, wanted: Language): OperatorMessage => {
  const language = texts[wanted] ? wanted : 'de';
  return { ...message, ...(texts[wanted] ?? texts.de), language };
};

const urgentFirst = (one: Waiting, other: Waiting) =>
  SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity) || other.published - one.published;

export function messageAnswers(ground: Ground): {
  readonly answers: Answers<ServiceMessageActions, typeof SERVICE_MESSAGE_ACTIONS>;
  close(): void;
} {
  const { clock, folder } = ground;
  const publications = openPublications(ground);
  const look = openMessageFile(folder, ({ messages }) => publications.follow(messages.map((message) => message.id)));
  const automatic = createAutomaticMessages(clock);
  // Whoever has made a mistake in the file hears of it at once, whether anybody asks or not.
  const looking = setInterval(look, LOOK).unref();
  look();

  const written = ({ messages }: Said, asker: OperatorClientInfo, member: Member | undefined): Waiting[] =>
    messages
      .filter((draft) => isFor(draft, asker, member))
      .map(({ id, texts, severity, messageAction, ttl }) => {
        const published = publications.publishedAt(id);
        return { id, kind: 'manual', texts, severity, action: messageAction, published, expires: published + ttl };
      });
  const made = (message: AutomaticMessage): Waiting => ({ ...message, kind: 'automatic' });

  return {
    close: () => clearInterval(looking),
    answers: {
      'operator-message-poll': {
        takes: object({
          ...client,
          settingsRevision: number(),
          events: pipe(array(event), maxLength(MOST_EVENTS)),
          resolved: pipe(array(code), maxLength(ERROR_CODES.length)),
        }),
        run({ events, resolved, settingsRevision, ...asker }, { member }) {
          const now = seconds(clock.now());
          const said = look();
          const { enabled, websiteEnabled, rules, templates, pollSeconds, maxAutomaticPerHour } = said.settings;
          const scope = scopeOf(member?.id, asker.client);
          const on = enabled && (asker.platform !== 'website' || websiteEnabled);
          if (on) for (const each of events) automatic.report(each, scope, asker.platform, said);
          const lasting = automatic.of(scope).filter(({ errorCode }) => !resolved.includes(errorCode));
          const waiting = on ? [...written(said, asker, member), ...lasting.map(made)] : [];
          const messages = waiting
            .filter((message) => message.expires > now && !publications.has(message.id, scope, 'acknowledged'))
            .sort(urgentFirst)
            .slice(0, MOST_MESSAGES)
            .map((message) => inWords(message, asker.language));
          for (const message of messages) publications.count(message.id, scope, 'offered');
          const revision = Number.parseInt(hashOf(JSON.stringify([rules, templates])).slice(0, 12), 16);
          return {
            scope,
            enabled: on,
            pollSeconds,
            messages,
            revoked: publications.withdrawn(),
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
        run({ message, status, client: asker }, { member }) {
          const scope = scopeOf(member?.id, asker);
          const known = publications.knows(message) || automatic.of(scope).some((each) => each.id === message);
          if (!known) throw new Refused('Nicht gefunden.', 404);
          publications.count(message, scope, status);
          return {};
        },
      },
    },
  };
}
