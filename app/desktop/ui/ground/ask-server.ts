// Asks the product server, by way of the main process.

import { t } from '../../../page/texts.ts';
import type { DraftOfRequest } from '../../../shared/requests.ts';
import type { ServerActions } from '../../../shared/server-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from './bridge.ts';

/** Deleting what is gone already succeeds: maybe this reader deleted it, and the first answer was lost. */
const TAKE_AWAY: readonly (keyof ServerActions)[] = [
  'delete',
  'comment-delete',
  'profile-post-delete',
  'profile-comment-delete',
  'moderation-delete',
];
const GONE = 404;

export async function askServer<Name extends keyof ServerActions>(
  action: Name,
  fields: ServerActions[Name]['in'] & { readonly draft?: DraftOfRequest },
  /** The text for a refusal that comes without one. */
  refused = t('Bitte erneut versuchen.'),
): Promise<ServerActions[Name]['out']> {
  const reply = await request('layer-request', { action, ...fields });
  if (reply.ok) return reply;
  const { error = refused, status } = reply;
  if (status === GONE && TAKE_AWAY.includes(action)) return {};
  throw UserError.of(error, status === undefined ? {} : { status });
}
