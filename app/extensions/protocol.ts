// Which protocol this extension speaks, and which versions of a peer it takes.
import type { ProtocolMetadata } from '../shared/browsers/extension-messages.ts';
import { EXTENSION_PROTOCOL } from '../shared/browsers/extension-protocol.ts';
import { MAKER_HOST, PRODUCT_HOST } from '../shared/build-settings.ts';

const { protocolVersion: VERSION, capabilityVersion, capabilities } = EXTENSION_PROTOCOL;

export interface ProtocolFailure extends ProtocolMetadata {
  readonly ok: false;
  readonly errorCode: string;
  readonly error: string;
}

/** The keys of the failures' texts, by their codes. */
export const FAILURES: ReadonlyMap<unknown, string> = new Map([
  ['unsupported-protocol', 'protocolMismatch'],
  ['unsupported-route', 'unsupportedRoute'],
  ['public-target-required', 'publicTargetRequired'],
  ['invalid-request', 'requestInvalid'],
]);

const ORIGINS: readonly string[] = [`https://${PRODUCT_HOST}`, `https://${MAKER_HOST}`];
const RELEASE = String.raw`r/\d+\.\d+\.\d+/desktop/ui/index\.html`;
const PREVIEW = String.raw`preview/work-\d{4}-(?:r\d{1,4}|draft-\d{8}-\d{2})/`;
const WEB_APP = new RegExp(`^/app/(?:(?:index\\.html)?|(?:${PREVIEW}app/)?${RELEASE})$`);

/** Without a translator, failures carry the keys of their texts. */
export function createProtocol(translate: (key: string) => string = (key) => key) {
  const metadata = (): ProtocolMetadata => ({
    protocolVersion: VERSION,
    capabilityVersion,
    capabilities: [...capabilities],
  });
  return Object.freeze({
    VERSION,
    capabilities,
    metadata,
    /** A side that names no version is older than the versions, or speaks to us alone. */
    compatible: (version: unknown): boolean => version === undefined || version === 1 || version === VERSION,
    /** Whether an address is a page of the web app. */
    officialURL(address: string): boolean {
      const url = URL.parse(address);
      if (!url || url.username || url.password) return false;
      return ORIGINS.includes(url.origin) && WEB_APP.test(url.pathname);
    },
    failure: (errorCode: string): ProtocolFailure => ({
      ok: false,
      errorCode,
      error: translate(FAILURES.get(errorCode) ?? 'requestInvalid'),
      ...metadata(),
    }),
  });
}

export type Protocol = ReturnType<typeof createProtocol>;
