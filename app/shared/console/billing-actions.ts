// What operators ask about memberships and money: who pays and until when, documents, refunds, cancellations, providers.
// Amounts are cents, times seconds since 1970.
import type { Traits } from '../action-traits.ts';
import type { InvoiceParty, InvoiceRecord } from '../membership/invoices.ts';
import { rightsIn } from './rights.ts';

export const BILLING_SEGMENTS = ['private', 'organizations', 'accounting', 'providers'] as const;
export type BillingSegment = (typeof BILLING_SEGMENTS)[number];

export const PROVIDERS = ['stripe', 'paypal'] as const;
export type Provider = (typeof PROVIDERS)[number];
/** The services by which one gives something without becoming a member. */
export const SUPPORT_WAYS = ['Stripe', 'PayPal'] as const;
export type SupportWay = (typeof SUPPORT_WAYS)[number];
export type Mode = 'test' | 'live';

export const REFERENCE_LENGTH = 180;
export const IDENTITY_REASON_LENGTH = 500;
export const REFUND_REASON_LENGTH = 200;
export const REMOTE_LENGTH = 200;
export const CREDENTIAL_LENGTH = 1024;
export const SUPPORT_LINK_LENGTH = 512;
export const ADDRESS_LENGTH = 500;
export const SELLER_LENGTH = 200;
export const PREFIX_LENGTH = 20;
/** Cents for each person who may speak for an institution, every month. */
export const SEAT_STEP = 100_000;
export const MOST_SEATS = 10;
/** What the books have to be kept for at least, in years. */
export const RETENTION = { retentionBookYears: 10, retentionVoucherYears: 8, retentionLetterYears: 6 } as const;
/** The switches, with their labels, that have to be on for institutions to order, beside the tariff's release. */
export const COMPANY_SWITCHES = {
  companyEnabled: 'Unternehmensabrechnung anbieten',
  companyInvoiceApproved: 'B2B-Rechnung / E-Rechnung extern eingerichtet und geprüft',
  billingEnabled: 'Unternehmensabrechnung freigeben',
} as const;
/** Warns where a contract went on after its member had written that it should end. */
export const CHARGED_SINCE =
  'Nach dem Eingang der Kündigung wurde weiter abgebucht: Prüfe, ob du etwas erstatten musst.';
export const PAYING_SWITCH = 'Zahlungsbetrieb einschalten';
export const PILOT_SWITCH = 'Unternehmen im kostenlosen Pilot belassen';
export const COMPANY_PRICES = {
  baseEmployeeCents: 'Gebühr je Gesamtmitarbeiter · Eurocent pro Monat',
  baseCapCents: 'Deckel der monatlichen Basisgebühr · Eurocent',
} as const;

/** A contract that goes on every month. */
export interface RunningContract {
  /** The institution's name. */
  readonly organization?: string | null;
  /** In seconds since 1970. */
  readonly paidUntil: number;
}

/**
 * How many entries of a kind are listed: what waits for somebody comes first. Beside them stands only what belongs to
 * members who want to leave.
 */
export const BILLING_LISTED = 500;

export interface IdentityCheck {
  readonly user: string;
  readonly username?: string;
  readonly status: string;
  /** Missing when people of ours have looked. */
  readonly provider?: string;
  readonly reference?: string;
  readonly updated: number;
}

/** What a member pays, or an institution when that is named. */
interface Paying {
  readonly user: string;
  readonly username?: string;
  readonly provider: string;
  readonly mode: Mode;
  readonly currency?: string;
}

export interface MembershipContract extends Paying {
  readonly id: string;
  readonly organization?: string;
  readonly organizationName?: string;
  readonly monthly?: number;
  readonly monthlyCents?: number;
  readonly status?: string;
  readonly paidUntil?: number;
  readonly period_end?: number;
  /** When something was last paid for the contract that wasn't given back. */
  readonly charged?: number;
  /** The contract isn't renewed any more. */
  readonly cancelAtPeriodEnd?: boolean | number | string;
  readonly cancel_end?: boolean | number | string;
}

export interface BillingOrder extends Paying {
  readonly id: string;
  readonly organization?: string;
  readonly grossCents?: number;
  readonly amountCents?: number;
  readonly amount?: number;
  readonly status?: string;
  readonly created: number;
  readonly remote?: string;
}

export interface BillingDocument {
  readonly id: string;
  readonly number?: string;
  readonly kind: 'invoice' | 'credit' | 'refund';
  /** An institution's name. */
  readonly organization?: string;
  readonly username?: string;
  readonly user?: string;
  readonly netCents: number;
  readonly taxCents: number;
  readonly grossCents: number;
  readonly currency?: string;
  readonly created: number;
  /** The payment that can be given back. */
  readonly ledger?: string;
}

export interface BillingSettings {
  readonly enabled: boolean;
  readonly privateEnabled: boolean;
  readonly companyEnabled: boolean;
  /** Institutions pay nothing yet. */
  readonly pilotFree: boolean;
  readonly companyInvoiceApproved: boolean;
  readonly personalMonthlyCents: number;
  readonly companySeatStepCents: number;
  readonly companyMaxSeats: number;
  readonly seller: Required<InvoiceParty>;
  /** The tax rate, in hundredths of a percent. */
  readonly vatBps: number;
  readonly taxApproved: boolean;
  readonly invoicePrefix: string;
  /** Codes such as DE; all countries when there is none. */
  readonly allowedCountries: readonly string[];
  readonly termsUrl: string;
  readonly privacyUrl: string;
  readonly cancellationUrl: string;
  readonly withdrawalUrl: string;
  readonly legalApproved: boolean;
  readonly retentionBookYears: number;
  readonly retentionVoucherYears: number;
  readonly retentionLetterYears: number;
}

export interface ProviderModeState {
  readonly enabled: boolean;
  readonly configured: boolean;
  readonly revision: number;
}

export interface PaymentProviderEntry {
  readonly id: string;
  readonly name?: string;
  readonly enabled?: boolean;
  readonly configured?: boolean;
  readonly mode?: Mode;
  /** Tells one kept key from the next, and nothing of either. */
  readonly fingerprint?: string;
  readonly methods?: readonly (string | { readonly name?: string; readonly id?: string })[];
  readonly blockers?: readonly (string | { readonly message?: string })[];
  readonly modes?: Readonly<Partial<Record<Mode, ProviderModeState>>>;
  readonly revision?: number;
  readonly activeRevision?: number;
}

export interface SupportPaymentLinks {
  readonly revision: number;
  readonly links: Readonly<Partial<Record<SupportWay, string>>>;
}

export interface ReconciliationRow {
  readonly provider: string;
  readonly mode: Mode;
  readonly remote: string;
  readonly observed: number;
  readonly value: {
    readonly type?: string;
    readonly amountCents?: number;
    readonly feeCents?: number;
    readonly providerNetCents?: number;
    readonly currency?: string;
    readonly status?: string;
    readonly providerCreated?: number;
    /** The provider has more that nobody fetched. */
    readonly pageIncomplete?: boolean;
  };
}

export interface PaymentAttentionItem {
  readonly kind: string;
  readonly message: string;
  readonly provider: string;
  readonly mode: Mode;
  readonly reference: string;
  readonly created: number;
  readonly status: string;
}

export const CANCELLATION_STATES = ['processing', 'needs_information', 'completed'] as const;
export type CancellationState = (typeof CANCELLATION_STATES)[number];

export interface CancellationRequest {
  readonly id: string;
  readonly name?: string;
  readonly email?: string;
  readonly reference?: string;
  readonly requested_date?: string;
  readonly reason?: string;
  readonly status?: string;
  readonly user?: string;
  readonly created: number;
}

export interface RefundRequestEntry {
  readonly id: string;
  readonly ledger: string;
  readonly status: string;
  readonly updated: number;
}

export interface MailOutboxEntry {
  readonly request: string;
  readonly state: string;
  readonly attempts: number;
  readonly updated: number;
}

export interface BillingOrganization {
  readonly name: string;
  readonly paidMonthlyCents?: number;
  readonly seatLimit?: number;
  readonly representatives?: number;
}

/** Parts that the asking page doesn't show may be missing. */
export interface BillingOverview {
  readonly at: number;
  readonly counts?: Readonly<
    Partial<Record<'paidPrivate' | 'verifiedPrivate' | 'pendingIdentity' | 'paidCents' | 'refundCents', number>>
  >;
  readonly readiness?: {
    readonly ready?: boolean;
    readonly blockers?: readonly (string | { readonly message?: string; readonly code?: string })[];
  };
  readonly ready?: boolean;
  readonly pendingRelease?: boolean;
  readonly identities?: readonly IdentityCheck[];
  readonly subscriptions?: readonly MembershipContract[];
  readonly orders?: readonly BillingOrder[];
  readonly invoices?: readonly BillingDocument[];
  readonly settings?: Partial<BillingSettings> & { readonly revision?: number };
  readonly organizations?: readonly BillingOrganization[];
  /** How many contracts of institutions go on at once when the free pilot ends. */
  readonly restingInPilot?: number;
  readonly providers?: readonly PaymentProviderEntry[];
  readonly supportPayments?: SupportPaymentLinks;
  readonly reconciliation?: { readonly rows?: readonly ReconciliationRow[]; readonly note?: string };
  readonly attention?: readonly PaymentAttentionItem[];
  /**
   * The open cancellations come first: of them those from a member's own mail address, then those that have waited
   * longest.
   */
  readonly cancellations?: readonly CancellationRequest[];
  /** How many more wait beside those in the list. */
  readonly moreCancellations?: number;
  readonly refundRequests?: readonly RefundRequestEntry[];
  readonly mailOutbox?: readonly MailOutboxEntry[];
  readonly canConfigure?: boolean;
  readonly canEdit?: boolean;
  readonly configurationContext?: string;
}

interface MessageReply {
  readonly message?: string;
}

export type ProviderChange =
  | { readonly revision: number; readonly supportLinks: Readonly<Record<SupportWay, string>> }
  | {
      readonly provider: Provider;
      /** The revision of the chosen mode. */
      readonly revision: number;
      readonly activeRevision: number;
      readonly mode: Mode;
      readonly enabled: boolean;
      /** The keys that were typed; all others stay. */
      readonly credentials: Readonly<Record<string, string>>;
    };

export interface BillingActions {
  'admin-billing': { in: { readonly segment: BillingSegment }; out: BillingOverview };
  'admin-billing-settings': {
    in: { readonly revision: number; readonly settings: BillingSettings };
    out: object;
  };
  'admin-billing-provider': { in: ProviderChange; out: { readonly supportPayments?: SupportPaymentLinks } };
  'admin-billing-identity': {
    in: {
      readonly user: string;
      readonly status: 'verified' | 'rejected' | 'revoked';
      readonly reference: string;
      readonly reason: string;
      /** The state that was decided about: what somebody else has decided meanwhile isn't replaced. */
      readonly seen?: string;
    };
    out: object;
  };
  'admin-billing-export': {
    in: {
      readonly format: 'csv';
      /** Days such as 2026-08-01, both included. An empty one leaves its end open. */
      readonly from: string;
      readonly to: string;
      readonly segment: 'all' | 'private' | 'organizations';
    };
    out: { readonly content?: string; readonly csv?: string; readonly filename?: string };
  };
  'admin-billing-reconcile': {
    in: { readonly provider: Provider };
    out: { readonly fetched?: number; readonly hasMore?: boolean };
  };
  'admin-billing-refund': { in: { readonly ledger: string; readonly reason: string }; out: MessageReply };
  'admin-billing-cancellation': {
    in: {
      readonly id: string;
      readonly status: CancellationState;
      readonly subscriptionId?: string;
      /** The request is completed although no contract belongs to it: a mistake, or a joke. */
      readonly withoutContract?: true;
      /** The state that the operator knew: one who doesn't know that it is done can't open it again. */
      readonly seen?: string;
    };
    out: object;
  };
  'admin-billing-cancel-subscription': {
    in: {
      readonly subscriptionId: string;
      /** The cancellation that asked for it. */
      readonly requestId?: string;
    };
    out: MessageReply;
  };
  'admin-billing-dispute-resolve': { in: { readonly id: string; readonly mode: Mode }; out: object };
  'admin-billing-order-resolve': {
    in: { readonly id: string; readonly remote: string; readonly expire: boolean };
    out: MessageReply;
  };
  'admin-billing-invoice': { in: { readonly id: string }; out: { readonly invoice: InvoiceRecord } };
  'admin-billing-mail-retry': { in: { readonly id: string }; out: object };
}

const billing = rightsIn('billing');

export const BILLING_ACTIONS = {
  'admin-billing': { ...billing('admin', 'Mitgliedschaften & Abrechnung ansehen'), again: true },
  'admin-billing-settings': billing('owner', 'Tarife & Rechnungssteller einstellen'),
  'admin-billing-provider': billing('owner', 'Zahlungsanbieter verwalten'),
  'admin-billing-identity': billing('admin', 'Identitätsprüfungen entscheiden'),
  'admin-billing-export': billing('admin', 'Buchungen exportieren'),
  'admin-billing-reconcile': billing('admin', 'Anbieterbuchungen abgleichen'),
  'admin-billing-refund': billing('admin', 'Zahlungen erstatten'),
  'admin-billing-cancellation': billing('admin', 'Kündigungen bearbeiten'),
  'admin-billing-cancel-subscription': billing('admin', 'Verträge beenden'),
  'admin-billing-dispute-resolve': billing('admin', 'Zahlungskonflikte abschließen'),
  'admin-billing-order-resolve': billing('admin', 'Bestellungen klären'),
  'admin-billing-invoice': { ...billing('admin', 'Belege ansehen'), again: true },
  'admin-billing-mail-retry': billing('admin', 'Kündigungsbestätigungen erneut senden'),
} as const satisfies Traits<BillingActions>;
