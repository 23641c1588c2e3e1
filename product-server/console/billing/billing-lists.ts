// What the pages about money list, as queries for the thread that may take its time. Each list has so many rows at
// most, with what waits for somebody first: longer answers never arrive, and strangers can fill some lists. Beside
// these stand only rows of members whom a listed cancellation names.

import { BILLING_LISTED as MOST } from '../../../app/shared/console/billing-actions.ts';
import { CANCELLATION_ID } from '../../membership/cancellations.ts';
import { runsAt } from '../../membership/contracts.ts';
import { orderStateAt } from '../../membership/orders.ts';
import { PAUSED } from '../../membership/subscriptions.ts';
import type { Rows } from '../../read-thread.ts';
import { memberNamedIn } from './named-members.ts';

/** The condition for a check to need an operator, or to wait for the provider. */
const WAITING = "identity IN ('pending', 'requested', 'requires_input', 'unknown')";
const OPEN = "cancellations.state IS NOT 'completed'";
/**
 * The cancellations that are listed. Among the open ones, those from a member's own address come first, then those that
 * have waited longest. Many from one such address don't come before the first of all others.
 */
const LISTED = `(SELECT number, row_number() OVER (ORDER BY is_open DESC, is_open AND is_own DESC,
      iif(is_open AND is_own, nth, 0), iif(is_open, number, -number)) AS place
    FROM (SELECT number, ${OPEN} AS is_open, row_number() OVER (PARTITION BY ${OPEN}, lower(email) ORDER BY number) AS nth,
        EXISTS (SELECT 1 FROM accounts WHERE accounts.email = lower(cancellations.email)) AS is_own
      FROM cancellations)
    ORDER BY place LIMIT ${MOST})`;
const LISTED_OPEN = `(SELECT cancellations.* FROM ${LISTED} AS listed JOIN cancellations ON cancellations.number = listed.number
  WHERE ${OPEN}) AS cancellations`;
/** The addresses from which the listed cancellations were written. */
const SENDERS = `(SELECT lower(cancellations.email) FROM ${LISTED_OPEN})`;

/**
 * The members whom the listed cancellations name: by mail address, also that for invoices, or by what was written about
 * the contract.
 */
const NAMED = `(
  SELECT accounts.id FROM ${LISTED_OPEN} JOIN accounts ON accounts.email = lower(cancellations.email)
  UNION SELECT account FROM billing_customers WHERE lower(customer ->> 'email') IN ${SENDERS}
  UNION SELECT ${memberNamedIn('reference')} FROM ${LISTED_OPEN})`;

const USERNAME = '(SELECT username FROM accounts WHERE accounts.id = account) AS username';
const inSeconds = (column: string) => `${column} / 1000`;

/** ?1 is the present, here and below. */
export const COUNTS = `SELECT
  (SELECT count(*) FROM contracts WHERE institution IS NULL AND ${runsAt('?1')}) AS paidPrivate,
  (SELECT count(*) FROM memberships JOIN contracts ON contracts.id = subscription
    WHERE identity = 'verified' AND ${runsAt('?1')}) AS verifiedPrivate,
  (SELECT count(*) FROM memberships WHERE ${WAITING}) AS pendingIdentity,
  (SELECT ifnull(sum(gross), 0) FROM bookings WHERE gross > 0) AS paidCents,
  (SELECT ifnull(-sum(gross), 0) FROM bookings WHERE gross < 0) AS refundCents`;

/** ?1 tells whether checks that are decided are listed, too. */
export const IDENTITIES = `SELECT account AS user, ${USERNAME}, identity AS status, provider, reference,
    ${inSeconds('ifnull(checked, 0)')} AS updated
  FROM (SELECT * FROM memberships WHERE identity <> 'none' AND (?1 OR ${WAITING})
    ORDER BY identity = 'requested' DESC, iif(identity = 'requested', checked, 0), ${WAITING} DESC, checked DESC LIMIT ${MOST})
  ORDER BY ${WAITING} DESC, checked DESC`;

/** ?2 tells whose rows are listed: those of members ('private'), of institutions ('organizations'), or all. */
const ofSegment = `(?2 = 'accounting' OR (?2 = 'organizations') = (institution IS NOT NULL))`;

export const CONTRACTS = `WITH named AS MATERIALIZED ${NAMED}
  SELECT contracts.id, account AS user, ${USERNAME}, institution AS organization,
    organization AS organizationName, provider, 'test' AS mode, monthly, currency,
    iif(${runsAt('?1')}, 'active', iif(state = 'resting', '${PAUSED}', state)) AS status, ${inSeconds('paid_until')} AS paidUntil,
    state NOT IN ('active', 'resting') AS cancelAtPeriodEnd,
    (SELECT max(created) / 1000 FROM bookings WHERE bookings.account = contracts.account AND contract = contracts.id
      AND refunds IS NULL AND NOT EXISTS (SELECT 1 FROM bookings AS back WHERE back.refunds = bookings.number)) AS charged
  FROM (SELECT *, row_number() OVER (ORDER BY began DESC) AS place FROM contracts WHERE ${ofSegment}) AS contracts
  WHERE place <= ${MOST} OR account IN (SELECT id FROM named) ORDER BY place`;

export const ORDERS = `SELECT id, account AS user, ${USERNAME}, organization, cents AS grossCents, currency,
    provider, 'test' AS mode, status, ${inSeconds('created')} AS created, remote
  FROM (SELECT *, ${orderStateAt('?1')} AS status FROM orders WHERE ${ofSegment}
    ORDER BY status = 'pending' DESC, created DESC LIMIT ${MOST})
  ORDER BY created DESC, id`;

/** ?1 tells how many documents there are at least, ?2 whether those of members who want to leave are there, too. */
export const DOCUMENTS = `WITH named AS MATERIALIZED ${NAMED}, chosen AS (
    SELECT number FROM (SELECT number FROM bookings ORDER BY number DESC LIMIT ?1)
    UNION SELECT number FROM bookings WHERE ?2 AND account IN (SELECT id FROM named))
  SELECT document AS id, label AS number, iif(refunds IS NULL, 'invoice', 'credit') AS kind, organization,
    account AS user, ${USERNAME}, net AS netCents, tax AS taxCents, gross AS grossCents, currency,
    ${inSeconds('created')} AS created,
    iif(refunds IS NULL AND NOT EXISTS (SELECT 1 FROM bookings AS back WHERE back.refunds = bookings.number),
      bookings.id, NULL) AS ledger
  FROM bookings WHERE number IN chosen ORDER BY bookings.number DESC`;

export const DISPUTES = `SELECT 'payment-dispute' AS kind, payment_disputes.provider, 'test' AS mode, reference, state AS status,
    ${inSeconds('payment_disputes.created')} AS created, label, gross, currency
  FROM payment_disputes JOIN bookings ON bookings.id = booking WHERE state <> 'resolved'
  ORDER BY payment_disputes.created DESC LIMIT ${MOST}`;

export const CANCELLATIONS = `WITH billed AS MATERIALIZED (
    SELECT account, lower(customer ->> 'email') AS address FROM billing_customers WHERE address IN ${SENDERS})
  SELECT ${CANCELLATION_ID} AS id, name, email, reference, requested_date, reason, state AS status,
    coalesce((SELECT id FROM accounts WHERE accounts.email = lower(cancellations.email)),
      ${memberNamedIn('reference')},
      -- Several may share it.
      (SELECT account FROM billed WHERE address = lower(cancellations.email))) AS user,
    ${inSeconds('created')} AS created, mail, attempts, ${inSeconds('mailed')} AS mailed
  FROM ${LISTED} AS listed JOIN cancellations ON cancellations.number = listed.number ORDER BY place`;

export const OPEN_CANCELLATIONS = `SELECT count(*) AS count FROM cancellations WHERE ${OPEN}`;

export const REFUNDS = `SELECT back.id, paid.id AS ledger, 'succeeded' AS status, ${inSeconds('back.created')} AS updated
  FROM bookings AS back JOIN bookings AS paid ON paid.number = back.refunds
  WHERE back.gross < 0 ORDER BY back.number DESC LIMIT ${MOST}`;

/** Bookings that were fetched from the providers. A page of theirs is incomplete when they had more at that time. */
export const OBSERVED = `SELECT provider, 'test' AS mode, remote, ${inSeconds('observed')} AS observed,
    iif(refunds IS NULL, 'payment', 'refund') AS type, gross, currency, ${inSeconds('created')} AS created,
    EXISTS (SELECT 1 FROM bookings AS next WHERE next.provider = bookings.provider AND next.observed IS NULL
      AND next.created <= (SELECT max(observed) FROM bookings AS last WHERE last.provider = next.provider
        AND last.observed IS NOT NULL)) AS incomplete
  FROM bookings WHERE observed IS NOT NULL ORDER BY observed DESC, number DESC LIMIT ${MOST}`;

export const INSTITUTIONS = `SELECT institutions.id, name,
    ifnull((SELECT monthly FROM contracts WHERE contracts.institution = institutions.id AND ${runsAt('?1')}), 0) AS paid,
    (SELECT count(*) FROM representatives WHERE representatives.institution = institutions.id AND status = 'active') AS active
  FROM institutions ORDER BY paid DESC, sorted(name) LIMIT ${MOST}`;

/** Counts the institutions' contracts that only the free pilot keeps at rest. */
export const RESTING_IN_PILOT = `SELECT count(*) AS count FROM institutions
    JOIN contracts ON contracts.institution = institutions.id AND state = 'resting'
  WHERE status = 'active' AND NOT EXISTS (SELECT 1 FROM restrictions
    WHERE person = 'u:' || contracts.account AND (until IS NULL OR until > ?1))`;

/** Queries that find something where somebody waits. */
export const WAITS = {
  // All other checks wait for the provider, and many who left its page half-way do so for good.
  identities: "SELECT 1 FROM memberships WHERE identity = 'requested' LIMIT 1",
  payments: `SELECT 1 FROM cancellations WHERE ${OPEN}
    UNION SELECT 1 FROM payment_disputes WHERE state <> 'resolved' LIMIT 1`,
};

/** Leaves out what isn't known. */
export const withoutNulls = <Item>(rows: Rows): Item[] =>
  rows.map((row) => Object.fromEntries(Object.entries(row).filter(([, value]) => value !== null)) as Item);
