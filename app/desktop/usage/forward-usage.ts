// Takes a record of the voluntary statistics to the server: without a token, and without a second try.
import type { Fetch } from '../../../platform/network/client.ts';
import { isRecord } from '../../shared/is-record.ts';
import { USAGE_LENGTH } from '../../shared/usage/usage.ts';
import { type HandlersOf, unchecked } from '../windows/handlers.ts';

const TIMEOUT = 5000;
/** Nobody reads the answer. */
const REPLY_LIMIT = 65_536;

export function forwardUsage(config: { readonly serverUrl: string }, fetch: Fetch): HandlersOf<'usage'> {
  async function send(record: unknown): Promise<boolean> {
    const body = isRecord(record) ? JSON.stringify(record) : '';
    const url = URL.parse('usage.php', config.serverUrl);
    if (!body || body.length > USAGE_LENGTH || url?.protocol !== 'https:') return false;
    const { status } = await fetch({
      url: url.href,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body,
      timeout: TIMEOUT,
      limit: REPLY_LIMIT,
    });
    return status >= 200 && status < 300;
  }
  return { usage: unchecked(async (record) => ({ ok: await send(record).catch(() => false) })) };
}
