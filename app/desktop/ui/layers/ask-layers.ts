// Asks the product server about Second Layers, by way of the main process.
import type { BoardActions } from '../../../shared/layers/board-actions.ts';
import type { LayerActions } from '../../../shared/layers/layer-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../bridge.ts';
import { t } from '../i18n/runtime.ts';

type Actions = LayerActions & BoardActions;

export async function askLayers<Name extends keyof Actions>(
  action: Name,
  fields: Actions[Name]['in'],
): Promise<Actions[Name]['out']> {
  const reply = await request('layer-request', { action, ...fields });
  if (reply.ok) return reply as unknown as Actions[Name]['out'];
  const { error = t('Bitte erneut versuchen.'), status } = reply;
  throw UserError.of(error, status === undefined ? {} : { status });
}
