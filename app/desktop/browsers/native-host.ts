// The small program that a browser starts so that our extension needn't be paired by hand. It runs without the app,
// answers one question with the pairing token, or with a refusal, and ends. It never says why it refuses.
import { join, resolve } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { InspectProcess } from '../../../platform/system/processes.ts';
import type { System } from '../../../platform/system/system.ts';
import { timers } from '../../../platform/time/timers.ts';
import shipped from '../../shared/browsers/browser-stores.json' with { type: 'json' };
import { normalizePairing } from '../../shared/browsers/pairing.ts';
import { FIREFOX_ID, NATIVE_HOST } from '../../shared/build-settings.ts';
import { recordIn } from '../../shared/is-record.ts';
import { unsealValue } from '../settings/encrypted-value.ts';
import { pairingSecrets } from '../settings/pairing-secrets.ts';
import { nativeDirectory } from '../settings/profile-folder.ts';
import { SETTINGS_LIMIT } from '../settings/settings-store.ts';

export const NAME = NATIVE_HOST;
export const FIREFOX = FIREFOX_ID;
export const FOLDER = 'NativeMessaging';

const TIMEOUT = 5000;
const HEADER = 4;
const LONGEST = 2048;

interface Catalogue {
  readonly chromeExtensionId: string | null;
  readonly edgeExtensionId: string | null;
}

/** The extension's ids in browsers of the Chromium family. */
export const ids = ({ chromeExtensionId, edgeExtensionId }: Catalogue = shipped): string[] =>
  [chromeExtensionId, edgeExtensionId].filter((id) => id !== null && /^[a-p]{32}$/.test(id)) as string[];

/** Chromium browsers name the extension's origin, Firefox its id and the manifest that led here. */
export function authorized(args: readonly string[], folder: string, catalogue?: Catalogue): boolean {
  if (ids(catalogue).some((id) => args.includes(`chrome-extension://${id}/`))) return true;
  const manifest = join(resolve(folder), 'firefox.json').toLowerCase();
  return args.includes(FIREFOX) && args.some((arg) => resolve(arg).toLowerCase() === manifest);
}

/** Takes what arrives, piece by piece, until the one request is there: `true` when it is exactly that. */
export function decoder(decided: (valid: boolean) => void): (chunk: Uint8Array) => void {
  let receivedBytes: Buffer<ArrayBufferLike> = Buffer.alloc(0);
  let done = false;
  const decide = (valid: boolean) => {
    done = true;
    decided(valid);
  };
  return (chunk) => {
    if (done) return;
    if (receivedBytes.length + chunk.length > HEADER + LONGEST) return decide(false);
    receivedBytes = Buffer.concat([receivedBytes, chunk]);
    if (receivedBytes.length < HEADER) return;
    const length = receivedBytes.readUInt32LE(0);
    if (length < 2 || length > LONGEST) decide(false);
    else if (receivedBytes.length >= HEADER + length) {
      const request = recordIn(receivedBytes.toString('utf8', HEADER));
      const exact = receivedBytes.length === HEADER + length && request?.type === 'pair';
      decide(exact && Object.keys(request).length === 1);
    }
  };
}

export function frame(value: object): Buffer {
  const body = Buffer.from(JSON.stringify(value));
  const header = Buffer.alloc(HEADER);
  header.writeUInt32LE(body.length);
  return Buffer.concat([header, body]);
}

function readToken(profile: string, { secrets }: Pick<System, 'secrets'>): string | undefined {
  const settings = recordIn(readRegularFile(join(profile, 'settings.json'), SETTINGS_LIMIT).toString('utf8'));
  return normalizePairing(unsealValue(pairingSecrets(profile, secrets), settings?.pairingToken));
}

export interface HostInput {
  readonly args: readonly string[];
  /** The profile that this host was registered for. */
  readonly profile: string | undefined;
  readonly input: AsyncIterable<Uint8Array>;
  readonly system: Pick<System, 'secrets' | 'folders'>;
  readonly inspect: InspectProcess;
}

/** Gives the answer for the browser. */
export async function serve(hostInput: HostInput): Promise<object> {
  const refusedReply = { ok: false };
  try {
    const profile = nativeDirectory(hostInput.system.folders().appData, hostInput.profile, hostInput.inspect);
    if (!authorized(hostInput.args, join(profile, FOLDER)) || !(await asks(hostInput.input))) return refusedReply;
    const token = readToken(profile, hostInput.system);
    return token ? { ok: true, token } : refusedReply;
  } catch {
    return refusedReply;
  }
}

function asks(input: AsyncIterable<Uint8Array>): Promise<boolean> {
  return new Promise((done, fail) => {
    const cancelTimeout = timers.after(TIMEOUT, () => done(false));
    const take = decoder((valid) => {
      cancelTimeout();
      done(valid);
    });
    const readAll = async () => {
      for await (const chunk of input) take(chunk);
      done(false);
    };
    readAll().catch(fail);
  });
}
