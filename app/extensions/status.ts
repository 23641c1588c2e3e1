// The state of the connection, as the popup reads it and the toolbar button tells it.
import { createSerialQueue } from '../shared/serial-queue.ts';
import type { BrowserApi } from './browser-api.ts';
import type { I18n } from './i18n.ts';
import type { Link } from './link.ts';

const STATUSES = [
  'paused',
  'native-off',
  'unpaired',
  'connecting',
  'connected',
  'offline',
  'bad-token',
  'protocol-mismatch',
] as const;
export type Status = (typeof STATUSES)[number];

const TITLES: Partial<Record<Status, string>> = {
  paused: 'actionPaused',
  connected: 'actionConnected',
  'protocol-mismatch': 'protocolMismatch',
};

export type WriteStatus = (value: Status, tabCount?: number) => Promise<void>;

export function createStatus(api: BrowserApi, i18n: I18n, link: Link) {
  // One state is written after another, or a slow "connected" could overwrite the pause that came after it.
  const inTurn = createSerialQueue();
  // The next event writes again what failed.
  const enqueue = (task: () => Promise<void>): Promise<void> => inTurn(task).catch(() => undefined);

  async function show(value: Status, tabCount: number): Promise<void> {
    await Promise.all([
      api.action.setBadgeText({ text: '' }),
      api.action.setBadgeBackgroundColor({ color: value === 'paused' ? '#526d80' : '#633783' }),
      api.action.setTitle({ title: i18n.t(TITLES[value] ?? 'actionTitle', tabCount) }),
    ]);
  }

  const write: WriteStatus = (value, tabCount = 0) => {
    const { generation } = link;
    const moved = () => generation !== link.generation;
    return enqueue(async () => {
      await i18n.ready;
      if (moved()) return;
      await api.storage.local.set({ status: value, tabCount });
      if (!moved()) await show(value, tabCount);
    });
  };

  async function readStored(): Promise<readonly [Status, number]> {
    const { status, tabCount } = await api.storage.local.get(['status', 'tabCount']);
    return [STATUSES.find((known) => known === status) ?? 'unpaired', typeof tabCount === 'number' ? tabCount : 0];
  }

  // Only the title is in another language. Storing again what was read would bring back a status that has just ended.
  i18n.onChange(() => void enqueue(async () => show(...(await readStored()))));

  return {
    write,
    /** A stopped worker left its last word in storage; a connection it had is gone with it. */
    async correct(): Promise<void> {
      const [value] = await readStored();
      if (value === 'connected' && !link.authenticated) await write('connecting');
    },
  };
}
