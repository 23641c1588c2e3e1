// What operators ask about institutions, who speaks for them, and what that costs. Amounts are cents, times seconds since
// 1970.
import type { Traits } from '../action-traits.ts';
import type { InstitutionColor } from '../membership/institutions.ts';
import { rightsIn } from './rights.ts';

/** So many institutions has one page; one of its members has `MEMBER_PAGE`. */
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
  /** Of its name and all that is decided about it: goes back with the decision. */
  readonly revision?: string;
  /** As everybody sees it. */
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
  /** Of its contract that goes on every month, in seconds since 1970. */
  readonly paidUntil?: number;
}

export interface InstitutionTariff {
  /** Every month, for each of the institution's people. */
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
  /** So many contracts go on at once when the free pilot ends. */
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
      /** This one alone, with a page of its members. */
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
      /** Without it, whatever the institution is called by now is decided about. */
      readonly revision?: string;
    };
    out: object;
  };
  'admin-organizations-settings': {
    in: InstitutionTariff & {
      readonly revision: number /** There is no such price. */;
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
