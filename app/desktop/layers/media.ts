// Pictures, films and sounds for the app's pages, from the server's Second Layer.
import { readWhole, succeeded, type Transfer } from '../../../platform/network/client.ts';
import type { AppReply, AppRequest } from '../../../platform/shell/shell.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { askerOf } from './ask-layers.ts';
import { readFile } from './stored-files.ts';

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
  async ({ url, method, headers }: AppRequest): Promise<AppReply> => {
    const id = /^\/([0-9a-f]{32})$/.exec(url.href.slice(url.origin.length))?.[1];
    if (method !== 'GET' || !id) return { status: 400 };
    const asker = askerOf(config);
    const range = Object.entries(headers).find(([name]) => name.toLowerCase() === 'range')?.[1];
    try {
      const answer = await readFile(transfer, asker, id, { range: partOf(range) });
      if (answer.status >= 300 && answer.status < 400) throw new Error('Files are nowhere else');
      if (succeeded(answer) && !TYPES.has(answer.headers['content-type'] ?? '')) {
        answer.cancel();
        return { status: 415 };
      }
      const { status, headers: said, body } = await readWhole(answer);
      // Somebody else may be signed in by now.
      if (config.accountToken !== asker.accountToken) return { status: 401 };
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
