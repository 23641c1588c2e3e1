// Tells each browser which of its tabs may count as its user's presence.
import type { BrowserGroup } from '../../shared/app-state.ts';
import { MANUAL } from '../../shared/browsers/browser-groups.ts';
import type { Bridge } from './bridge.ts';
import { shownTabs } from './connected-browsers.ts';

/** `present`: the user lets others see on which pages they are. */
export type TellPresencePolicy = (
  bridge: Pick<Bridge, 'setPresencePolicy'>,
  groups: readonly BrowserGroup[],
  present: boolean,
) => void;

export function createPresencePolicy(): TellPresencePolicy {
  /** A group stays the same object as long as nobody reports for it. */
  let told: { readonly groups: readonly BrowserGroup[]; readonly present?: boolean } = { groups: [] };
  return (bridge, groups, present) => {
    if (told.groups === groups && told.present === present) return;
    const isTold = (group: BrowserGroup) => told.present === present && told.groups.includes(group);
    for (const group of groups) {
      if (group.id === MANUAL || isTold(group)) continue;
      const tabs = present ? shownTabs(group).filter(({ publicHomeProjection }) => !publicHomeProjection) : [];
      bridge.setPresencePolicy(
        group.id,
        tabs.map(({ id }) => id),
      );
    }
    told = { groups, present };
  };
}
