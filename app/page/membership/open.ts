// The dialogue about memberships loads when somebody opens it.
import type { MembershipWish } from './membership-dialog.ts';

export async function openMembership(wish?: MembershipWish): Promise<HTMLDialogElement | null> {
  const dialog = await import('./membership-dialog.ts');
  return dialog.openMembership(wish);
}
