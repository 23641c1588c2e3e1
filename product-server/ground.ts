// What every group of actions stands on: the stores, in the order in which they need each other.
import { openAccounts } from './account/accounts.ts';
import { openBlocks } from './chat/blocks.ts';
import { createConnections } from './chat/connections.ts';
import type { Ground } from './endpoint.ts';
import { openLayerStore } from './layers/store.ts';
import { openLevelStore } from './levels/store.ts';
import { openMembershipStore } from './membership/store.ts';
import { openProtectedCopies } from './moderation/protected-copies.ts';
import { openRestrictions } from './moderation/restrictions.ts';
import { createRoles } from './moderation/roles.ts';
import { openPeopleStore } from './people/store.ts';

type Outside = Pick<
  Ground,
  'database' | 'read' | 'search' | 'find' | 'folder' | 'clock' | 'addresses' | 'help' | 'mail'
>;

export interface Operators {
  /** Such as `Mira=moderator`. */
  readonly roles?: readonly string[];
  /** Whom the operators shut out, such as `Mira=Werbung`. */
  readonly blocked?: readonly string[];
}

export function openGround(outside: Outside, { roles, blocked }: Operators = {}): Ground {
  const accounts = openAccounts(outside);
  const blocks = openBlocks({ ...outside, accounts });
  const membership = openMembershipStore({ ...outside, accounts, blocks });
  const known = { ...outside, accounts, blocks, membership };
  const layers = openLayerStore(known);
  const people = openPeopleStore(known);
  return {
    ...known,
    layers,
    people,
    levels: openLevelStore({ ...known, people }),
    roleOf: createRoles(roles),
    restrictions: openRestrictions(known, blocked),
    copies: openProtectedCopies(known),
    connections: createConnections(outside.clock),
    memberOf: accounts.memberOf,
  };
}
