// What operators see at a glance: their messages with what came of them, who can receive any, and which errors apps
// reported.
import {
  MESSAGES_SHOWN,
  type OperatorMessageRow,
  type OperatorMessagesOverview,
  type ReceiverCoverage,
} from '../../../app/shared/console/messages-actions.ts';
import type { Text } from '../../../app/shared/texts/sources.ts';
import type { Ground } from '../../endpoint.ts';
import { hashOf } from '../../hash.ts';
import { seconds } from '../../seconds.ts';
import { expiryOf, type WrittenMessage } from '../../support/written-messages.ts';
import type { Operator } from '../operators.ts';
import { COVERAGE_NOTE, SEMANTICS } from './notes.ts';

/** How many receivers are listed; all are counted. */
const RECEIVERS_SHOWN = 200;
const UNNAMED: Text = 'Ohne Versionsangabe';

const secondsOrNull = (time: number | null) => (time === null ? null : seconds(time));

export function createMessagesOverview({ accounts, clock, connections, layers, operatorMessages }: Ground) {
  const { written, automatic, receipts, receivers, settings } = operatorMessages;

  function rowOf(message: WrittenMessage): OperatorMessageRow {
    const { writer: _, withdrawn, published, created, ...rest } = message;
    const expires = published === null ? null : expiryOf(message);
    return {
      ...rest,
      status: withdrawn ? 'cancelled' : published ? 'published' : 'draft',
      expired: expires !== null && expires <= clock.now(),
      created: seconds(created),
      published: secondsOrNull(published),
      expires: secondsOrNull(expires),
      delivery: receipts.of(message.id),
    };
  }

  function coverage(): ReceiverCoverage {
    const allReceivers = receivers.all();
    const online = layers.presence.lately();
    const nameOf = (account: string | undefined) =>
      account !== undefined && online.has(account) ? (accounts.find(account)?.username ?? null) : null;
    return {
      note: COVERAGE_NOTE,
      relay: {
        available: true,
        versions: connections.apps.parts().versions.map(({ platform, label, count }) => ({
          label: [platform, label].filter(Boolean).join(' '),
          count,
          messageSupport: label === UNNAMED ? 'unavailable' : 'unconfirmed',
        })),
      },
      compatible: allReceivers.filter(([, receiver]) => receivers.isFresh(receiver)).length,
      // Anybody can make up pages that ask: those of members come first, and the newest of each.
      reportedClients: [false, true]
        .flatMap((isGuest) => allReceivers.filter(([, { account }]) => (account === undefined) === isGuest).reverse())
        .slice(0, RECEIVERS_SHOWN)
        .sort(([, one], [, other]) => other.seen - one.seen)
        .map(([client, receiver]) => ({
          // The page's own id stays hidden: with it, others could confirm messages in the page's name.
          id: hashOf(client).slice(0, 32),
          username: nameOf(receiver.account),
          platform: receiver.platform,
          version: receiver.version,
          fresh: receivers.isFresh(receiver),
          last_seen: seconds(receiver.seen),
          capabilities: { appRepair: receiver.appRepair },
          last_error: receiver.lastError,
        })),
    };
  }

  return ({ member, rights }: Pick<Operator, 'member' | 'rights'>): OperatorMessagesOverview => {
    const isOwner = rights.role === 'owner';
    const { revision, values } = settings.now();
    return {
      messages: written.latest(MESSAGES_SHOWN, isOwner ? undefined : member.id).map(rowOf),
      automatic: (isOwner ? automatic.latest(MESSAGES_SHOWN) : []).map(
        ({ id, texts, code, published, expires, resolved }) => ({
          id,
          texts,
          error_code: code,
          status: resolved ? 'resolved' : 'published',
          created: seconds(published),
          expires: seconds(expires),
          delivery: receipts.of(id),
        }),
      ),
      settings: { revision, values },
      canManageRules: isOwner,
      semantics: SEMANTICS,
      coverage: coverage(),
      events: automatic.errors().map(({ lastAt, ...event }) => ({ ...event, lastAt: seconds(lastAt) })),
    };
  };
}
