// What happens between the page and the device: the browser asks the device for a signature, and the device its owner.
// Browsers let only the product's own web host do that. Bytes travel as base64url.
import type { PasskeyAnswer } from '../../shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;

export const supportedHost = (): boolean => location.origin === ORIGIN;

export const available = (): boolean =>
  supportedHost() &&
  isSecureContext &&
  typeof PublicKeyCredential === 'function' &&
  typeof navigator.credentials?.create === 'function' &&
  typeof navigator.credentials.get === 'function';

export const aborted = (): DOMException => new DOMException('Credential request cancelled', 'AbortError');

/** What the device answers. Fails with what the browser says, or when it gives nothing. */
export async function answerOf(
  act: 'get' | 'create',
  question: object,
  signal?: AbortSignal,
): Promise<PasskeyAnswer['credential']> {
  const publicKey = optionsIn(act, question as WireOptions);
  if (signal?.aborted) throw aborted();
  const options = { publicKey, ...(signal ? { signal } : {}) } as CredentialRequestOptions & CredentialCreationOptions;
  const credential = await navigator.credentials[act](options);
  if (signal?.aborted) throw aborted();
  if (!credential) throw new Error('PASSKEY_NOT_RETURNED');
  return toWire(credential as PublicKeyCredential);
}

interface WireOptions {
  readonly challenge: string;
  readonly user?: { readonly id: string };
  readonly excludeCredentials?: readonly { readonly id: string }[];
  readonly allowCredentials?: readonly { readonly id: string }[];
}

/** Newer browsers read and write the standard's JSON form themselves. */
function optionsIn(act: 'get' | 'create', wire: WireOptions): object {
  const own = PublicKeyCredential;
  if (typeof own.parseRequestOptionsFromJSON === 'function') {
    return act === 'get'
      ? own.parseRequestOptionsFromJSON(wire as never)
      : own.parseCreationOptionsFromJSON(wire as never);
  }
  const withBytes = ({ id, ...rest }: { readonly id: string }) => ({ ...rest, id: bytesOf(id) });
  return {
    ...wire,
    challenge: bytesOf(wire.challenge),
    ...(wire.user ? { user: withBytes(wire.user) } : {}),
    ...(wire.excludeCredentials ? { excludeCredentials: wire.excludeCredentials.map(withBytes) } : {}),
    ...(wire.allowCredentials ? { allowCredentials: wire.allowCredentials.map(withBytes) } : {}),
  };
}

function toWire(credential: PublicKeyCredential): PasskeyAnswer['credential'] {
  if (typeof credential.toJSON === 'function') return credential.toJSON() as PasskeyAnswer['credential'];
  const response = credential.response as AuthenticatorAttestationResponse & AuthenticatorAssertionResponse;
  const parts = (['clientDataJSON', 'attestationObject', 'authenticatorData', 'signature', 'userHandle'] as const)
    .filter((name) => response[name])
    .map((name) => [name, textOf(response[name] as ArrayBuffer)]);
  const { id, type, rawId } = credential;
  const wire = {
    id,
    type,
    rawId: textOf(rawId),
    response: {
      ...Object.fromEntries(parts),
      ...(response.attestationObject ? { transports: response.getTransports?.() ?? [] } : {}),
    },
    clientExtensionResults: credential.getClientExtensionResults(),
  };
  return wire;
}

const bytesOf = (text: string): Uint8Array =>
  Uint8Array.from(atob(text.replaceAll('-', '+').replaceAll('_', '/')), (letter) => letter.charCodeAt(0));

const textOf = (bytes: ArrayBuffer): string =>
  btoa(String.fromCharCode(...new Uint8Array(bytes)))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replace(/=+$/, '');
