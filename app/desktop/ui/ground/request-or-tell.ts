import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { Reply, RequestName, Requests } from '../../../shared/requests.ts';
import { request } from './bridge.ts';

type Done<Name extends RequestName> = Extract<Awaited<Requests[Name]['out']>, { readonly ok: true }>;

/** Makes a request for the user, who reads why it was refused, or else `refused`. Gives the reply if it was done. */
export async function requestOrTell<Name extends RequestName>(
  name: Name,
  value: Requests[Name]['in'],
  refused: string = t('Bitte erneut versuchen.'),
): Promise<Done<Name> | undefined> {
  try {
    // Pages may be newer than the program, which used to answer some wishes with nothing: it has done them.
    const reply = ((await request(name, value as never)) ?? { ok: true }) as Reply<object>;
    if (reply.ok) return reply as Done<Name>;
    toast(tAny(reply.error || refused), { tone: 'bad' });
  } catch {
    toast(t('Bitte erneut versuchen.'), { tone: 'bad' });
  }
  return undefined;
}
