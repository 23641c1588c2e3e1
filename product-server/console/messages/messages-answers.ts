// What operators are answered about messages to users. Owners write to everybody and set what the server says by itself;
// all others write to chosen accounts, and know only their own messages.
import { isDeepStrictEqual } from 'node:util';
import { literal, object, string, union } from 'valibot';
import type {
  MESSAGES_ACTIONS,
  MessageContent,
  MessagesActions,
} from '../../../app/shared/console/messages-actions.ts';
import { wholeIn } from '../../../app/shared/support/service-messages.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { hashOf } from '../../hash.ts';
import { id, revision } from '../../schemas.ts';
import { changedMeanwhile } from '../../settings.ts';
import { draft, messageSettings } from '../../support/message-schema.ts';
import { isFor } from '../../support/messages.ts';
import type { WrittenMessage } from '../../support/written-messages.ts';
import type { Area } from '../console-answers.ts';
import type { Operator } from '../operators.ts';
import { createMessagesOverview } from './messages-overview.ts';
import { noticeFor, PAUSED_NOTE } from './notes.ts';

const RECEIVERS_NAMED = 10;
const stored = { id, revision };

export const contentOf = ({ texts, severity, action, targets, ttl }: MessageContent): MessageContent => ({
  texts,
  severity,
  action,
  targets,
  ttl,
});
const digestOf = (message: WrittenMessage) =>
  hashOf(JSON.stringify([message.id, message.revision, contentOf(message)]));

export function messagesArea(ground: Ground): Area<MessagesActions, typeof MESSAGES_ACTIONS> {
  const { accounts, operatorMessages } = ground;
  const { written, settings, receivers } = operatorMessages;
  const overview = createMessagesOverview(ground);
  const targetOf = (id: string) => ({ kind: 'message', id });
  /** The state for the log has neither the words nor whom they are for. */
  const stateOf = ({ revision, severity, published, withdrawn, targets }: WrittenMessage) => ({
    revision,
    severity,
    mode: targets.mode,
    status: withdrawn ? 'cancelled' : published ? 'published' : 'draft',
  });

  function find(id: string, { member, rights }: Pick<Operator, 'member' | 'rights'>): WrittenMessage {
    const message = written.find(id);
    if (!message || (rights.role !== 'owner' && message.writer !== member.id)) {
      throw Refused.of('Diese Meldung gibt es nicht mehr.', 404);
    }
    return message;
  }
  function refuseAll({ targets }: Pick<MessageContent, 'targets'>, { rights }: Pick<Operator, 'rights'>): void {
    if (targets.mode === 'users' || rights.role === 'owner') return;
    throw Refused.of('Administratoren schreiben an ausgewählte Konten.', 403);
  }
  function refuseNobody({ targets: { mode, userIds } }: Pick<MessageContent, 'targets'>): void {
    if (mode === 'users' && userIds.length === 0) throw Refused.of('Bitte mindestens ein Konto auswählen.');
  }

  /** Refuses a link without an address: it would lead to the home page. */
  function refuseNowhere({ action }: Pick<MessageContent, 'action'>): void {
    if (action.kind === 'link' && !action.href.trim()) {
      throw Refused.of('Bitte angeben, zu welcher Seite von Tivora der Link führt.');
    }
  }

  return {
    answers: {
      'admin-operator-messages': { takes: object({}), run: (_, operator) => overview(operator) },
      'admin-operator-messages-save': {
        takes: object({ ...draft, id: union([literal(''), id]), revision }),
        run({ id, revision, messageAction: action, targets, ...words }, operator) {
          const { log, member } = operator;
          const storedMessage = id ? find(id, operator) : undefined;
          if (storedMessage) log(targetOf(id));
          // Somebody may have left since the form was opened: that is no mistake of its writer's.
          const there = targets.mode === 'users' ? targets.userIds.filter((each) => accounts.find(each)) : [];
          const content = { ...words, action, targets: { ...targets, userIds: [...new Set(there)] } };
          refuseAll(content, operator);
          refuseNobody(content);
          refuseNowhere(content);
          if (storedMessage && (storedMessage.published || storedMessage.withdrawn)) {
            throw Refused.of('Diese Meldung ist kein Entwurf mehr. Ihr Text bleibt, wie er ist.', 409);
          }
          const after = storedMessage
            ? written.change(storedMessage, revision, content)
            : written.add(member.id, content);
          log(targetOf(after.id), storedMessage && stateOf(storedMessage), stateOf(after));
          return { id: after.id, revision: after.revision };
        },
      },
      'admin-operator-messages-preview': {
        takes: object(stored),
        run({ id, revision }, operator) {
          const message = find(id, operator);
          if (message.revision !== revision) throw changedMeanwhile();
          const texts = wholeIn(message.texts);
          const freshReceivers = receivers.all().filter(([, receiver]) => receivers.isFresh(receiver));
          const { mode, userIds } = message.targets;
          const chosen = mode === 'users' ? userIds.slice(0, RECEIVERS_NAMED) : [];
          return {
            preview: { revision, ...contentOf(message), texts },
            receivers: chosen.map((each) => accounts.find(each)?.username ?? 'Gelöschtes Konto'),
            digest: digestOf(message),
            knownCompatibleSessions: freshReceivers.filter(([, each]) => isFor(message.targets, each, each.account))
              .length,
            notice: settings.now().values.enabled ? noticeFor(texts) : PAUSED_NOTE,
          };
        },
      },
      'admin-operator-messages-send': {
        takes: object({ ...stored, digest: string(), confirmed: literal(true) }),
        run({ id, revision, digest }, operator) {
          operator.log(targetOf(id));
          const storedMessage = find(id, operator);
          if (storedMessage.withdrawn) throw Refused.of('Diese Meldung wurde inzwischen zurückgezogen.', 409);
          if (storedMessage.revision !== revision || digestOf(storedMessage) !== digest) throw changedMeanwhile();
          // After a lost answer, the same request comes again.
          if (storedMessage.published) return {};
          refuseAll(storedMessage, operator);
          refuseNobody(storedMessage);
          written.publish(id);
          operator.log(targetOf(id), stateOf(storedMessage), stateOf(find(id, operator)));
          return {};
        },
      },
      'admin-operator-messages-cancel': {
        takes: object(stored),
        run({ id, revision }, operator) {
          operator.log(targetOf(id));
          const before = find(id, operator);
          if (before.withdrawn) return {};
          if (before.revision !== revision) throw changedMeanwhile();
          written.withdraw(id);
          operator.log(targetOf(id), stateOf(before), stateOf(find(id, operator)));
          return {};
        },
      },
      'admin-operator-messages-settings': {
        takes: object({ revision, values: messageSettings }),
        run({ revision, values }, { log }) {
          const target = { kind: 'setting', id: 'service-messages' };
          log(target);
          const { rules, templates } = values;
          if (!Object.values(rules).every(({ template }) => Object.hasOwn(templates, template))) {
            throw Refused.of('Bitte für jede Regel eine Vorlage wählen.');
          }
          for (const template of Object.values(templates)) refuseNowhere(template);
          const { before, after } = settings.change(revision, values);
          // The templates' words stand in the settings, and nowhere else.
          const stateOf = ({ templates, ...state }: typeof before) => ({ ...state, templates: Object.keys(templates) });
          const reworded = Object.keys(after.templates).filter(
            (name) => name in before.templates && !isDeepStrictEqual(before.templates[name], after.templates[name]),
          );
          log(target, stateOf(before), { ...stateOf(after), ...(reworded.length > 0 && { reworded }) });
          return {};
        },
      },
    },
  };
}
