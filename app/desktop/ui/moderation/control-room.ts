// The way into the Control Room, for those whom the server lets in.
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../ground/bridge.ts';
import { moderationRights } from './rights.ts';

export async function openControlRoom(page?: 'development'): Promise<void> {
  if (!moderationRights().administration) return;
  const reply = await request('control-room', page && { page });
  if (!reply.ok) throw UserError.of(reply.error || 'Administration nicht verfügbar.');
}
