// What people report from the app, as operators work through it.
import type { Traits } from '../action-traits.ts';
import type { FeedbackCategory } from '../support/feedback.ts';
import { rightsIn } from './rights.ts';

/** How many tickets one page of the list has. */
export const TICKETS_PAGE = 25;
export const TICKET_NOTE_LENGTH = 2000;
export const TICKET_SEARCH_LENGTH = 200;

export const TICKET_STATES = ['open', 'working', 'resolved'] as const;
export type TicketState = (typeof TICKET_STATES)[number];
export const TICKET_STATE_NAMES: Readonly<Record<TicketState, string>> = {
  open: 'Offen',
  working: 'In Bearbeitung',
  resolved: 'Erledigt',
};
export type TicketFilter = TicketState | 'all';

/**
 * What became of the mail that tells reporters that their ticket has arrived. Tickets from before there were states
 * have none.
 */
export type ReceiptState = 'none' | 'pending' | 'sending' | 'sent' | 'failed' | 'unknown' | 'suppressed';

/** A first look at a ticket, before anybody has read it. */
export interface TicketAnalysis {
  readonly priority: 'high' | 'normal' | 'low';
  readonly summary: string;
  /** How far one can rely on it. */
  readonly confidence: string;
  readonly signals: readonly string[];
  readonly missing: readonly string[];
  readonly nextSteps: readonly string[];
  readonly screenshot: string;
  /** What made the analysis. */
  readonly engine: string;
}

/** Times are Unix seconds. */
export interface FeedbackTicket {
  readonly id: string;
  readonly created_at: number;
  readonly category: FeedbackCategory;
  readonly body: string;
  /** The app's version; may be empty. */
  readonly version: string;
  readonly email?: string;
  readonly hasImage: boolean;
  readonly status: TicketState;
  /** Only operators read it. */
  readonly note: string;
  readonly analysis?: TicketAnalysis;
  readonly analyzed_at?: number;
  /** JSON, as the device sent it. */
  readonly diagnostics?: string;
  readonly receipt_state?: ReceiptState;
}

export interface TicketsActions {
  'admin-tickets': {
    in: { readonly offset: number; readonly search?: string; readonly status?: TicketFilter };
    out: {
      readonly items: readonly FeedbackTicket[];
      readonly more: boolean;
      /** When the server last looked whether there is something to do for tickets. */
      readonly worker: { readonly ok: boolean; readonly at: number | null };
      readonly counts: readonly { readonly status: TicketState; readonly count: number }[];
    };
  };
  /** The oldest events come first. */
  'admin-ticket-detail': {
    in: { readonly id: string };
    out: { readonly events: readonly { readonly created: number; readonly detail: string }[] };
  };
  /** Answers with an address that holds the picture itself. */
  'admin-ticket-image': { in: { readonly id: string }; out: { readonly image: string } };
  /** The history keeps each note that another one replaced. */
  'admin-ticket-update': {
    in: {
      readonly kind: 'feedback';
      readonly id: string;
      readonly status: TicketState;
      readonly note: string;
      /** The ticket as its operator knew it: what somebody else has saved meanwhile isn't replaced. */
      readonly seen?: Pick<FeedbackTicket, 'status' | 'note'>;
    };
    out: object;
  };
}

const tickets = rightsIn('ticket');

export const TICKETS_ACTIONS = {
  'admin-tickets': { ...tickets('moderator', 'Feedback lesen'), again: true },
  'admin-ticket-detail': { ...tickets('admin', 'Feedbackverlauf ansehen'), again: true },
  'admin-ticket-image': { ...tickets('admin', 'Feedback-Anhang ansehen'), again: true },
  'admin-ticket-update': tickets('admin', 'Feedback bearbeiten'),
} as const satisfies Traits<TicketsActions>;
