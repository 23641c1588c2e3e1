// What our extension speaks, as it tells the app, and operators read before they hand it to a store.
import type { ProtocolMetadata } from './extension-messages.ts';

/** With this code, the extension closes a connection on which nothing comes any more, and soon opens another. */
export const GAVE_UP = 4000;

export const EXTENSION_PROTOCOL: ProtocolMetadata = Object.freeze({
  protocolVersion: 2,
  capabilityVersion: 1,
  capabilities: Object.freeze([
    'public-tabs-v2',
    'visibility-v1',
    'follow-focus-v1',
    'web-bridge-v2',
    'web-hub-v1',
    'account-handoff-v1',
    'page-hints-v1',
    'privacy-url-v1',
    'ui-locales-v1',
    'typed-errors-v1',
  ]),
});
