import { tellFailure } from '../../../page/kit/failure.ts';
import { request } from '../ground/bridge.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';

/** The result stands in the next state. Only a request that fails as a whole is told here. */
export const check = (): Promise<unknown> => request('find-update').catch(tellFailure);

export const install = (): Promise<unknown> => requestOrTell('install-update', undefined);
