// What a member allows the statistics to know, and the monthly report about the groups they fall into.
import type { AppState } from '../../../shared/app-state.ts';
import {
  consentIn,
  dueIn,
  groupsOf,
  monthOf,
  type UsageConsent,
  type UsageRecord,
} from '../../../shared/usage/usage.ts';
import { UserError } from '../../../shared/user-error.ts';

export const USAGE_PREFERENCE = 'usage-consent';

export interface UsageParts {
  state(): AppState | undefined;
  save(write: { profile: string; key: string; value: string }): Promise<{ readonly ok: boolean }>;
  send(record: UsageRecord): Promise<unknown>;
  now(): number;
}

/** Whose statistics it is. What was begun for somebody ends with them. */
const usageOwner = ({ profileKey, account, config }: AppState): string =>
  [profileKey, account?.id ?? 'guest', config.serverUrl].join('|');

export function createUsageStatistics({ state, save, send, now }: UsageParts) {
  const reports = new Map<string, Promise<void>>();
  /** The choice that was just stored, until a snapshot brings it. */
  let unconfirmedChoice: { readonly before: string | undefined; readonly text: string } | undefined;

  const owner = () => {
    const current = state();
    return current ? usageOwner(current) : '';
  };
  const stored = () => state()?.rendererPrefs?.[USAGE_PREFERENCE];

  function consent(): UsageConsent {
    if (unconfirmedChoice && unconfirmedChoice.before !== stored()) unconfirmedChoice = undefined;
    return consentIn(unconfirmedChoice?.text ?? stored());
  }

  async function store(whose: string, choice: UsageConsent): Promise<void> {
    const profile = state()?.profileKey;
    if (owner() !== whose || profile === undefined) {
      throw new UserError('Das Konto wurde gewechselt. Bitte die Statistik erneut öffnen.');
    }
    const before = stored();
    const text = JSON.stringify(choice);
    const reply = await save({ profile, key: USAGE_PREFERENCE, value: text }).catch(() => ({ ok: false }));
    if (!reply.ok) throw new UserError('Die Statistikauswahl konnte nicht gespeichert werden.');
    if (owner() !== whose) throw new UserError('Das Konto wurde gewechselt.');
    if (stored() === before) unconfirmedChoice = { before, text };
  }

  const groups = () => groupsOf(consent(), state()?.account ?? null, now());

  /** Marks each group as told before it is sent, so that none is told twice in a month. */
  async function tell(whose: string): Promise<void> {
    const choice = consent();
    if (!choice.enabled) return;
    const month = monthOf(now());
    const current = groups();
    const due = dueIn(choice, current, month);
    if (!due.length) return;
    const marked = Object.fromEntries(due.map((dimension) => [dimension, month]));
    await store(whose, { ...choice, month, reported: { ...choice.reported, ...marked } });
    for (const dimension of due) {
      if (owner() !== whose || !consent().enabled) return;
      await send({ consent: 'usage-v1', dimension, bucket: current[dimension], seconds: 0 });
    }
  }

  return {
    owner,
    consent,
    groups,
    store,
    /** A call while a report is under way waits for that one. */
    report(): Promise<void> {
      const whose = owner();
      if (!whose) return Promise.resolve();
      const running =
        reports.get(whose) ??
        tell(whose)
          .catch(() => {})
          .finally(() => reports.delete(whose));
      reports.set(whose, running);
      return running;
    },
  };
}
