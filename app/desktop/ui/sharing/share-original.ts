import type { ShareKind } from '../../../shared/addresses/share-target.ts';
import { openTimelineShare } from '../ground/dialogues.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';

/** Shares in one's own timeline what stands elsewhere. False when the user has to sign in first. */
export function shareOriginal(kind: ShareKind, target: string): boolean {
  const signedIn = requireAccount();
  if (signedIn) void openTimelineShare(kind, target);
  return signedIn;
}
