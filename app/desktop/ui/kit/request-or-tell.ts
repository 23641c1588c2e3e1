import type { Reply, RequestName, Requests } from '../../../shared/requests.ts';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { toast } from './toast.ts';

/** For a wish of the user: what is refused says why. True when it was done. */
export async function requestOrTell<Name extends RequestName>(
  name: Name,
  value: Requests[Name]['in'],
): Promise<boolean> {
  const reply = (await request(name, value as never).catch(() => undefined)) as Reply<object> | undefined;
  if (reply?.ok) return true;
  toast(tAny(reply?.error || t('Bitte erneut versuchen.')));
  return false;
}
