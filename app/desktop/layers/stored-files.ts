// Where the server keeps the files of Second Layers, and how one is asked for. Only the main process can: the token
// never reaches a page.
import type { HttpStream, Transfer } from '../../../platform/network/client.ts';
import { UPLOAD_BYTES } from '../../shared/layers/media-type.ts';
import { type Asker, authorization, layerEndpoint } from './ask-layers.ts';

export const FILE_TIMEOUT = 120_000;

export function readFile(
  transfer: Transfer,
  asker: Asker,
  id: string,
  { needsAccount = false, range = '' } = {},
): Promise<HttpStream> {
  return transfer({
    url: `${layerEndpoint(asker, needsAccount)}?file=${id}`,
    headers: { ...authorization(asker), ...(range ? { Range: range } : {}) },
    timeout: FILE_TIMEOUT,
    limit: UPLOAD_BYTES,
  });
}
