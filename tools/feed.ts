// What the maker signs: which release is the newest, and interface bundles. The key pair is made at the first
// start; the app gets the public half with its pages.
import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject, sign } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { SignedEnvelope } from '../app/desktop/updates/signed-envelope.ts';
import { MAKER_HOST } from '../app/shared/build-settings.ts';
import { releaseInfo } from '../app/shared/updates/release-info.ts';
import { sha256 } from '../platform/files/digest.ts';
import { ensureFolder } from '../platform/files/folders.ts';
import { writeFileSafely } from '../platform/files/safe-write.ts';
import type { Release } from '../product-server/releases.ts';

/** The key's folder isn't in the checkout: a copy or a package of that must not hand out the key. */
const KEYS = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'tivora-feeds');

export function feedKey(folder = KEYS): KeyObject {
  const file = join(folder, 'feed-key.pem');
  if (!existsSync(file)) {
    ensureFolder(folder);
    const { privateKey } = generateKeyPairSync('ed25519');
    writeFileSafely(file, privateKey.export({ type: 'pkcs8', format: 'pem' }));
  }
  return createPrivateKey(readFileSync(file));
}

/** Lets an app with these pages trust what the key signs. */
export const trustFeeds = (pages: string, key: KeyObject): void =>
  writeFileSync(join(pages, 'update-public-key.pem'), createPublicKey(key).export({ type: 'spki', format: 'pem' }));

function seal(document: object, key: KeyObject): SignedEnvelope {
  const payload = Buffer.from(JSON.stringify(document));
  return { payload: payload.toString('base64'), signature: sign(null, payload, key).toString('base64') };
}

interface Named {
  readonly version: string;
  readonly build: number;
}

/** Names the running build as the newest. */
export const releaseFeed = (
  key: KeyObject,
  { version, build }: Named = releaseInfo,
  { size, sha256: digest } = { size: 100_000_000, sha256: '0'.repeat(64) },
): SignedEnvelope =>
  seal(
    {
      schema: 1,
      platform: 'win32',
      arch: 'x64',
      version,
      build,
      size,
      sha256: digest,
      url: `https://${MAKER_HOST}/Tivora-Setup-${version}.exe`,
    },
    key,
  );

/** An installer and the signed word of it, as the product server publishes them. */
export function releaseOf(installer: string, key: KeyObject, named: Named): Release {
  const bytes = readFileSync(installer);
  return {
    feed: releaseFeed(key, named, { size: bytes.length, sha256: sha256(bytes) }),
    installers: { [`/Tivora-Setup-${named.version}.exe`]: installer },
  };
}

export function interfaceFeed(pages: string, revision: number, key: KeyObject): SignedEnvelope {
  const names = readdirSync(pages, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.pem'))
    .map((entry) => join(entry.parentPath, entry.name));
  const files = Object.fromEntries(
    names.map((name) => {
      const bytes = readFileSync(name);
      const path = name.slice(pages.length + 1).replaceAll('\\', '/');
      return [path, { data: bytes.toString('base64'), size: bytes.length, sha256: sha256(bytes) }];
    }),
  );
  return seal({ schema: 1, kind: 'tivora-renderer', core: releaseInfo.technicalVersion, revision, files }, key);
}
