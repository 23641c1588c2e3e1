// Reports which public pages are open here, so that others who read them learn that they aren't alone.
import type { PageNames } from '../../shared/browsers/site-activity.ts';
import { createSerialQueue } from '../../shared/serial-queue.ts';
import type { BrowserApi } from '../browser-api.ts';
import type { Environment } from '../environment.ts';
import { createSessionMap } from '../session-map.ts';
import type { Switches } from '../switches.ts';
import type { AskServer } from './ask-server.ts';

const REPORT_INTERVAL = 25_000;
const MOST_PAGES = 200;

export interface PresenceParts {
  readonly api: BrowserApi;
  readonly server: AskServer;
  readonly switches: Switches;
  visitor(): Promise<string>;
  /** The names of the page in each tab that others may learn of. There may be too many: those in front come first. */
  pages(): Promise<readonly PageNames[]>;
  /** Raised by whatever changes which pages others may learn of. */
  epoch(): number;
  reported(): void;
}

export function createPresence(parts: PresenceParts, { now }: Pick<Environment, 'now'>) {
  const { api, server, switches, epoch } = parts;
  /** When the last report went, and of how many pages the server knows since then. */
  const lastReport = createSessionMap<'at' | 'pages', number>(api, 'presence');
  const inTurn = createSerialQueue();

  async function sendReport(startEpoch: number, force: boolean): Promise<void> {
    if (startEpoch !== epoch()) return;
    await Promise.all([switches.ready(), lastReport.known]);
    const { hints } = switches.now();
    // Once hints are switched off, the server forgets this browser at once, and then nothing is said any more.
    if (!hints && !lastReport.get('pages')) return;
    if (!force && Math.abs(now() - (lastReport.get('at') ?? 0)) < REPORT_INTERVAL) return;
    const visitor = await parts.visitor();
    const open = hints ? await parts.pages() : [];
    const distinct = new Map<string, PageNames>();
    for (const page of open) if (distinct.size < MOST_PAGES || distinct.has(page.layer)) distinct.set(page.layer, page);
    if (startEpoch !== epoch()) return;
    // The answer may get lost, and the server know of these pages all the same.
    if (distinct.size > 0) lastReport.set('pages', distinct.size);
    if (!(await server.report(visitor, [...distinct.values()]))) return;
    lastReport.set('at', now());
    lastReport.set('pages', distinct.size);
    parts.reported();
  }

  return {
    /** Reports the open pages: only now and then, unless it is forced. */
    pulse(force = false): Promise<void> {
      const mine = epoch();
      return inTurn(() => sendReport(mine, force)).catch(() => undefined);
    },
    /** The browser shows other pages now: the next report waits for nothing. */
    outdated: () => void lastReport.known.then(() => lastReport.delete('at')),
    /**
     * Takes back what an old id has reported. The server would go on counting its pages, beside those of our new id:
     * somebody else would seem to be there.
     */
    async retire(visitor: string): Promise<void> {
      await lastReport.known;
      if (!lastReport.get('pages')) return;
      lastReport.delete('at');
      await server.report(visitor, []);
    },
  };
}
