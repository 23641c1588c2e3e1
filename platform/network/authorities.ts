// Schools, firms and some virus scanners open what is encrypted on its way, and encrypt it anew. The system knows their
// authority, and so does every browser, but not Node.
import tls from 'node:tls';

const UNKNOWN = [
  'SELF_SIGNED_CERT_IN_CHAIN',
  'UNABLE_TO_GET_ISSUER_CERT',
  'UNABLE_TO_GET_ISSUER_CERT_LOCALLY',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
];
let trusted = false;

/** From now on, for all connections. False where the failure has another reason: mostly nobody has to read them. */
export function trustSystem(failure: unknown): boolean {
  if (!UNKNOWN.includes((failure as NodeJS.ErrnoException | undefined)?.code ?? '')) return false;
  if (!trusted) tls.setDefaultCACertificates([...tls.getCACertificates(), ...tls.getCACertificates('system')]);
  trusted = true;
  return true;
}
