// The names that the Control Room's bridge lets through.
import { CONSOLE_ACTIONS, type ConsoleActions } from './console-actions.ts';

/** The app's own windows ask for these, too: `moderation-actions.ts`. */
const SHARED = ['moderation-list', 'moderation-delete'] as const;

/** The bridge lets these names through, though no page sends them. */
const UNSENT = [
  'admin-unlock',
  'admin-control-app-publish',
  'admin-audit',
  'admin-moderation-counters',
  'admin-storage-verify',
  'admin-backup-mirror-status',
  'admin-system-backup-status',
  'admin-xp-reconcile-status',
  'admin-xp-feed-status',
  'admin-development-status',
  'admin-help-assistant',
] as const;

export type AdminAction = keyof ConsoleActions | (typeof SHARED)[number] | (typeof UNSENT)[number];

export const adminActions: ReadonlySet<string> = new Set<AdminAction>([
  ...(Object.keys(CONSOLE_ACTIONS) as (keyof ConsoleActions)[]),
  ...SHARED,
  ...UNSENT,
]);
