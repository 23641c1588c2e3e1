// The picture that an authenticator app scans, drawn on the device itself: nobody else gets to see the secret in it.
import { encode } from 'uqr';
import { UserError } from '../../../../shared/user-error.ts';

const LONGEST = 2048;
const SIDE = 288;
/** How many modules of white stand around the code. */
const QUIET = 4;
const SMALLEST = 21;
const LARGEST = 177;

const WANTED: Readonly<Record<string, RegExp>> = {
  secret: /^[A-Z2-7]{16,128}$/,
  issuer: /^Tivora$/,
  algorithm: /^SHA1$/,
  digits: /^6$/,
  period: /^30$/,
};
const LABEL = /^Tivora:[^\0-\x1f\x7f]+$/;

const invalid = () =>
  UserError.of('Der Authenticator-Einrichtungscode ist ungültig. Bitte die Einrichtung erneut beginnen.');
const foreign = () =>
  UserError.of('Der Authenticator-Einrichtungscode passt nicht zu Tivora. Bitte die Einrichtung erneut beginnen.');

function labelOf({ pathname }: URL): string {
  try {
    return decodeURIComponent(pathname.replace(/^\//, ''));
  } catch {
    throw invalid();
  }
}

/** Refuses all addresses but those that our server makes for an authenticator. */
export function checkUri(uri: unknown): asserts uri is string {
  if (typeof uri !== 'string' || uri.length > LONGEST || !/^[!-~]+$/.test(uri)) throw invalid();
  const url = URL.parse(uri);
  if (!url) throw invalid();
  const label = labelOf(url);
  const names = [...url.searchParams.keys()].sort();
  const isOurs =
    url.protocol === 'otpauth:' &&
    url.host === 'totp' &&
    !url.username &&
    !url.password &&
    !uri.includes('#') &&
    LABEL.test(label) &&
    names.join() === Object.keys(WANTED).sort().join() &&
    Object.entries(WANTED).every(([name, form]) => form.test(url.searchParams.get(name) ?? ''));
  if (!isOurs) throw foreign();
}

function modulesOf(uri: string): boolean[][] {
  try {
    return encode(uri, { ecc: 'M', boostEcc: false, border: 0 }).data;
  } catch {
    throw UserError.of('Der QR-Code konnte nicht erzeugt werden. Bitte die Einrichtung erneut beginnen.');
  }
}

/** The size of a module and where the first one stands, in whole pixels: cameras read soft edges badly. */
export function placeOf(count: number): { readonly size: number; readonly start: number } {
  const size = Math.max(1, Math.floor(SIDE / (count + 2 * QUIET)));
  const start = Math.floor((SIDE - count * size) / 2);
  if (count < SMALLEST || count > LARGEST || start < QUIET * size) {
    throw UserError.of('Der QR-Code konnte nicht sicher dargestellt werden.');
  }
  return { size, start };
}

function render(uri: unknown): HTMLCanvasElement {
  checkUri(uri);
  const modules = modulesOf(uri);
  const { size, start } = placeOf(modules.length);
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { className: 'admin-authenticator-qr', width: SIDE, height: SIDE, role: 'img' });
  canvas.ariaLabel = 'QR-Code für Tivora in der Authenticator-App scannen';
  canvas.textContent = 'QR-Code zur Einrichtung von Tivora in deiner Authenticator-App.';
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) {
    throw UserError.of('Diese Ansicht kann den QR-Code nicht zeichnen. Bitte einen aktuellen Browser verwenden.');
  }
  context.imageSmoothingEnabled = false;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, SIDE, SIDE);
  context.fillStyle = '#000000';
  for (const [y, row] of modules.entries()) {
    for (const [x, dark] of row.entries()) if (dark) context.fillRect(start + x * size, start + y * size, size, size);
  }
  return canvas;
}

export const TivoraQr = Object.freeze({ render });
