// Which packages of the Control Room's own program may be offered: only what is named, measured and placed as it has to be.
import { MAKER_HOST } from '../build-settings.ts';
import type { ControlProgramCatalog, ControlProgramItem, PackageFile, PackageKind } from './downloads-actions.ts';

const ORIGIN = `https://${MAKER_HOST}`;
const PROTECTED = '/review.php/control-room-program/';
const RELEASES = `${ORIGIN}/control-room/releases/`;
const VERSION = /^(\d{1,5})\.(\d{1,5})\.(\d{1,5})$/;
/** From this version on, one signs in within the program itself. */
const SIGNS_IN = 200_002;

const NAMES: Readonly<Record<PackageKind, (version: string) => string>> = {
  installer: (version) => `Tivora-Control-Room-Setup-${version}.exe`,
  zip: (version) => `Tivora-Control-Room-${version}.zip`,
};

export function signsInByItself(version: string): boolean {
  const [, a, b, c] = VERSION.exec(version) ?? [];
  return a !== undefined && Number(a) * 1e10 + Number(b) * 1e5 + Number(c) >= SIGNS_IN;
}

export function safeFile(item: ControlProgramItem, kind: PackageKind): PackageFile | undefined {
  const { version, state } = item;
  const file = item[kind];
  if (!file || !VERSION.test(version) || !['prepared', 'published'].includes(state)) return undefined;
  const { name, bytes, sha256, url } = file;
  const isPlaced =
    url === `${PROTECTED}${version}/${kind}` || (state === 'published' && url === `${RELEASES}${version}/${name}`);
  const isWhole = Number.isSafeInteger(bytes) && bytes > 0 && /^[0-9a-f]{64}$/.test(sha256);
  return isPlaced && isWhole && name === NAMES[kind](version) ? file : undefined;
}

/** The way by which an installed program gets its updates. */
export function updateChannel(catalog: ControlProgramCatalog): 'protected' | 'public' | undefined {
  const { protectedUpdateFeed, protectedUpdateStatus, updateFeed } = catalog;
  if (protectedUpdateFeed === `${ORIGIN}${PROTECTED}channel.json` && protectedUpdateStatus === 'prepared') {
    return 'protected';
  }
  return updateFeed === `${RELEASES}channel.json` ? 'public' : undefined;
}
