// All that the Control Room asks of the product server: a table for each of its areas, `<area>-actions.ts`.
import type { Traits } from '../action-traits.ts';
import { ACCESS_ACTIONS, type AccessActions } from './access-actions.ts';
import { ACTIVITY_ACTIONS, type ActivityActions } from './activity-actions.ts';
import { AGENT_ACTIONS, type AgentActions } from './agent-actions.ts';
import { AI_ACTIONS, type AiActions } from './ai-actions.ts';
import { APPEALS_ACTIONS, type AppealsActions } from './appeals-actions.ts';
import { ARCHIVE_ACTIONS, type ArchiveActions } from './archive-actions.ts';
import { BILLING_ACTIONS, type BillingActions } from './billing-actions.ts';
import { DISCOVERY_ACTIONS, type DiscoveryActions } from './discovery-actions.ts';
import { DOWNLOADS_ACTIONS, type DownloadsActions } from './downloads-actions.ts';
import { FACTOR_ACTIONS, type FactorActions } from './factor-actions.ts';
import { FEATURES_ACTIONS, type FeaturesActions } from './features-actions.ts';
import { LIBRARY_ACTIONS, type LibraryActions } from './library-actions.ts';
import { MESSAGES_ACTIONS, type MessagesActions } from './messages-actions.ts';
import { MIRROR_ACTIONS, type MirrorActions } from './mirror-actions.ts';
import { OPERATING_ACTIONS, type OperatingActions } from './operating-actions.ts';
import { ORGANIZATIONS_ACTIONS, type OrganizationsActions } from './organizations-actions.ts';
import { POINTS_ACTIONS, type PointsActions } from './points-actions.ts';
import { REPORTS_ACTIONS, type ReportsActions } from './reports-actions.ts';
import { SHELL_ACTIONS, type ShellActions } from './shell-actions.ts';
import { SOURCE_JOBS_ACTIONS, type SourceJobsActions } from './source-jobs-actions.ts';
import { STORAGE_ACTIONS, type StorageActions } from './storage-actions.ts';
import { STORES_ACTIONS, type StoresActions } from './stores-actions.ts';
import { TICKETS_ACTIONS, type TicketsActions } from './tickets-actions.ts';
import { USERS_ACTIONS, type UsersActions } from './users-actions.ts';
import { WATCH_ACTIONS, type WatchActions } from './watch-actions.ts';

export interface ConsoleActions
  extends ShellActions,
    AiActions,
    FactorActions,
    UsersActions,
    AccessActions,
    ActivityActions,
    WatchActions,
    OperatingActions,
    DiscoveryActions,
    MessagesActions,
    AppealsActions,
    ReportsActions,
    TicketsActions,
    ArchiveActions,
    PointsActions,
    BillingActions,
    OrganizationsActions,
    FeaturesActions,
    StoresActions,
    DownloadsActions,
    StorageActions,
    MirrorActions,
    LibraryActions,
    SourceJobsActions,
    AgentActions {}

export const CONSOLE_ACTIONS = {
  ...SHELL_ACTIONS,
  ...AI_ACTIONS,
  ...FACTOR_ACTIONS,
  ...USERS_ACTIONS,
  ...WATCH_ACTIONS,
  ...ACCESS_ACTIONS,
  ...ACTIVITY_ACTIONS,
  ...OPERATING_ACTIONS,
  ...DISCOVERY_ACTIONS,
  ...MESSAGES_ACTIONS,
  ...APPEALS_ACTIONS,
  ...REPORTS_ACTIONS,
  ...TICKETS_ACTIONS,
  ...ARCHIVE_ACTIONS,
  ...POINTS_ACTIONS,
  ...BILLING_ACTIONS,
  ...ORGANIZATIONS_ACTIONS,
  ...FEATURES_ACTIONS,
  ...STORES_ACTIONS,
  ...DOWNLOADS_ACTIONS,
  ...STORAGE_ACTIONS,
  ...MIRROR_ACTIONS,
  ...LIBRARY_ACTIONS,
  ...AGENT_ACTIONS,
  ...SOURCE_JOBS_ACTIONS,
} satisfies Traits<ConsoleActions>;
