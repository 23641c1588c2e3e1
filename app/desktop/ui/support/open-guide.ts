import { requestOrTell } from '../ground/request-or-tell.ts';

/** In the user's browser, from this computer: it is there without a connection, too. */
export const openGuide = (): unknown => requestOrTell('user-guide', undefined);
