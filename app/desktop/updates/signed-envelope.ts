// The signed container of the release feed and of interface bundles.
import { type KeyLike, verify } from 'node:crypto';

export interface SignedEnvelope {
  /** Base64 of a JSON document. */
  readonly payload: string;
  /** Base64 of the signature over the document's bytes. */
  readonly signature: string;
}

/** The document's bytes, when the signature is good. The key's kind brings its own way of signing. */
export function signedPayload(envelope: Partial<SignedEnvelope>, key: KeyLike, limit: number): Buffer | undefined {
  const payload = Buffer.from(String(envelope.payload ?? ''), 'base64');
  const signature = Buffer.from(String(envelope.signature ?? ''), 'base64');
  if (payload.length > limit) return undefined;
  try {
    return verify(null, payload, key, signature) ? payload : undefined;
  } catch {
    return undefined;
  }
}
