// Where the server keeps the files of Second Layers, and how one is asked for. Only the main process can: the token
// never reaches a page.
import type { HttpStream, Transfer } from '../../../platform/network/client.ts';
import { UPLOAD_BYTES } from '../../shared/layers/media-type.ts';
import { type Asker, authorization, layerEndpoint } from './ask-server.ts';

/** The largest file takes nearly four minutes on a line that carries a megabit a second. */
export const FILE_TIMEOUT = 300_000;

export const fileAddress = (asker: Asker, id: string, needsAccount = false): string =>
  `${layerEndpoint(asker, needsAccount)}?file=${id}`;

export function readFile(
  transfer: Transfer,
  asker: Asker,
  id: string,
  { needsAccount = false, range = '' } = {},
): Promise<HttpStream> {
  return transfer({
    url: fileAddress(asker, id, needsAccount),
    headers: { ...authorization(asker), ...(range ? { Range: range } : {}) },
    timeout: FILE_TIMEOUT,
    limit: UPLOAD_BYTES,
  });
}
