// Keeping somebody out, and letting them in again.
import { boolean, exactOptional, maxLength, nullable, number, object, picklist, pipe, regex, string } from 'valibot';
import {
  BLOCK_DURATIONS,
  type BlockDuration,
  REASON_LENGTH,
  type UsersActions,
} from '../../../app/shared/console/users-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { blockIn, type Restriction } from '../../moderation/restrictions.ts';
import type { ActingOperator } from '../operators.ts';

type RestrictionChange = UsersActions['admin-restrict']['in'];

export const restriction = object({
  peer: pipe(string(), regex(/^[ug]:[0-9a-f]{32}$/)),
  blocked: boolean(),
  reason: pipe(string(), maxLength(REASON_LENGTH)),
  duration: picklist(Object.keys(BLOCK_DURATIONS) as BlockDuration[]),
  network: boolean(),
  seen: exactOptional(nullable(object({ reason: string(), until: exactOptional(number()) }))),
});

export interface Restricting {
  /** Shuts somebody out. Gives what ends their chats, to be called once that is certain. */
  shutOut(person: string, restriction: Restriction): () => void;
  run(wanted: RestrictionChange, acting: ActingOperator): object;
}

export function createRestricting({
  restrictions,
  connections,
  accounts,
  operators,
  guests,
  clock,
}: Ground): Restricting {
  /** Accounts are known by their ids alone; a guest's begins with a letter. */
  const targetOf = (peer: string) =>
    peer.startsWith('u:') ? { kind: 'user', id: peer.slice(2) } : { kind: 'guest', id: peer };
  /**
   * An operator who opened the dialogue before a colleague's block has never seen it: so this can't make it any
   * shorter.
   */
  function restrictionOver(before: Restriction | undefined, next: Restriction): Restriction {
    if (!before) return next;
    const { until } = next;
    // The earlier reason stays, too, where there is no other.
    if (until === null || (before.until !== null && before.until <= until)) {
      return { until, reason: next.reason || before.reason };
    }
    throw Refused.of(
      'Dieser Zugang ist schon länger gesperrt, als du gewählt hast. Für eine kürzere Sperre hebe zuerst die bestehende auf.',
      409,
    );
  }
  /** A block doesn't end either, where a colleague has meanwhile shut the same person out for something worse. */
  function refuseUnseen({ peer, seen }: RestrictionChange): void {
    const { block } = blockIn(restrictions.of(peer));
    if (seen === undefined || !block || (seen?.reason === block.reason && seen.until === block.until)) return;
    throw Refused.of(`Inzwischen gilt hier eine andere Sperre: ${block.reason || 'kein Grund genannt'}.`, 409);
  }
  const stateOf = (peer: string) => {
    const { until } = restrictions.of(peer) ?? {};
    return until === undefined ? { blocked: false } : { blocked: true, until };
  };

  function refuseUnfit({ peer, blocked }: RestrictionChange, member: ActingOperator['member']): void {
    const account = peer.startsWith('u:') ? peer.slice(2) : undefined;
    const exists = account === undefined ? guests.isKnown(peer) : accounts.find(account);
    // A guest whose account was shut out never came in, but can appeal.
    if (!exists && !restrictions.of(peer)) {
      throw Refused.of('Dieses Konto oder diesen Gast gibt es nicht mehr.', 404);
    }
    // Somebody who was shut out before the server's start made them an owner can be let in again.
    if (!blocked) return;
    if (account === member.id) throw Refused.of('Dich selbst kannst du nicht sperren.', 403);
    if (account && operators.rightsOf({ id: account }).role === 'owner') {
      throw Refused.of('Inhaber lassen sich nicht sperren.', 403);
    }
  }
  const restricting: Restricting = {
    shutOut(person, restriction) {
      const concerned = restrictions.add(person, restriction);
      return () => {
        for (const each of concerned) connections.endAll(each);
      };
    },
    run(wanted, { member, log, afterwards, foundDone }) {
      const { peer, blocked, reason, duration, network } = wanted;
      const target = targetOf(peer);
      log(target);
      refuseUnfit(wanted, member);
      const stateBefore = stateOf(peer);
      if (blocked) {
        const { time } = BLOCK_DURATIONS[duration];
        const until = time === null ? null : clock.now() + time;
        const block = restrictionOver(restrictions.of(peer), { reason: reason.trim(), until });
        afterwards(restricting.shutOut(peer, block));
        if (network && !restrictions.closeNetwork(peer)) {
          throw Refused.of(
            'Das zuletzt verwendete Netzwerk ist nicht bekannt. Es wurde nichts gesperrt: Versuche es ohne die Zusatzsperre.',
            409,
          );
        }
      } else {
        refuseUnseen(wanted);
        if (!restrictions.lift(peer)) foundDone();
      }
      // The reason is for the person who was shut out, and may speak of them: it goes with them.
      log(target, stateBefore, { ...stateOf(peer), ...(blocked && network ? { network } : {}) });
      return {};
    },
  };
  return restricting;
}
