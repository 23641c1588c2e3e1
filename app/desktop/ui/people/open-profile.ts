// The ways to a profile that begin at no name: one's own, and where a link or a notice leads.
import { isRecord } from '../../../shared/is-record.ts';
import type { LayerTarget } from '../../../shared/workspace/workspace.ts';
import { openProfile } from '../ground/dialogues.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { showSharedRating } from '../ratings/rating.ts';
import type { ProfileFocus } from './profile-dialog.ts';

/** Guests are asked to sign in. */
export function openOwnProfile(): void {
  if (requireAccount()) void openProfile({ self: true });
}

export async function showProfileTarget(target: unknown): Promise<void> {
  if (!isRecord(target) || target.type !== 'profile') return;
  const { id, ...focus } = target as unknown as ProfileFocus & LayerTarget;
  if (!id) return;
  await openProfile({ ...focus, user: id });
  showSharedRating(focus);
}
