// What the extension's own pages, and its script in the web app's pages, ask of its worker.
import type { SiteActivity } from '../shared/browsers/site-activity.ts';

export type View = 'layer' | 'chat';

/** What the popup asks. Most answers are `ok`, or a failure with its reason. */
export type WorkerRequest =
  /** Somebody looks at the popup: no delay counts any more, and storage has to tell the truth. */
  | { readonly type: 'wake' }
  /** The pairing code is a new one. */
  | { readonly type: 'pair' }
  /** Only pages can tell Brave from Chrome. */
  | { readonly type: 'brave' }
  | { readonly type: 'visibility'; readonly tabId: number; readonly visible: boolean }
  /** What goes on at the page that the user looks at: answered with `Activity`. */
  | { readonly type: 'site-activity' }
  /** Opens the Second Layer or the chat of that page. */
  | { readonly type: 'open-target'; readonly view: View; readonly section?: string }
  | { readonly type: 'open-web-app' }
  /** Asks for the files that the app keeps, and is answered with their `version`. */
  | { readonly type: 'plugin-package' };

export type Refusal = 'consent' | 'paused' | 'hidden' | 'unsupported' | 'offline' | 'changed';

export type Activity =
  (SiteActivity & { readonly url: string; readonly title: string }) | { readonly ok: false; readonly reason: Refusal };

/** Hands on what a page of the web app wants. */
export interface PageRequest {
  readonly type: 'web-app';
  readonly action: PageAction;
  readonly tabId?: unknown;
  readonly visible?: unknown;
  readonly allowed?: unknown;
  readonly clientId?: unknown;
  readonly challenge?: unknown;
}

export const PAGE_ACTIONS = [
  'hello',
  'leave',
  'visibility',
  'presence-policy',
  'plugin-update',
  'account-login',
] as const;
export type PageAction = (typeof PAGE_ACTIONS)[number];
