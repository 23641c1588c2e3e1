import { sha256 } from '../sha256.ts';

/**
 * The one public room that joins everybody: the community chat, which records and protocols call "global". It is no
 * page's room and no private conversation.
 */
export const GLOBAL_ROOM: string = sha256('tivora:community:v1');
