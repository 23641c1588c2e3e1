// The verified membership: what can be asked of the account endpoint about it. Times are Unix seconds.
import type { Traits } from '../action-traits.ts';
import type { InvoiceParty, InvoiceRecord } from './invoices.ts';

/** What a membership costs, in cents a month. */
export const MEMBERSHIP_PRICE = 138;
export const INSTITUTION_PRICE = 100;

export const CUSTOMER_FIELDS = ['name', 'address', 'postal', 'city', 'country', 'email'] as const;
export const CUSTOMER_LENGTH = 200;
export type BillingCustomer = Readonly<Record<(typeof CUSTOMER_FIELDS)[number], string>>;

export interface PaymentProvider {
  readonly id: string;
  readonly name?: string;
  readonly enabled?: boolean;
  readonly configured?: boolean;
  readonly ready?: boolean;
}

export interface InvoiceHead {
  readonly id: string;
  readonly number?: string;
  readonly grossCents?: number;
  readonly currency?: string;
  readonly created?: number;
}

type Blocker = string | { readonly message?: string; readonly code?: string };
interface Seats {
  readonly includedSeats?: number;
}

/** How a membership stands. Another server may leave out any of it. */
export interface MembershipStatus {
  readonly membership?: {
    readonly identity?: { readonly status?: string };
    readonly subscription?: {
      readonly id?: string;
      readonly status?: string;
      /** The contract was cancelled, and lasts as long as it is paid. */
      readonly cancelAtPeriodEnd?: boolean;
      readonly paidUntil?: number;
    };
    /** The member's identity is confirmed, and the membership paid. */
    readonly verified?: boolean;
    /** The membership can be ordered now. */
    readonly ready?: boolean;
    readonly priceCents?: number;
    readonly currency?: string;
    readonly seats?: Seats;
    readonly organizationName?: string;
    readonly blockers?: readonly Blocker[];
  };
  readonly providers?: readonly PaymentProvider[];
  readonly invoices?: readonly InvoiceHead[];
  readonly customer?: InvoiceParty;
  readonly termsUrl?: string;
  readonly organization?: { readonly name?: string; readonly seats?: Seats };
}

/** Says whose membership is meant: without any field, the member's own. */
export interface PlanOf {
  readonly kind?: 'personal' | 'organization';
  readonly organizationId?: string;
}

/** The provider's page on which it goes on. That never says that anything is confirmed: only the status does. */
interface AtProvider {
  readonly url?: string;
}

export interface MembershipActions {
  'membership-status': { in: PlanOf; out: MembershipStatus };
  /** `manual` asks people of ours to look; `stripe` leads to the provider. */
  'membership-identity-start': { in: { readonly provider: 'stripe' | 'manual' }; out: AtProvider };
  'membership-checkout': {
    in: PlanOf & {
      readonly provider: string;
      readonly returnPath: '/app/';
      readonly acceptTerms: true;
      readonly acceptRecurring: true;
    };
    out: AtProvider;
  };
  'membership-cancel': { in: PlanOf & { readonly subscriptionId: string }; out: object };
  'membership-invoice': { in: { readonly id: string }; out: { readonly invoice: InvoiceRecord } };
  'billing-customer-save': { in: { readonly customer: BillingCustomer }; out: object };
  'billing-invoices': { in: object; out: { readonly invoices: readonly InvoiceHead[] } };
}

export const MEMBERSHIP_ACTIONS = {
  'membership-status': { for: 'member', again: true },
  'membership-identity-start': { for: 'member' },
  'membership-checkout': { for: 'member' },
  'membership-cancel': { for: 'member' },
  'membership-invoice': { for: 'member', again: true },
  'billing-customer-save': { for: 'member' },
  'billing-invoices': { for: 'member', again: true },
} satisfies Traits<MembershipActions>;
