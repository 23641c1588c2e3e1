// The app's own rules for addresses, in their stricter form: what a browser holds is judged as it stands,
// and a private page never stands for its site's public home.

import * as links from '../shared/addresses/share-target.ts';
import { createTabSanitizer } from '../shared/addresses/tab-sanitizer.ts';
import { createClassifier } from '../shared/addresses/url-classifier.ts';
import { policy } from '../shared/addresses/url-privacy.ts';
import { createAddressRules } from '../shared/addresses/urls.ts';
import { MAKER_BARE_HOST, MAKER_HOST } from '../shared/build-settings.ts';
import { createLayerFor } from '../shared/layers/second-layer.ts';

export { validServer } from '../shared/addresses/urls.ts';
export { MODULES } from '../shared/layers/second-layer.ts';

const none = () => undefined;

export const { classifyURL } = createClassifier(policy, none);
export const sanitizeTab = createTabSanitizer(classifyURL, policy);
const rules = createAddressRules(classifyURL, () => false, none);
export const { canonicalize, roomFor, chatsFor, manualURL } = rules;
export const layerFor = createLayerFor(rules);

/** Knows links to layers and conversations alone, and on the web only those of the maker's own site. */
export function parseTarget(raw: unknown): links.ShareTarget | null {
  const target = links.parseTarget(raw);
  if (!target || target.type === 'public-share') return null;
  const { protocol, hostname } = new URL(String(raw));
  return protocol === 'tivora:' || hostname === MAKER_HOST || hostname === MAKER_BARE_HOST ? target : null;
}

export function shareTarget(target: unknown): string {
  const link = new URL(links.shareTarget(target));
  link.hostname = MAKER_HOST;
  return link.href;
}
