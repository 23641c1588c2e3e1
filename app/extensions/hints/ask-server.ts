// The product server's word on a page, and ours to it: addresses as they may leave the browser, and an id for today.
import { COUNTS, type PageNames, type SiteActivity } from '../../shared/browsers/site-activity.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { Environment } from '../environment.ts';
import { readLimited } from '../read-limited.ts';

const ADDRESS = `https://${MAKER_HOST}/site-activity.php`;
const LONGEST_WAIT = 8000;
const LONGEST_ANSWER = 4096;

export function createAskServer({ fetch }: Pick<Environment, 'fetch'>) {
  const post = (body: object) =>
    fetch(ADDRESS, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      credentials: 'omit',
      cache: 'no-store',
      redirect: 'error',
      referrerPolicy: 'no-referrer',
      signal: AbortSignal.timeout(LONGEST_WAIT),
    });

  return {
    /** Reports the open pages, which take the place of what this browser reported before. */
    async report(visitor: string, pages: readonly PageNames[]): Promise<boolean> {
      const answer = await post({ action: 'pulse', visitor, pages }).catch(() => undefined);
      void answer?.body?.cancel().catch(() => undefined);
      return answer?.ok === true;
    },
    /** Asks what goes on at a page. Fails for whatever isn't a whole answer. */
    async look(page: PageNames, visitor: string): Promise<SiteActivity> {
      const answer = await post({ ...page, visitor });
      const text = await readLimited(answer, 3 * LONGEST_ANSWER);
      const said: unknown = text.length > LONGEST_ANSWER ? undefined : JSON.parse(text);
      if (!answer.ok || !isRecord(said) || said.ok !== true || !isRecord(said.counts)) throw new Error('Unavailable');
      const { hasContent, chatAvailable, counts } = said;
      const number = (value: unknown) => (Number.isSafeInteger(value) ? Math.max(0, Number(value)) : 0);
      return {
        ok: true,
        hasContent: hasContent === true,
        chatAvailable: chatAvailable === true,
        counts: Object.fromEntries(COUNTS.map((name) => [name, number(counts[name])])) as SiteActivity['counts'],
      };
    },
  };
}

export type AskServer = ReturnType<typeof createAskServer>;
