// Whether a web address may appear in public: the one place that judges, for rooms, sidebars, reports and shares.
import { createTabSanitizer } from './tab-sanitizer.ts';
import { createClassifier, type Policy } from './url-classifier.ts';
import shipped from './url-privacy-policy.json' with { type: 'json' };

export type { ProtectedTabPlaceholder, PublicTab, SanitizedTab, TabId, TabInput } from './tab-sanitizer.ts';
export type { PrivacyReason, UrlPrivacyDecision } from './url-classifier.ts';

export const policy: Policy = shipped;
export const { classifyURL, publicHome } = createClassifier(policy);
export const sanitizeTab = createTabSanitizer(classifyURL, policy);
