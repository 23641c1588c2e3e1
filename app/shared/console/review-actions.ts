// What the owner asks of the review interface, by plain requests to where the page came from:
//   GET  /review.php/api?view=workspace    { ok, csrf, workspace }
//   GET  /review.php/api?view=progress     { ok, progress }
//   POST /review.php/api                   { action, … }, with the word `csrf` as the header X-Tivora-Review
// Who answers an action is told in `product-server/console/review/review-endpoint.ts`.
import type { Traits } from '../action-traits.ts';
import type { FeedbackWorkerConfig } from './feedback-jobs.ts';
import type { PublicationProgress } from './publication-progress.ts';
import type { ReviewGroup, ReviewWorkspace } from './review-workspace.ts';

export const REVIEW_API = '/review.php/api';
export const REVIEW_HEADER = 'X-Tivora-Review';

export interface ReviewViews {
  readonly workspace: { readonly csrf: string; readonly workspace: ReviewWorkspace };
  readonly progress: { readonly progress?: PublicationProgress };
}

/** A working state, exactly as it was seen. */
export interface ExactState {
  readonly id: string;
  readonly digest: string;
}

/** A publication that an action let come to its end. */
export interface PublishedState extends ExactState {
  readonly version: string;
}
/** Under `automatic` stands what nobody clicked for. */
export interface Publishing {
  readonly published?: PublishedState;
  readonly automatic?: { readonly published?: PublishedState };
}

export interface ReviewActions {
  'approval-check': {
    in: ExactState & {
      /** An area's id, or a whole group. */
      readonly area: string | `group:${ReviewGroup}`;
      /** Null for the whole area or group. */
      readonly item: string | null;
      readonly approved: boolean;
      readonly approvalRevision: string;
    };
    out: Publishing;
  };
  'approval-policy': {
    in: ExactState & {
      readonly area: string;
      readonly enabled: boolean;
      readonly approvalRevision: string;
      /** Needed only to switch it on. */
      readonly password?: string;
    };
    out: Publishing;
  };
  'release-publish': { in: ExactState; out: Publishing };
  'component-recover': { in: object; out: object };
  /** Takes the id and the digest of a restore point. */
  'work-restore': { in: ExactState; out: object };
  /** Takes the ticket's id, and the proposal's. */
  'feedback-approve': { in: { readonly id: string; readonly proposal: string }; out: object };
  'feedback-reject': { in: { readonly id: string }; out: object };
  'native-access': { in: ExactState; out: { readonly access: object } };
  'worker-config': { in: FeedbackWorkerConfig; out: object };
}
export type ReviewAction = keyof ReviewActions;

const review = (label: string) => ({ for: 'operator', from: 'owner', label, category: 'development' }) as const;

export const REVIEW_ACTIONS = {
  'approval-check': review('Änderungen freigeben'),
  'approval-policy': review('Automatische Freigabe einstellen'),
  'release-publish': review('Arbeitsstand veröffentlichen'),
  'component-recover': review('Unterbrochene Veröffentlichung fortsetzen'),
  'work-restore': review('Früheren Arbeitsstand wiederherstellen'),
  'feedback-approve': review('Umsetzung von Feedback erlauben'),
  'feedback-reject': review('Feedbackvorgang zurückstellen'),
  'native-access': review('Zugang zur PC-Vorschau erstellen'),
  'worker-config': review('KI-Arbeiter einrichten'),
} as const satisfies Traits<ReviewActions>;
