import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { tAny } from '../i18n/runtime.ts';
import { requestOrTell } from '../request-or-tell.ts';

/** How it went stands in the next state: only a request that fails as a whole says so here. */
export const check = (): Promise<unknown> =>
  request('find-update').catch((error: Error) => toast(tAny(error.message), { tone: 'bad' }));

export const install = (): Promise<unknown> => requestOrTell('install-update', undefined);
