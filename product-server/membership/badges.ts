// The badges beside people's names, worked out anew whenever somebody is named: what ends is gone at once.

import type { PersonBadges } from '../../app/shared/membership/badges.ts';
import { INSTITUTION_COLORS } from '../../app/shared/membership/institutions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { createCache } from '../cache.ts';
import type { Ground } from '../endpoint.ts';
import { runsAt } from './contracts.ts';

export interface Badges {
  of(account: string): PersonBadges;
}

/** Whether operators have checked who speaks for an institution. */
export const SELF_DECLARED = 'Selbstauskunft' satisfies Text;
export const VERIFIED = 'Zuordnung geprüft' satisfies Text;

/** For queries that write JSON themselves: the account's badges at this moment. A badge that it hasn't is null. */
export const badgesIn = (account: string, now: string): string => `json_object(
  'organization', json((SELECT json_object('name', name, 'color', '${JSON.stringify(INSTITUTION_COLORS)}' ->> color,
      'verified', json(iif(verified, 'true', 'false')), 'label', 'Vertretung von ' || name,
      'verificationLabel', iif(verified, '${VERIFIED}', '${SELF_DECLARED}'))
    FROM representatives JOIN institutions ON institutions.id = institution
    WHERE representatives.account = ${account} AND representatives.status = 'active' AND institutions.status = 'active')),
  'verifiedMembership', json((SELECT '{"verified":true}' FROM memberships JOIN contracts ON contracts.id = subscription
    WHERE memberships.account = ${account} AND identity = 'verified' AND ${runsAt(now)})))`;

/** A quick test for queries: an account for which it is false has no badges. */
export const mayHaveBadges = (account: string): string =>
  `(EXISTS (SELECT 1 FROM representatives AS one WHERE one.account = ${account})
    OR EXISTS (SELECT 1 FROM memberships AS one WHERE one.account = ${account}))`;

/** The most accounts of which it is remembered whether they may have badges. */
const MOST = 50_000;
const NONE: PersonBadges = {};

export function createBadges({ database, clock }: Pick<Ground, 'database' | 'clock'>): Badges {
  const find = database.prepare(`SELECT json_patch('{}', ${badgesIn('?1', '?2')}) AS marks`);
  const mayHave = database.prepare(`SELECT ${mayHaveBadges('?1')} AS some`);
  /** Hardly anybody has a badge. Members and representatives are looked up each time: their badges end by the clock. */
  const mayHaveAny = createCache(database, {
    most: MOST,
    changes: [
      { table: 'memberships', at: 'INSERT', keys: ['new.account'] },
      { table: 'representatives', at: 'INSERT', keys: ['new.account'] },
    ],
    find: (account) => mayHave.get(account)?.some === 1,
  });
  return {
    of: (account) => (mayHaveAny.get(account) ? JSON.parse(String(find.get(account, clock.now())?.marks)) : NONE),
  };
}
