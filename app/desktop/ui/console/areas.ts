// All areas of the console: which page is drawn by whom. They load when somebody opens them.
//
// How an area is made:
//   1. Its actions: `app/shared/console/<area>-actions.ts`, joined in `console-actions.ts`, and answered by
//      `product-server/console/`, where `console-answers.ts` joins them. The page itself stands in `pages.ts`.
//   2. Its folder here, `<area>/`, with one module for each page that exports `open: Open` (see `page.ts`), and a line
//      below. `accounts/users.ts` is the first one, and shows all of it.
//      Where others call it by a name on the window, that name stands below, too.
//   3. It draws from `blocks/`: the head of each module there shows its use, and `blocks/board.ts` has them all on one
//      page. A block that is missing is made there, not in the area. Texts are plain German strings. What no
//      block has a style for stands in the area's own sheet, which `admin.css` imports.
//   4. Its test opens the page behind a false host: `openConsole({ page, role, answers })` in `tests/console.ts`.
// Nothing polls, patches or keeps typed words by itself: the shell loads again, `draw` draws everything each time, rows
// have keys, and fields follow the server until somebody types.
import type { ConsolePage } from '../../../shared/console/pages.ts';
import type { Open } from './page.ts';

type Load = () => Promise<{ readonly open: Open }>;
export type Areas = Readonly<Partial<Record<ConsolePage, Load>>>;

export const AREAS: Required<Areas> = {
  overview: () => import('./watch/overview.ts'),
  system: () => import('./watch/system.ts'),
  'operator-messages': () => import('./messages/messages.ts'),
  mail: () => import('./features/mail.ts'),
  storage: () => import('./storage/storage.ts'),
  users: () => import('./accounts/users.ts'),
  guests: () => import('./accounts/guests.ts'),
  appeals: () => import('./moderate/appeals.ts'),
  content: () => import('./moderate/contents.ts'),
  reports: () => import('./moderate/reports.ts'),
  archive: () => import('./archive/archive.ts'),
  tickets: () => import('./tickets/tickets.ts'),
  seo: () => import('./settings/discovery.ts'),
  blockchain: () => import('./settings/discovery.ts'),
  'feature-center': () => import('./settings/feature-center.ts'),
  access: () => import('./access/access.ts'),
  library: () => import('./library/library.ts'),
  activity: () => import('./activity/activity.ts'),
  development: () => import('./development/open.ts'),
  downloads: () => import('./packages/downloads.ts'),
  stores: () => import('./packages/stores.ts'),
  xp: () => import('./points/points.ts'),
  levels: () => import('./features/levels.ts'),
  addresses: () => import('./features/addresses.ts'),
  usage: () => import('./watch/usage.ts'),
  ai: () => import('./ai/ai.ts'),
  console: () => import('./watch/server-console.ts'),
  projectchat: () => import('./agent/project-chat.ts'),
  memberships: () => import('./billing/billing.ts'),
  'company-billing': () => import('./billing/billing.ts'),
  accounting: () => import('./billing/billing.ts'),
  payments: () => import('./billing/billing.ts'),
  organizations: () => import('./institutions/organizations.ts'),
  'security-passkey': () => import('./factor/passkey.ts'),
  'security-password': () => import('./factor/password.ts'),
  'security-authenticator': () => import('./factor/authenticator.ts'),
};

/** Functions on the window by which other pages draw an area in a place of their own, or one part of it by itself. */
export type OutsideNames = Readonly<
  Record<
    string,
    readonly ConsolePage[] | { /** A part of this page. */ readonly page: ConsolePage; readonly load: Load }
  >
>;

export const OUTSIDE_NAMES: OutsideNames = {
  'TivoraAdminAccess.render': { page: 'access', load: () => import('./access/rights.ts') },
  'TivoraRoleSettings.render': { page: 'access', load: () => import('./access/role-settings.ts') },
  'TivoraAdminActivity.render': ['activity'],
  'TivoraAdminBilling.render': ['memberships', 'company-billing', 'accounting', 'payments'],
  'TivoraAdminOrganizations.render': ['organizations'],
  'TivoraAdminArchive.render': ['archive'],
  'TivoraAdminSiteDiscovery.render': ['seo', 'blockchain'],
  'TivoraFeatureCenter.render': ['feature-center'],
  TivoraStorageView: ['storage'],
  TivoraAdminDownloads: ['downloads'],
  TivoraAdminStores: ['stores'],
  'TivoraAdminOperatorMessages.render': ['operator-messages'],
  'TivoraAdminXp.render': ['xp'],
  'TivoraAdminFeatures.levels': ['levels'],
  'TivoraAdminFeatures.addresses': ['addresses'],
  'TivoraAdminFeatures.mail': ['mail'],
  TivoraControlRoom: ['projectchat'],
};
