// What people say who were shut out, and what operators answer.
import type { Traits } from '../action-traits.ts';
import type { Block } from './users-actions.ts';

export const ANSWER_LENGTH = 2000;

/** What operators can make of an appeal. It is "open" until then. */
export const APPEAL_STATES = ['working', 'resolved', 'rejected'] as const;
export type AnsweredState = (typeof APPEAL_STATES)[number];

export interface AccessAppeal {
  readonly id: string;
  /** Unix seconds. */
  readonly created: number;
  /** The account's name, or what the guest was called last. */
  readonly name: string;
  readonly body: string;
  readonly status: 'open' | AnsweredState;
  /** The operators' answer, which the appeal's author reads. */
  readonly response: string;
  /** Missing once the restriction is over. */
  readonly block?: Block;
  /** The name by which the restriction is lifted: answering doesn't do that. */
  readonly peer: string;
  /** Changes with state and answer. */
  readonly revision: string;
}

export interface AppealsActions {
  /** The open appeals come first, then those that are worked on, and of each the newest. */
  'admin-appeals': { in: object; out: { readonly items: readonly AccessAppeal[] } };
  'admin-appeal-update': {
    in: {
      readonly id: string;
      readonly response: string;
      readonly status: AnsweredState;
      /** The state that the operator has seen: an answer that came meanwhile isn't replaced. */
      readonly revision?: string;
    };
    out: object;
  };
}

const appeals = (label: string) => ({ for: 'operator', from: 'admin', label, category: 'appeal' }) as const;

export const APPEALS_ACTIONS = {
  'admin-appeals': { ...appeals('Einsprüche gegen Sperren ansehen'), again: true },
  'admin-appeal-update': appeals('Einsprüche gegen Sperren beantworten'),
} as const satisfies Traits<AppealsActions>;
