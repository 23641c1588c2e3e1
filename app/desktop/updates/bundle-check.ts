// Whether a received interface bundle may be shown: signed, for this core, newer, complete.
import type { KeyLike } from 'node:crypto';
import { sha256 } from '../../../platform/files/digest.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { BUNDLE_LIMITS, MAIN_PAGE, rendererPath } from '../../shared/updates/bundle-rules.ts';
import { UserError } from '../../shared/user-error.ts';
import { type SignedEnvelope, signedPayload } from './signed-envelope.ts';

export interface CheckedBundle {
  readonly revision: number;
  readonly files: ReadonlyMap<string, Buffer>;
}

export function validate(
  envelope: Partial<SignedEnvelope>,
  { key, core, floor }: { readonly key: KeyLike; readonly core: string; readonly floor: number },
): CheckedBundle {
  const bytes = signedPayload(envelope, key, BUNDLE_LIMITS.payload);
  if (!bytes) throw new UserError('Ungültige Oberflächensignatur.');
  const bundle: unknown = JSON.parse(bytes.toString('utf8'));
  if (
    !isRecord(bundle) ||
    bundle.schema !== 1 ||
    bundle.kind !== 'tivora-renderer' ||
    bundle.core !== core ||
    !Number.isSafeInteger(bundle.revision) ||
    Number(bundle.revision) <= floor
  ) {
    throw new UserError('Oberfläche passt nicht zum installierten Kern oder ist veraltet.');
  }
  const files = decodeFiles(fieldsOf(bundle.files));
  if (!files.has(MAIN_PAGE) || files.size > BUNDLE_LIMITS.count) throw new UserError('Oberfläche fehlt.');
  checkQrFiles(files);
  return { revision: Number(bundle.revision), files };
}

function decodeFiles(entries: Readonly<Record<string, unknown>>): Map<string, Buffer> {
  const files = new Map<string, Buffer>();
  let total = 0;
  for (const [path, entry] of Object.entries(entries)) {
    if (!rendererPath(path)) throw new UserError('Unzulässiger Oberflächenpfad.');
    const { data, size, sha256: digest } = fieldsOf(entry);
    const bytes = Buffer.from(String(data ?? ''), 'base64');
    total += bytes.length;
    if (total > BUNDLE_LIMITS.files || bytes.length !== size || sha256(bytes) !== digest) {
      throw new UserError('Oberflächenpaket unvollständig.');
    }
    files.set(path, bytes);
  }
  return files;
}

const QR_SCRIPT = 'desktop/ui/vendor/qrcode.js';
const QR_LICENCE = 'desktop/ui/vendor/qrcode.LICENSE.txt';
const QR_ORIGIN = 'desktop/ui/vendor/qrcode.provenance.json';

/** The foreign encoder comes with its licence and a record of where it is from, or not at all. */
function checkQrFiles(files: ReadonlyMap<string, Buffer>): void {
  const group = ['desktop/ui/admin-qr.js', QR_SCRIPT, QR_LICENCE, QR_ORIGIN];
  const present = group.filter((path) => files.has(path));
  if (present.length === 0) return;
  if (present.length < group.length) throw new UserError('QR-Oberflächenpaket unvollständig.');
  let origin: unknown;
  try {
    origin = JSON.parse(String(files.get(QR_ORIGIN)));
  } catch {
    throw new UserError('QR-Herkunftsnachweis ungültig.');
  }
  const entries: unknown = isRecord(origin) ? origin.files : undefined;
  for (const path of [QR_SCRIPT, QR_LICENCE]) {
    const file = files.get(path) ?? Buffer.alloc(0);
    const entry = Array.isArray(entries)
      ? entries.find((each) => isRecord(each) && each.localPath === path)
      : undefined;
    if (entry?.sha256 !== sha256(file) || entry?.bytes !== file.length) {
      throw new UserError('QR-Herkunftsnachweis passt nicht zum Oberflächenpaket.');
    }
  }
}
