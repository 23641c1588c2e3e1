// What operators are answered about memberships and money. Nearly nothing here has a request id: whatever comes again after
// a lost answer finds its work done.
import {
  boolean,
  check,
  exactOptional,
  literal,
  maxLength,
  minLength,
  number,
  object,
  picklist,
  pipe,
  record,
  regex,
  string,
  trim,
  union,
} from 'valibot';
import {
  type BILLING_ACTIONS,
  BILLING_SEGMENTS,
  type BillingActions,
  CANCELLATION_STATES,
  CHARGED_SINCE,
  CREDENTIAL_LENGTH,
  IDENTITY_REASON_LENGTH,
  PROVIDERS,
  REFERENCE_LENGTH,
  REFUND_REASON_LENGTH,
  REMOTE_LENGTH,
} from '../../../app/shared/console/billing-actions.ts';
import type { ConsolePage } from '../../../app/shared/console/pages.ts';
import type { PageHealth } from '../../../app/shared/console/shell-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { BILLING_FIELDS, billingOf } from '../../membership/billing-settings.ts';
import { SUPPORT_LINKS } from '../../membership/providers.ts';
import { id } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { Area } from '../console-answers.ts';
import { WAITS } from './billing-lists.ts';
import { exportBookings } from './export.ts';
import { createOverview } from './overview.ts';

const text = (least: number, most: number) => pipe(string(), minLength(least), maxLength(most));
const caseId = pipe(string(), regex(/^K-\d{1,15}$/));
const mode = picklist(['test', 'live']);
const day = union([
  literal(''),
  pipe(
    string(),
    regex(/^\d{4}-\d\d-\d\d$/),
    check((date) => !Number.isNaN(Date.parse(date))),
  ),
]);
const supportLinks = object(SUPPORT_LINKS);

export function billingArea(ground: Ground): Area<BillingActions, typeof BILLING_ACTIONS> {
  const { settings, search, clock, membership } = ground;
  const { contracts, orders, disputes, invoices, subscriptions, providers, cancellations } = membership;
  const billing = billingOf(settings);
  const overview = createOverview(ground);

  /** Whether somebody waits on this page. */
  const waiting = (column: keyof typeof WAITS, message: string) => async (): Promise<PageHealth> => {
    const [found] = await search(WAITS[column]);
    const checkedAt = seconds(clock.now());
    return found ? { health: 'attention', checkedAt, message } : { health: 'ok', checkedAt };
  };
  const health: Partial<Record<ConsolePage, () => Promise<PageHealth>>> = {
    memberships: waiting('identities', 'Identitätsprüfungen warten auf eine Entscheidung.'),
    accounting: waiting('payments', 'Kündigungen oder Zahlungskonflikte warten auf Bearbeitung.'),
  };

  return {
    health,
    answers: {
      'admin-billing': {
        takes: object({ segment: picklist(BILLING_SEGMENTS) }),
        run: ({ segment }, { rights }) => overview(segment, rights),
      },
      'admin-billing-settings': {
        takes: object({ revision: number(), settings: object(BILLING_FIELDS) }),
        run({ revision, settings: wanted }, { log }) {
          const target = { kind: 'setting', id: 'billing' };
          log(target);
          const { before, after } = billing.change(revision, wanted);
          log(target, before, after);
          return {};
        },
      },
      'admin-billing-provider': {
        takes: union([
          object({ revision: number(), supportLinks }),
          object({
            provider: picklist(PROVIDERS),
            revision: number(),
            activeRevision: number(),
            mode,
            enabled: boolean(),
            credentials: record(string(), pipe(string(), maxLength(CREDENTIAL_LENGTH))),
          }),
        ]),
        run(change, { log }) {
          if ('supportLinks' in change) {
            const target = { kind: 'setting', id: 'support-links' };
            log(target);
            const { before, after } = providers.support.change(change.revision, change.supportLinks);
            log(target, before, after);
            return { supportPayments: { revision: providers.support.now().revision, links: after } };
          }
          const target = { kind: 'payment-provider', id: change.provider };
          log(target);
          const { before, after } = providers.change(change);
          log(target, before, after);
          return {};
        },
      },
      'admin-billing-identity': {
        takes: object({
          user: id,
          status: picklist(['verified', 'rejected', 'revoked']),
          reference: text(1, REFERENCE_LENGTH),
          reason: text(0, IDENTITY_REASON_LENGTH),
          seen: exactOptional(string()),
        }),
        run({ user, seen, ...decision }, { log }) {
          const target = { kind: 'user', id: user };
          log(target);
          // The same decision comes again after a lost answer.
          if (seen !== undefined && ![seen, decision.status].includes(subscriptions.identityOf(user))) {
            throw changedMeanwhile();
          }
          const before = subscriptions.decide(user, decision);
          if (!before) throw Refused.of('Diese Identitätsprüfung gibt es nicht mehr.', 404);
          log(target, { identity: before }, { identity: decision.status });
          return {};
        },
      },
      'admin-billing-export': {
        takes: object({
          format: literal('csv'),
          from: day,
          to: day,
          segment: picklist(['all', 'private', 'organizations']),
        }),
        async first(wanted, { log }) {
          const { from, to, segment } = wanted;
          if (from && to && from > to) throw Refused.of('Das Enddatum muss nach dem Anfang liegen.');
          log({ kind: 'export', id: `${from || '…'} bis ${to || '…'}` }, undefined, { segment });
          const file = await exportBookings(ground, wanted);
          return () => file as never;
        },
      },
      'admin-billing-reconcile': {
        takes: object({ provider: picklist(PROVIDERS) }),
        run({ provider }, { log }) {
          const target = { kind: 'payment-provider', id: provider };
          log(target);
          if (!providers.open().includes(provider))
            throw Refused.of('Dieser Zahlungsanbieter ist nicht aktiviert.', 409);
          const found = invoices.observe(provider);
          log(target, undefined, found);
          return found;
        },
      },
      'admin-billing-refund': {
        takes: object({ ledger: id, reason: text(1, REFUND_REASON_LENGTH) }),
        run({ ledger, reason }, { log, foundDone }) {
          const target = { kind: 'payment', id: ledger };
          log(target);
          const booking = invoices.booking(ledger);
          if (!booking) throw Refused.of('Diese Zahlung gibt es nicht.', 404);
          if (booking.isRefunded) {
            log(target, { refunded: true }, { refunded: true });
            foundDone();
            return { message: 'Diese Zahlung ist schon erstattet. Es wurde nichts noch einmal gezahlt.' };
          }
          if (disputes.stateOf(ledger) === 'open') {
            throw Refused.of(
              'Diese Zahlung wurde beim Anbieter bestritten. Erstatte sie erst, wenn das beendet ist.',
              409,
            );
          }
          const isOver = contracts.refund(ledger, reason);
          log(target, { refunded: false }, { refunded: true, cents: booking.gross, ended: isOver });
          const end = isOver ? ' Sie war für den laufenden Monat: Der Vertrag ist damit sofort beendet.' : '';
          return { message: `Die Erstattung ist bestätigt, die Gutschrift liegt bei den Belegen.${end}` };
        },
      },
      'admin-billing-cancellation': {
        takes: object({
          id: caseId,
          status: picklist(CANCELLATION_STATES),
          subscriptionId: exactOptional(id),
          withoutContract: exactOptional(literal(true)),
          seen: exactOptional(string()),
        }),
        run({ id, status, subscriptionId, withoutContract, seen }, { log }) {
          const target = { kind: 'cancellation', id };
          log(target);
          const before = cancellations.change(id, status, subscriptionId, withoutContract);
          const isOpened = before === 'completed' && status !== before;
          if (isOpened && seen !== undefined && seen !== before) throw changedMeanwhile();
          log(target, { status: before }, { status, contract: subscriptionId, withoutContract });
          return {};
        },
      },
      'admin-billing-cancel-subscription': {
        takes: object({ subscriptionId: id, requestId: exactOptional(caseId) }),
        run({ subscriptionId, requestId }, { log }) {
          const target = { kind: 'contract', id: subscriptionId };
          log(target);
          const storedContract = contracts.find(subscriptionId);
          if (!storedContract) throw Refused.of('Diesen Vertrag gibt es nicht.', 404);
          contracts.end(subscriptionId);
          const asked = requestId ? cancellations.assign(requestId, subscriptionId) : clock.now();
          // The contract may have renewed itself since somebody asked to end it.
          const isLate = asked < invoices.lastCharge(storedContract);
          log(
            target,
            { state: storedContract.state },
            { state: contracts.find(subscriptionId)?.state, cancellation: requestId },
          );
          const late = isLate ? ` ${CHARGED_SINCE}` : '';
          return { message: `Der Anbieter hat bestätigt: Dieser Vertrag verlängert sich nicht mehr.${late}` };
        },
      },
      'admin-billing-dispute-resolve': {
        takes: object({ id: text(1, REMOTE_LENGTH), mode }),
        run({ id }, { log }) {
          const target = { kind: 'payment-dispute', id };
          log(target);
          log(target, { status: disputes.resolve(id) }, { status: 'resolved' });
          return {};
        },
      },
      'admin-billing-order-resolve': {
        takes: object({
          id,
          remote: pipe(string(), trim(), minLength(1), maxLength(REMOTE_LENGTH)),
          expire: boolean(),
        }),
        run({ id, remote, expire }, { log }) {
          const target = { kind: 'order', id };
          log(target);
          const order = orders.find(id);
          if (!order) throw Refused.of('Diese Bestellung gibt es nicht mehr.', 404);
          if (order.remote !== remote)
            throw Refused.of('Diese Anbieterkennung gehört nicht zu dieser Bestellung.', 409);
          if (order.state === 'paid') return { message: 'Der Anbieter hat die Zahlung bestätigt. Sie ist gebucht.' };
          if (order.state === 'expired') return { message: 'Die Bestellung ist abgelaufen. Es wurde nichts gezahlt.' };
          if (!expire) return { message: 'Der Checkout ist noch offen. Es wurde nichts gezahlt.' };
          orders.expire(order);
          log(target, { state: 'pending' }, { state: 'expired' });
          return { message: 'Der Checkout ist abgelaufen: Diese Bestellung kann niemand mehr bezahlen.' };
        },
      },
      'admin-billing-invoice': {
        takes: object({ id }),
        run: ({ id }) => ({ invoice: invoices.any(id) }),
      },
      'admin-billing-mail-retry': {
        takes: object({ id: caseId }),
        async first({ id }, { log }) {
          log({ kind: 'cancellation', id });
          if (!(await cancellations.sendAgain(id))) {
            throw Refused.of('Die Bestätigung ließ sich wieder nicht senden. Versuche es später noch einmal.', 502);
          }
          return () => ({});
        },
      },
    },
  };
}
