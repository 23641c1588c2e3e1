// The id under which this browser asks and reports: another one every day, which nothing else knows.
import { createSerialQueue } from '../../shared/serial-queue.ts';
import type { BrowserApi } from '../browser-api.ts';

/** `retire` hears of an id that is no longer ours. */
export function createVisitor(api: BrowserApi, now: () => number, retire: (visitor: string) => Promise<void>) {
  async function findOrCreate(): Promise<string> {
    const day = new Date(now()).toISOString().slice(0, 10);
    const { presenceVisitor, presenceDay } = await api.storage.local.get(['presenceVisitor', 'presenceDay']);
    const isGood = typeof presenceVisitor === 'string' && /^[0-9a-f]{64}$/.test(presenceVisitor);
    if (isGood && presenceDay === day) return presenceVisitor;
    if (isGood) await retire(presenceVisitor);
    const made = [...crypto.getRandomValues(new Uint8Array(32))]
      .map((byte) => byte.toString(16).padStart(2, '0'))
      .join('');
    await api.storage.local.set({ presenceVisitor: made, presenceDay: day });
    return made;
  }

  // Questions go one after another: two that are asked at midnight would make two ids.
  const inTurn = createSerialQueue();
  return (): Promise<string> => inTurn(findOrCreate);
}
