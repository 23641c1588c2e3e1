// Who is there at this moment, as their apps report it. Nothing of it is ever written down.
import type { PresenceReport } from '../../app/shared/layers/layer-actions.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { shortLived } from '../short-lived.ts';
import type { Preferences } from './preferences.ts';

const LIFETIME = 30_000;

interface Device {
  readonly account: string;
  readonly anonymous: boolean;
  readonly report?: PresenceReport | undefined;
}

export interface Presence {
  /** Takes the place of what the device reported before. */
  report(account: string, report: PresenceReport, anonymous: boolean): void;
  /** Until the device says otherwise, nothing of it shows: a report may still be under way. */
  readAnonymously(account: string, device: string, on: boolean): void;
  /** Accounts that let others see them. */
  online(): Set<string>;
  /** How many accounts let others see them in each open layer. */
  inLayers(): ReadonlyMap<string, number>;
  forget(account: string): void;
}

export function createPresence(preferences: Preferences, clock: Clock): Presence {
  const devices = shortLived<Device>(clock, LIFETIME);
  const keyOf = (account: string, device: string) => `${account} ${device}`;

  function* shown() {
    for (const [, { account, report }] of devices.all()) {
      const wishes = preferences.of(account);
      if (report && wishes.visible) yield { account, report, wishes };
    }
  }

  return {
    report(account, report, unseen) {
      const key = keyOf(account, report.device);
      const anonymous = devices.get(key)?.anonymous ?? false;
      // An app that ends says no more whether it chats.
      const ends = report.chatOnline === undefined;
      devices.set(key, { account, anonymous, report: anonymous || unseen || ends ? undefined : report });
    },
    readAnonymously(account, device, anonymous) {
      const key = keyOf(account, device);
      devices.set(key, { account, anonymous, report: anonymous ? undefined : devices.get(key)?.report });
    },
    online: () => new Set(Array.from(shown(), ({ account }) => account)),
    inLayers() {
      const inside = new Set<string>();
      for (const { account, report, wishes } of shown()) {
        if (wishes.layerVisible) for (const layer of report.layer) inside.add(keyOf(account, layer));
      }
      const counts = new Map<string, number>();
      for (const key of inside) {
        const layer = key.slice(key.indexOf(' ') + 1);
        counts.set(layer, (counts.get(layer) ?? 0) + 1);
      }
      return counts;
    },
    forget(account) {
      for (const [key, device] of devices.all()) if (device.account === account) devices.delete(key);
    },
  };
}
