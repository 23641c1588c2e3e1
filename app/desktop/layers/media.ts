// Pictures, films and sounds for the app's pages, from the server's Second Layer.
import { readWhole, type Transfer } from '../../../platform/network/client.ts';
import type { AppReply, AppRequest, Forwarding } from '../../../platform/shell/shell.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { isDrawnAtOnce, PIXELS_HEADER } from '../../shared/layers/picture-limits.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { askerOf, authorization } from './ask-server.ts';
import { fileAddress, readFile } from './stored-files.ts';

const TYPES = new Set([
  'image/png',
  'image/jpeg',
  'image/webp',
  'image/gif',
  'video/mp4',
  'video/webm',
  'audio/webm',
  'audio/ogg',
  'audio/mpeg',
  'audio/wav',
  'audio/x-wav',
  'audio/mp4',
  'audio/x-m4a',
]);
const PASSED_ON = ['content-type', 'content-length', 'content-range', 'accept-ranges'];

/** A reply reaches the page in one message. A player asks for the next part by itself, and stops when it has enough. */
const PART = 1_048_576;

function partOf(range = ''): string {
  const [, start, end] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  if (start === undefined) return range;
  const last = Number(start) + PART - 1;
  return `bytes=${start}-${end ? Math.min(last, Number(end)) : last}`;
}

export const createMedia =
  (config: AppSettings, transfer: Transfer) =>
  async ({ url, method, headers, shown }: AppRequest): Promise<AppReply | Forwarding> => {
    const [, id, opened] = /^\/([0-9a-f]{32})(\/opened)?$/.exec(url.href.slice(url.origin.length)) ?? [];
    if (method !== 'GET' || !id) return { status: 400 };
    const asker = askerOf(config);
    const judge = (
      status: number,
      { 'content-type': type = '', [PIXELS_HEADER]: pixels = '0' }: Readonly<Record<string, string>>,
    ) => {
      // Somebody else may be signed in by now.
      if (config.accountToken !== asker.accountToken) return { status: 401 };
      // No redirect is followed, because the files are nowhere else.
      if (status >= 300 && status < 400) return { status: 503 };
      if (status >= 300) return undefined;
      if (!TYPES.has(type)) return { status: 415 };
      // A huge picture waits until somebody opens it. Scripts may have its bytes, because they draw nothing.
      return shown && !opened && !isDrawnAtOnce(Number(pixels)) ? { status: 413 } : undefined;
    };
    try {
      // Other servers may stand in the user's own network, from which the browser fetches nothing without asking.
      if (shown && asker.serverUrl === OFFICIAL_CHAT) {
        return { from: fileAddress(asker, id), headers: authorization(asker), judge };
      }
      const range = Object.entries(headers).find(([name]) => name.toLowerCase() === 'range')?.[1];
      const answer = await readFile(transfer, asker, id, { range: partOf(range) });
      const refusal = judge(answer.status, answer.headers);
      if (refusal) {
        answer.cancel();
        return refusal;
      }
      const { status, headers: said, body } = await readWhole(answer);
      const kept = PASSED_ON.flatMap((name) => (said[name] === undefined ? [] : [[name, said[name]]]));
      return {
        status,
        headers: { 'Cache-Control': 'no-store', 'X-Content-Type-Options': 'nosniff', ...Object.fromEntries(kept) },
        body,
      };
    } catch {
      return { status: 503 };
    }
  };
