// Asks the product server about Second Layers, by way of the main process.
import { UserError } from '../../../shared/user-error.ts';
import { request } from '../bridge.ts';
import { t } from '../i18n/runtime.ts';

export interface OpenedLayer {
  readonly layer: { readonly id: string; readonly url: string; readonly title: string };
  readonly revision?: unknown;
  readonly layout?: unknown;
}

export async function askLayers<Answer>(action: string, fields: object): Promise<Answer> {
  const reply = await request('layer-request', { action, ...fields });
  if (reply.ok) return reply as Answer;
  const { error = t('Bitte erneut versuchen.'), status } = reply;
  throw UserError.of(error, status === undefined ? {} : { status });
}
