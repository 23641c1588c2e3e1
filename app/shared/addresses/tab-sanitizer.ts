// The only form in which a browser tab travels or is stored.
import { anyOf } from './address-text.ts';
import type { Classifier, Policy, PrivacyReason } from './url-classifier.ts';

export type TabId = string | number;

/** A tab as a browser reports it. Whatever else it carries is left behind. */
export interface TabInput {
  readonly id?: TabId | undefined;
  readonly url?: unknown;
  readonly title?: unknown;
  readonly active?: unknown;
  readonly visible?: unknown;
  readonly incognito?: unknown;
  readonly privacyRestricted?: unknown;
  readonly publicHomeProjection?: unknown;
}

interface Tab {
  /** Old extensions send none. */
  readonly id?: TabId | undefined;
  readonly url: string;
  readonly title: string;
  readonly active: boolean;
  readonly visible: boolean;
}

export interface PublicTab extends Tab {
  readonly privacyRestricted: false;
  /** Stands for the public home of a private tab's site, and for no real tab. */
  readonly publicHomeProjection?: true;
}

export interface ProtectedTabPlaceholder extends Tab {
  readonly visible: false;
  readonly privacyRestricted: true;
  readonly privacyReason: PrivacyReason | 'protected-placeholder';
}

export type SanitizedTab = PublicTab | ProtectedTabPlaceholder;

const LONGEST_TITLE = 200;
/** No identifier is longer than this. */
const LONGEST_WORD = 400;

export function createTabSanitizer(classify: Classifier['classifyURL'], rules: Policy) {
  const sensitive = anyOf(rules.sensitiveValuePatterns);

  return function sanitizeTab(tab: TabInput | null | undefined): SanitizedTab | null {
    if (!tab || tab.incognito || typeof tab.url !== 'string') return null;
    const decision = classify(tab.url);
    if (decision.url === null || decision.publicHome === null) return null;
    const active = Boolean(tab.active);
    if (tab.privacyRestricted === true || !decision.allowed) {
      return {
        id: tab.id,
        url: decision.publicHome,
        title: `Geschützter Bereich · ${new URL(decision.publicHome).hostname}`,
        active,
        visible: false,
        privacyRestricted: true,
        privacyReason: decision.allowed ? 'protected-placeholder' : decision.reason,
      };
    }
    const printable = (typeof tab.title === 'string' ? tab.title : '')
      .slice(0, LONGEST_TITLE + LONGEST_WORD)
      .replace(/[\u0000-\u001f\u007f]/g, ' ');
    // Half an emoji at the cut would make the whole message unreadable for strict JSON readers.
    const title = printable.slice(0, LONGEST_TITLE).replace(/[\ud800-\udbff]$/, '');
    // Half an address gives its owner away as well, so the word at the cut is judged whole. What follows it is gone.
    const wordEnd = printable.slice(LONGEST_TITLE - 1).search(/\s|$/);
    const judged = printable.slice(0, LONGEST_TITLE - 1 + wordEnd);
    return {
      id: tab.id,
      url: decision.url,
      title: title && !sensitive.test(judged) ? title : new URL(decision.url).hostname,
      active,
      visible: tab.visible !== false,
      privacyRestricted: false,
    };
  };
}
