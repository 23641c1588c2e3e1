import { requestOrTell } from '../ground/request-or-tell.ts';

/** Opens the guide in the user's browser. It lies on this computer, and so needs no connection. */
export const openGuide = (): unknown => requestOrTell('user-guide', undefined);
