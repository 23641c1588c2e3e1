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

/**
 * Trusts the system's authorities from now on, for all connections. It happens only after such a failure, because most
 * machines never need them and reading them takes time. False when the failure has another reason.
 */
export function trustSystem(failure: unknown): boolean {
  if (!UNKNOWN.includes((failure as NodeJS.ErrnoException | undefined)?.code ?? '')) return false;
  if (!trusted) tls.setDefaultCACertificates([...tls.getCACertificates(), ...tls.getCACertificates('system')]);
  trusted = true;
  return true;
}
