// All database migrations in one list: each subject has its own tables, and some refer to those of others.
import type { DatabaseSync } from 'node:sqlite';
import { migrateAccounts } from './account/accounts.ts';
import { migrateAddressRequests } from './account/address-requests.ts';
import { migrateAppeals } from './account/appeals.ts';
import { migrateInvitations } from './account/invitations.ts';
import { migrateApplications } from './account/moderator-application.ts';
import { migratePasskeys } from './account/passkeys.ts';
import { migrateAi } from './ai/ai.ts';
import { migrateLog } from './change-log.ts';
import { migrateGuests } from './chat/guests.ts';
import { migrateChat } from './chat/tables.ts';
import { migrateGivenRights } from './console/access/given.ts';
import { migrateAgentReport } from './console/agent/coding-agent.ts';
import { migrateAgentQuestions } from './console/agent/questions.ts';
import { migrateConsolePasskeys } from './console/factor/console-passkeys.ts';
import { migrateSecondFactor } from './console/factor/second-factor.ts';
import { migrateUnlocked } from './console/factor/unlocked.ts';
import { migrateRoles } from './console/roles.ts';
import { migrateSourceJobs } from './console/source-jobs/jobs.ts';
import { migrateMonitor } from './console/watch/monitor.ts';
import { migrateConversations } from './conversations/tables.ts';
import { migrateIdempotencyKeys } from './idempotency.ts';
import { migrateLayers } from './layers/tables.ts';
import { migrateLevels } from './levels/tables.ts';
import { migrateMembership } from './membership/tables.ts';
import { migrateProtectedCopies } from './moderation/protected-copies.ts';
import { migrateReports } from './moderation/report-tables.ts';
import { migrateRestrictions } from './moderation/restrictions.ts';
import { migratePages } from './pages/tables.ts';
import { migratePeople } from './people/tables.ts';
import { migratePublications } from './publishing/publication-records.ts';
import { migratePageStates } from './publishing/states.ts';
import { migrateSettings } from './settings.ts';
import { migrateHelp } from './support/help-answers.ts';
import { migrateMessages } from './support/message-tables.ts';
import { migrateFeedback } from './support/tickets/tables.ts';
import { migrateReleaseNews } from './updates/release-news.ts';
import { migrateUsage } from './usage/actions.ts';

/**
 * In this order, the steps of each subject find the tables that they refer to, in databases of any age. A new subject
 * joins at the end.
 */
const MIGRATIONS: readonly ((database: DatabaseSync) => void)[] = [
  migrateSettings,
  migrateAccounts,
  migrateMembership,
  migrateChat,
  migrateRestrictions,
  migrateIdempotencyKeys,
  migrateConversations,
  migratePeople,
  migrateLayers,
  migrateSecondFactor,
  migrateUnlocked,
  migrateRoles,
  migrateGivenRights,
  migrateLog,
  migratePageStates,
  migratePublications,
  migrateAi,
  migrateFeedback,
  migratePages,
  migrateLevels,
  migrateAgentReport,
  migrateAgentQuestions,
  migrateSourceJobs,
  migrateMessages,
  migrateMonitor,
  migrateGuests,
  migrateProtectedCopies,
  migrateInvitations,
  migrateApplications,
  migrateAddressRequests,
  migratePasskeys,
  migrateAppeals,
  migrateHelp,
  migrateReleaseNews,
  migrateReports,
  migrateConsolePasskeys,
  migrateUsage,
];

export function migrateAll(database: DatabaseSync): void {
  for (const migrateSubject of MIGRATIONS) migrateSubject(database);
}
