import { tellFailure } from '../../../page/kit/failure.ts';
import { request } from '../ground/bridge.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';

/** How it went stands in the next state: only a request that fails as a whole says so here. */
export const check = (): Promise<unknown> => request('find-update').catch(tellFailure);

export const install = (): Promise<unknown> => requestOrTell('install-update', undefined);
