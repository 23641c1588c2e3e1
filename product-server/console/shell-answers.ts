// What the console's frame is answered: who somebody is there, and how its pages are.
import { object } from 'valibot';
import type { AdminAction } from '../../app/shared/console/admin-actions.ts';
import { type ConsolePage, PAGE_KEYS, PAGES } from '../../app/shared/console/pages.ts';
import { isAtLeast } from '../../app/shared/console/roles.ts';
import type { AdminStatus, SHELL_ACTIONS, ShellActions } from '../../app/shared/console/shell-actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { operatingOf } from '../operating.ts';
import { seconds } from '../seconds.ts';
import type { RightName, Rights } from './access/policy.ts';
import type { Area, Health } from './console-answers.ts';
import type { Operator } from './operators.ts';

/** The pages that this server has, and whose right the reader has. */
export const pagesOf = ({ role, effective }: Rights): ConsolePage[] =>
  PAGE_KEYS.filter((page) => {
    const { right, from = 'moderator' } = PAGES[page];
    return isAtLeast(role, from) && (effective as Partial<Record<AdminAction, boolean>>)[right];
  });

export function statusOf({ operators, settings, clock }: Ground) {
  const operating = operatingOf(settings);
  return ({ member, token }: Pick<Operator, 'member' | 'token'>): ShellActions['admin-status']['out'] => {
    const rights = operators.rightsOf(member);
    const pages = pagesOf(rights).map((page) => (page.startsWith('security-') ? 'security' : page));
    const { pollMs, requestTimeoutMs } = operating.now().values;
    return {
      role: rights.role,
      permissions: { effective: rights.effective, revision: operators.roles.revision() },
      pages: [...new Set<AdminStatus['pages'][number]>(pages)],
      twoFactor: {
        required: operators.isLocked({ member, token, rights }),
        setupRequired: operators.mustHaveFactor(member) && !operators.factor.isSetUp(member.id),
      },
      displaySettings: { pollMs, requestTimeoutMs },
      serverTime: seconds(clock.now()),
    };
  };
}

/** Reads what a page begins with, past whatever is remembered for a while. */
export type ReadPage = (page: ConsolePage, operator: Operator) => Promise<unknown>;

/**
 * What waits on these pages concerns only those who have the right to do something about it. For all others, the page
 * is fine.
 */
const MENDED_BY: Readonly<Partial<Record<ConsolePage, RightName>>> = {
  reports: 'admin-content-report-update',
  tickets: 'admin-ticket-update',
  appeals: 'admin-appeal-update',
  memberships: 'admin-billing-identity',
  accounting: 'admin-billing-cancellation',
};

export function shellArea(
  { clock }: Ground,
  health: Health,
  readPage: ReadPage,
): Area<Omit<ShellActions, 'admin-status'>, Omit<typeof SHELL_ACTIONS, 'admin-status'>> {
  return {
    answers: {
      'admin-nav-health': {
        takes: object({}),
        async run(_, operator) {
          const checks = pagesOf(operator.rights).map(async (page) => {
            const [right, pageHealth] = [MENDED_BY[page], await health[page]?.(operator)];
            const isTheirs = right === undefined || operator.rights.effective[right];
            return [
              page,
              pageHealth && !isTheirs ? { health: 'ok' as const, checkedAt: pageHealth.checkedAt } : pageHealth,
            ] as const;
          });
          const results = await Promise.allSettled(checks);
          // A page whose measuring fails is as unknown as one that nobody measures.
          const pages = results.flatMap((each) => (each.status === 'fulfilled' && each.value[1] ? [each.value] : []));
          return { pages: Object.fromEntries(pages) };
        },
      },
      'admin-refresh-all': {
        takes: object({}),
        async run(_, operator) {
          const errors: Partial<Record<ConsolePage, string>> = {};
          for (const page of pagesOf(operator.rights)) {
            await readPage(page, { ...operator, anew: true }).catch((error) => {
              if (!(error instanceof Refused)) console.error(error);
              errors[page] = error instanceof Refused ? error.message : 'Serverfehler';
            });
          }
          return { views: {}, errors, at: seconds(clock.now()) };
        },
      },
    },
  };
}
