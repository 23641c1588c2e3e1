// Asks the product server about Second Layers, by way of the main process.
import type { LayerActions } from '../../../shared/layers/layer-actions.ts';
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../bridge.ts';
import { t } from '../i18n/runtime.ts';

export async function askLayers<Name extends keyof LayerActions>(
  action: Name,
  fields: LayerActions[Name]['in'],
  /** For a refusal without words. */
  refused = t('Bitte erneut versuchen.'),
): Promise<LayerActions[Name]['out']> {
  const reply = await request('layer-request', { action, ...fields });
  if (reply.ok) return reply as unknown as LayerActions[Name]['out'];
  const { error = refused, status } = reply;
  throw UserError.of(error, status === undefined ? {} : { status });
}
