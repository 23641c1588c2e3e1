// The app's own rules for addresses, in their stricter form: what a browser holds is judged as it stands,
// and a private page never stands for its site's public home.
import { createLayerFor } from '../shared/second-layer.ts';
import { createTabSanitizer } from '../shared/tab-sanitizer.ts';
import { createClassifier } from '../shared/url-classifier.ts';
import { policy } from '../shared/url-privacy.ts';
import { createAddressRules } from '../shared/urls.ts';

const none = () => undefined;

export const { classifyURL } = createClassifier(policy, none);
export const sanitizeTab = createTabSanitizer(classifyURL, policy);
const rules = createAddressRules(classifyURL, () => false, none);
export const { canonicalize, roomFor, chatsFor, manualURL } = rules;
export const layerFor = createLayerFor(rules);
