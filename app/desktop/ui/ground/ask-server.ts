// Asks the product server, by way of the main process.

import { t } from '../../../page/texts.ts';
import type { DraftOfRequest } from '../../../shared/requests.ts';
import type { ServerActions } from '../../../shared/server-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from './bridge.ts';

/** Gone is gone, whoever took it away. It may have been this reader, whose first answer was lost. */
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
  /** For a refusal without words. */
  refused = t('Bitte erneut versuchen.'),
): Promise<ServerActions[Name]['out']> {
  const reply = await request('layer-request', { action, ...fields });
  if (reply.ok) return reply;
  const { error = refused, status } = reply;
  if (status === GONE && TAKE_AWAY.includes(action)) return {};
  throw UserError.of(error, status === undefined ? {} : { status });
}
