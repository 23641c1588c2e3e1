// Companies, publishers, embassies and the like. Only people have accounts: some of them speak for one.
import type { AccountRecord, AccountType } from '../account/account-record.ts';
import type { Traits } from '../action-traits.ts';
import type { Text } from '../texts/sources.ts';

export const INSTITUTION_KINDS = ['company', 'publisher', 'embassy', 'public', 'nonprofit', 'other'] as const;
export type InstitutionKind = (typeof INSTITUTION_KINDS)[number];

/** How the badges beside a name are coloured. */
export const INSTITUTION_COLORS = {
  violet: '#633783',
  cyan: '#08747b',
  blue: '#2a62b0',
  amber: '#8a5600',
  rose: '#a3316b',
} as const;
export type InstitutionColor = keyof typeof INSTITUTION_COLORS;

export const INSTITUTION_NAME_LENGTH = 120;
export const MOST_EMPLOYEES = 1_000_000_000;
/** How many representatives one page of their list has. */
export const MEMBER_PAGE = 25;

/** What all people read who speak for a suspended institution. */
export const SUSPENDED =
  'Die Betreiber haben diese Institution vorübergehend gesperrt: Sie steht bei keinem Namen und kann niemanden einladen.' satisfies Text;

export interface InstitutionFacts {
  readonly name: string;
  readonly kind: InstitutionKind;
  readonly employees: number;
  readonly color: InstitutionColor;
}

/** Anyone who enters the facts of an institution confirms each time that they may. */
export interface InstitutionEntry extends InstitutionFacts {
  readonly authorized: true;
}

export interface Representative {
  readonly id: string;
  readonly username: string;
  readonly role: 'owner' | 'representative';
  readonly status: 'active' | 'invited';
}

export interface Institution extends InstitutionFacts {
  readonly id: string;
  readonly public: { readonly verificationLabel: string };
  /** Operators have shut it out for a while. */
  readonly suspended?: true;
  /** Whether the reader speaks for it, or has yet to accept. */
  readonly membershipStatus: Representative['status'];
  readonly canManage: boolean;
  /** One page of its representatives, for those who manage it. */
  readonly members: readonly Representative[];
  readonly memberOffset: number;
  readonly membersMore: boolean;
  readonly billing: { readonly note: string };
}

export interface PilotState {
  /** Institutions can be asked to pay by now. */
  readonly pilotEnded?: true;
}

/** The account may be another kind of account now. */
interface Changed {
  readonly user: AccountRecord;
}
interface Named {
  readonly organizationId: string;
}

export interface InstitutionActions {
  'organization-get': {
    in: { readonly memberOffset: number };
    out: { readonly accountType: AccountType; readonly items: readonly Institution[] } & PilotState;
  };
  'organization-create': { in: { readonly organization: InstitutionEntry }; out: Changed };
  'organization-save': { in: Named & { readonly organization: InstitutionEntry }; out: object };
  'organization-accept': { in: Named & { readonly authorized: true }; out: Changed };
  'organization-invite': { in: Named & { readonly username: string }; out: object };
  'organization-remove': { in: Named & { readonly user: string }; out: object };
}

export const INSTITUTION_ACTIONS = {
  'organization-get': { for: 'member', again: true },
  'organization-create': { for: 'member' },
  'organization-save': { for: 'member' },
  'organization-accept': { for: 'member' },
  'organization-invite': { for: 'member' },
  'organization-remove': { for: 'member' },
} satisfies Traits<InstitutionActions>;
