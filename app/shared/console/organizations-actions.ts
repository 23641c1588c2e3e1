// What operators ask about institutions, who speaks for them, and what that costs. Amounts are cents, times seconds since
// 1970.
import type { Traits } from '../action-traits.ts';
import type { InstitutionColor } from '../membership/institutions.ts';
import { rightsIn } from './rights.ts';

/** How many institutions one page has; a page of their members has `MEMBER_PAGE`. */
export const ORGANIZATIONS_PAGE = 50;
export const MOST_EMPLOYEE_CENTS = 1_000_000;
export const MOST_CAP_CENTS = 100_000_000;

export interface OrganizationMember {
  readonly username: string;
  readonly role: string;
  readonly status: string;
}

export interface OrganizationEntry {
  readonly id: string;
  readonly name: string;
  readonly status: string;
  readonly color: string;
  /** Stands for its name and all that is decided about it: goes back with the decision. */
  readonly revision?: string;
  /** What everybody sees of the institution. */
  readonly public?: { readonly color?: string; readonly verified?: boolean; readonly kindLabel?: string };
  readonly responsibleName?: string;
  readonly employees: number;
  readonly representatives: number;
  readonly invitations: number;
  readonly billing?: {
    readonly draftBaseMonthlyCents?: number | null;
    readonly seats?: { readonly includedSeats?: number };
    readonly includedSeats?: number;
  };
  readonly members?: readonly OrganizationMember[];
  readonly membersMore?: boolean;
  /** Until when its monthly contract is paid, in seconds since 1970. */
  readonly paidUntil?: number;
}

export interface InstitutionTariff {
  /** Cents every month, for each of the institution's people. */
  readonly baseEmployeeCents: number;
  readonly baseCapCents: number;
  readonly registrationEnabled: boolean;
  readonly pilotFree: boolean;
  readonly tariffApproved: boolean;
  readonly billingEnabled: boolean;
}

export interface OrganizationDirectory {
  readonly items: readonly OrganizationEntry[];
  readonly counts?: Readonly<Partial<Record<'institutions' | 'representatives' | 'verified', number>>>;
  readonly settings?: Partial<InstitutionTariff> & { readonly revision?: number };
  readonly principle?: string;
  /** How many contracts go on at once when the free pilot ends. */
  readonly restingInPilot?: number;
  readonly palette?: Readonly<Record<string, string>>;
  readonly at: number;
  readonly more?: boolean;
  readonly pendingRelease?: boolean;
  readonly pendingMessage?: string;
}

export interface OrganizationsActions {
  'admin-organizations': {
    in: {
      readonly search?: string;
      readonly offset?: number;
      /** Asks for this institution alone, with a page of its members. */
      readonly organizationId?: string;
      readonly memberOffset?: number;
    };
    out: OrganizationDirectory;
  };
  'admin-organization-save': {
    in: {
      readonly organizationId: string;
      readonly verified: boolean;
      readonly status: 'active' | 'suspended';
      readonly color: InstitutionColor;
      /** Without it, the decision is about whatever the institution is called by now. */
      readonly revision?: string;
    };
    out: object;
  };
  'admin-organizations-settings': {
    in: InstitutionTariff & {
      readonly revision: number;
      /** There is no such price. */
      readonly additionalRepresentativeCents: null;
    };
    out: object;
  };
}

const billing = rightsIn('billing');
const users = rightsIn('users');

export const ORGANIZATIONS_ACTIONS = {
  'admin-organizations': { ...users('admin', 'Institutionen ansehen'), again: true },
  'admin-organization-save': users('admin', 'Institutionen prüfen & sperren'),
  'admin-organizations-settings': billing('owner', 'Unternehmenstarif & Registrierung einstellen'),
} as const satisfies Traits<OrganizationsActions>;
