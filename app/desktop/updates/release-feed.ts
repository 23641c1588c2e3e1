// Learns of new releases from one signed document. Nothing in it counts before its signature is good.
import type { KeyLike } from 'node:crypto';
import { type Fetch, HttpError, jsonOf, succeeded } from '../../../platform/network/client.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import { UserError } from '../../shared/user-error.ts';
import { signedPayload } from './signed-envelope.ts';

export const FEED = `https://${MAKER_HOST}/release.json`;
export const INSTALLER_LIMIT = 314_572_800;
const INSTALLER_LEAST = 1_000_000;
const FEED_LIMIT = 16_000;
const PAYLOAD_LIMIT = 12_000;
const TIMEOUT = 10_000;

/** The feed doesn't answer now, which says nothing about any update. */
export class FeedAway extends UserError {}

export interface UpdateItem {
  readonly schema: 1;
  readonly platform: 'win32';
  readonly arch: 'x64';
  readonly version: string;
  readonly build: number;
  readonly size: number;
  readonly sha256: string;
  readonly url: string;
}

export function verifyRelease(envelope: unknown, key: KeyLike, installedBuild = releaseInfo.build): UpdateItem {
  const { payload, signature } = fieldsOf(envelope);
  if (typeof payload !== 'string' || payload.length > PAYLOAD_LIMIT || typeof signature !== 'string') {
    throw new UserError('Ungültige Update-Metadaten.');
  }
  const bytes = signedPayload({ payload, signature }, key, PAYLOAD_LIMIT);
  if (!bytes) throw new UserError('Die Signatur des Updates ist ungültig.');
  const item: unknown = JSON.parse(bytes.toString('utf8'));
  if (!isUpdateItem(item) || item.build <= installedBuild) {
    throw new UserError('Dieses Update ist nicht für diese App geeignet oder ist nicht neuer.');
  }
  return item;
}

function isUpdateItem(value: unknown): value is UpdateItem {
  if (!isRecord(value)) return false;
  const { schema, platform, arch, version, build, size, sha256, url } = value;
  return (
    schema === 1 &&
    platform === 'win32' &&
    arch === 'x64' &&
    typeof version === 'string' &&
    /^\d+\.\d+\.\d+$/.test(version) &&
    Number.isSafeInteger(build) &&
    Number.isSafeInteger(size) &&
    Number(size) >= INSTALLER_LEAST &&
    Number(size) <= INSTALLER_LIMIT &&
    typeof sha256 === 'string' &&
    /^[0-9a-f]{64}$/.test(sha256) &&
    isInstallerAddress(url, version)
  );
}

function isInstallerAddress(raw: unknown, version: string): boolean {
  const url = new URL(String(raw));
  return (
    url.origin === `https://${MAKER_HOST}` &&
    !url.username &&
    !url.password &&
    !url.search &&
    !url.hash &&
    [`/Tivora-Setup-${version}.exe`, `/Brennquist-Setup-${version}.exe`].includes(url.pathname)
  );
}

/** The newest release, or nothing when this build is current. A feed that can't be trusted never means "current". */
export async function checkUpdate(
  fetch: Fetch,
  key: KeyLike,
  installedBuild = releaseInfo.build,
): Promise<UpdateItem | undefined> {
  const reply = await fetch({
    url: FEED,
    timeout: TIMEOUT,
    limit: FEED_LIMIT,
    headers: { 'Cache-Control': 'no-cache' },
  }).catch((error) => {
    if (error instanceof HttpError && error.problem === 'too-big') throw new UserError('Serverantwort zu groß.');
    throw new FeedAway('Update-Server ist momentan nicht erreichbar.', { cause: error });
  });
  if (!succeeded(reply)) {
    throw new FeedAway('Update-Server ist momentan nicht erreichbar.', { status: reply.status });
  }
  const item = verifyRelease(jsonOf(reply), key, -1);
  return item.build > installedBuild ? item : undefined;
}
