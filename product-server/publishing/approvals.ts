// What the owner ticked in the working state, and which areas tick themselves. One record with a revision: anyone who
// saw an older one changes nothing, unless nothing would change.
import { boolean, number, object, record, string } from 'valibot';
import { type Ground, Refused } from '../endpoint.ts';
import type { AreaId, Change, LastTick } from './changes.ts';

const SCHEMA = object({
  /** The working state that the ticks are about. */
  state: string(),
  /** Ticks by area and item. One that is false was taken back: that holds up this state alone. */
  ticks: record(string(), boolean()),
  last: record(string(), object({ at: number(), state: string(), test: string() })),
  /** The owner who lets an area tick itself, by area. */
  automatic: record(string(), string()),
});

export interface Approvals {
  readonly revision: string;
  /** Begins with a state: ticks of another one count no more. */
  begin(state: string): void;
  isApproved(change: Change): boolean;
  lastTick(change: Change): LastTick | undefined;
  /** The owner whose word it is that changes here tick themselves; nobody once they are no owner any more. */
  automaticBy(area: AreaId): string | undefined;
  tick(revision: string, changes: readonly Change[], approved: boolean): void;
  switch(revision: string, area: AreaId, owner: string | undefined): void;
  /** The states with which ticks are compared. */
  remembered(): string[];
}

const keyOf = ({ area, id }: Change) => `${area}/${id}`;

export function openApprovals({
  settings,
  clock,
  accounts,
  operators,
}: Pick<Ground, 'settings' | 'clock' | 'accounts' | 'operators'>): Approvals {
  const approvalSetting = settings.of('page-approvals', SCHEMA, { state: '', ticks: {}, last: {}, automatic: {} });
  const currentValues = () => approvalSetting.now().values;
  const isOwner = (id: string) => operators.rightsOf({ id }).role === 'owner';

  function revisionIn(text: string): number {
    if (!/^\d{1,15}$/.test(text)) throw new Refused('Ungültige Anfrage.');
    return Number(text);
  }
  const change = (changes: Parameters<typeof approvalSetting.change>[1], revision = approvalSetting.now().revision) =>
    void approvalSetting.change(revision, changes);

  accounts.whenRemoved((id) => {
    const automatic = Object.entries(currentValues().automatic).filter(([, owner]) => owner !== id);
    change({ automatic: Object.fromEntries(automatic) });
  });

  const approvals: Approvals = {
    get revision() {
      return String(approvalSetting.now().revision);
    },
    begin(state) {
      if (currentValues().state !== state) change({ state, ticks: {} });
    },
    isApproved: (item) => currentValues().ticks[keyOf(item)] ?? approvals.automaticBy(item.area) !== undefined,
    lastTick: (item) => currentValues().last[keyOf(item)],
    automaticBy(area) {
      const owner = currentValues().automatic[area];
      return owner !== undefined && isOwner(owner) ? owner : undefined;
    },
    tick(revision, changes, approved) {
      const { state, ticks, last } = currentValues();
      const changedItems = changes.filter((item) => approvals.isApproved(item) !== approved);
      const keys = changedItems.map((item) => [keyOf(item), item] as const);
      const added = keys.map(([key, { test }]) => [key, { at: clock.now(), state, test }] as const);
      change(
        {
          ticks: { ...ticks, ...Object.fromEntries(keys.map(([key]) => [key, approved])) },
          ...(approved && { last: { ...last, ...Object.fromEntries(added) } }),
        },
        revisionIn(revision),
      );
    },
    switch(revision, area, owner) {
      // Items whose ticks were taken back before are ticked again: that is what the owner asks for now.
      const ticks = Object.entries(currentValues().ticks).filter(
        ([key, ticked]) => ticked || !key.startsWith(`${area}/`),
      );
      const { [area]: _, ...others } = currentValues().automatic;
      const isOn = approvals.automaticBy(area) !== undefined;
      if (isOn === (owner !== undefined)) return;
      const automatic = owner === undefined ? others : { ...others, [area]: owner };
      change({ automatic, ...(owner && { ticks: Object.fromEntries(ticks) }) }, revisionIn(revision));
    },
    remembered: () => Object.values(currentValues().last).map(({ state }) => state),
  };
  return approvals;
}
