// Who is there at this moment, as their apps report it. Nothing of it is ever written down.
import type { PresenceReport } from '../../app/shared/layers/layer-actions.ts';
import type { PublicPresence } from '../../app/shared/layers/layer-contents.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { createExpiringMap } from '../expiring-map.ts';
import type { Preferences } from './preferences.ts';

const LIFETIME = 30_000;
const MINUTE = 60_000;
/** The most devices of one account: the oldest makes room. */
const MOST_DEVICES = 100;

interface Device {
  /** The token of the device's app. */
  readonly signIn: string;
  readonly anonymous: boolean;
  /** There is none while nothing of it is to show. */
  readonly report?: PresenceReport | undefined;
  readonly until: number;
}

type PresenceActivity = NonNullable<PresenceReport['activity']>;

export interface Presence {
  /** The report takes the place of what the device reported before. */
  report(account: string, report: PresenceReport, anonymous: boolean, signIn?: string): void;
  /** Until the device says otherwise, nothing of the device shows: a report may still be under way. */
  readAnonymously(account: string, device: string, on: boolean, signIn?: string): void;
  /** What others may see of the account; nothing when it isn't there for them. */
  of(account: string): PublicPresence | undefined;
  /** What the account does where, as far as others may see it. */
  activity(account: string): PresenceActivity;
  /** Whether the app of this sign-in lets others see the account. An app that hasn't told lately may be hiding. */
  showsItself(account: string, signIn: string): boolean;
  /** Accounts that let others see them. */
  online(): Set<string>;
  /** Accounts that let others see them at some time of the last minute, and didn't hide since. */
  lately(): ReadonlySet<string>;
  /** How many accounts let others see them at each page: on the website itself, or in its layer. */
  counts(place: 'website' | 'layer'): ReadonlyMap<string, number>;
  /** Who lets others see them at this page, and where. */
  at(layer: string): { readonly account: string; readonly place: 'website' | 'layer' }[];
  /** The app of that sign-in shows nowhere any more, or none of the account's, until it tells anew. */
  signedOut(account: string, signIn?: string): void;
  forget(account: string): void;
}

export function createPresence(preferences: Preferences, clock: Clock): Presence {
  const accounts = createExpiringMap<Map<string, Device>>(clock, LIFETIME);
  /** Who reported to be at each page. Some have left since, so readers look at what they report now. */
  let visitors = new Map<string, Set<string>>();
  let gatheredAt = clock.steady();
  const recentlySeen = createExpiringMap<true>(clock, MINUTE);

  function keep(account: string, device: string, reported: Omit<Device, 'until'>): void {
    const devices = accounts.get(account) ?? new Map<string, Device>();
    // The map stays in the order in which its devices run out.
    devices.delete(device);
    for (const [key, { until }] of devices) {
      if (until <= clock.steady() || devices.size >= MOST_DEVICES) devices.delete(key);
    }
    devices.set(device, { ...reported, until: clock.steady() + LIFETIME });
    accounts.set(account, devices);
    if (clock.steady() - gatheredAt > LIFETIME) gather();
    else visit(account, reported.report);
    if (reports(account).length > 0) recentlySeen.set(account, true);
    else recentlySeen.delete(account);
  }
  function visit(account: string, { website, layer }: Partial<PresenceReport> = {}): void {
    for (const page of [...(website ?? []), ...(layer ?? [])]) {
      const there = visitors.get(page);
      if (there) there.add(account);
      else visitors.set(page, new Set([account]));
    }
  }
  /** The visitors are gathered anew from time to time, or those who left would fill the map. */
  function gather(): void {
    visitors = new Map();
    gatheredAt = clock.steady();
    for (const [account, devices] of accounts.all()) {
      for (const { report } of devices.values()) visit(account, report);
    }
  }
  /** Gives the reports of those devices of the account that others may know of. */
  function reports(account: string, devices = accounts.get(account)): readonly PresenceReport[] {
    if (!devices) return [];
    const { visible, websiteVisible, layerVisible } = preferences.of(account);
    // Members are online for nobody while they are only where they hide.
    const isSeen = ({ website, layer, chatOnline }: PresenceReport) =>
      visible && ((websiteVisible && (chatOnline || website.length > 0)) || (layerVisible && layer.length > 0));
    return [...devices.values()].flatMap(({ report, until }) =>
      report && until > clock.steady() && isSeen(report) ? report : [],
    );
  }
  const allReports = () =>
    Array.from(accounts.all(), ([account, devices]) => ({ account, told: reports(account, devices) }));

  return {
    report(account, report, unseen, signIn = '') {
      const anonymous = accounts.get(account)?.get(report.device)?.anonymous ?? false;
      // An app that pauses or ends tells of no place.
      const isSomewhere = report.chatOnline || report.website.length > 0 || report.layer.length > 0;
      const hidden = anonymous || unseen || !isSomewhere;
      keep(account, report.device, { signIn, anonymous, report: hidden ? undefined : report });
    },
    readAnonymously(account, device, anonymous, signIn = '') {
      const report = anonymous ? undefined : accounts.get(account)?.get(device)?.report;
      keep(account, device, { signIn, anonymous, report });
    },
    of(account) {
      const visibleReports = reports(account);
      if (visibleReports.length === 0) return undefined;
      const { websiteVisible, layerVisible } = preferences.of(account);
      return {
        online: true,
        website: websiteVisible && visibleReports.some(({ website }) => website.length > 0),
        layer: layerVisible && visibleReports.some(({ layer }) => layer.length > 0),
        chat: websiteVisible && visibleReports.some(({ chatOnline }) => chatOnline),
      };
    },
    activity(account) {
      const { websiteVisible, layerVisible } = preferences.of(account);
      const all = reports(account).flatMap(({ activity = [] }) => activity);
      const seen = all.filter(({ place }) => (place === 'layer' ? layerVisible : websiteVisible));
      return [...new Map(seen.map((each) => [`${each.place} ${each.layer}`, each])).values()];
    },
    showsItself: (account, signIn) =>
      [...(accounts.get(account)?.values() ?? [])].some(
        (device) => device.signIn === signIn && device.report && device.until > clock.steady(),
      ),
    online: () => new Set(allReports().flatMap(({ account, told }) => (told.length > 0 ? account : []))),
    lately: () =>
      new Set(Array.from(recentlySeen.all(), ([account]) => account).filter((id) => preferences.of(id).visible)),
    counts(place) {
      const counts = new Map<string, number>();
      for (const { account, told } of allReports()) {
        if (told.length === 0 || !preferences.of(account)[`${place}Visible`]) continue;
        for (const layer of new Set(told.flatMap((report) => report[place]))) {
          counts.set(layer, (counts.get(layer) ?? 0) + 1);
        }
      }
      return counts;
    },
    at: (layer) =>
      [...(visitors.get(layer) ?? [])].flatMap((account) => {
        const told = reports(account);
        const { websiteVisible, layerVisible } = preferences.of(account);
        const shown = { website: websiteVisible, layer: layerVisible };
        return (['website', 'layer'] as const).flatMap((place) =>
          shown[place] && told.some((report) => report[place].includes(layer)) ? [{ account, place }] : [],
        );
      }),
    signedOut(account, signIn) {
      for (const [device, known] of [...(accounts.get(account) ?? [])]) {
        if (signIn === undefined || known.signIn === signIn) keep(account, device, { ...known, report: undefined });
      }
    },
    forget(account) {
      accounts.delete(account);
      recentlySeen.delete(account);
    },
  };
}
