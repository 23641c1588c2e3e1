// The maker's newest release: the signed word of it, and its installer, whole or from anywhere in it.
import { createReadStream, statSync } from 'node:fs';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { recordIn } from '../app/shared/is-record.ts';
import { versionLabel } from '../app/shared/updates/release-info.ts';
import type { Reply, Request } from './endpoint.ts';
import { ARCHIVE_MORE, installerArchive } from './installer-archive.ts';
import { sendPart } from './send-part.ts';

export interface Release {
  /** What `/release.json` says. */
  readonly feed: object;
  /** Files by their paths on the server. */
  readonly installers: Readonly<Record<string, string>>;
}

export interface Releases {
  /** The release takes the place of the one before. */
  publish(release: Release): void;
  readonly feed: object | undefined;
  answer(request: Request): Reply | undefined | Promise<Reply>;
  /** What the download page tells of the release. */
  newest(): Readonly<Record<'version' | 'size' | 'address', string>> | undefined;
}

function payloadOf(feed: object | undefined): Readonly<Record<string, unknown>> {
  const { payload } = recordIn(JSON.stringify(feed)) ?? {};
  return recordIn(Buffer.from(String(payload), 'base64').toString()) ?? {};
}

/** The app that a release feed names. */
export function appIn(
  feed: object | undefined,
): { readonly version: string; readonly build: string; readonly bytes: number } | undefined {
  const { version, build, size } = payloadOf(feed);
  if (typeof version !== 'string') return undefined;
  return { version: versionLabel(version, Number(build)), build: String(build), bytes: Number(size) };
}

export interface SignedInstaller {
  /** The version as it is built: "1.9.1". */
  readonly version: string;
  readonly build: string;
  readonly sha256: string;
  readonly file: string;
}

/** The installer of a release, and the checksum that is signed with it. */
export function installerOf({ feed, installers }: Release): SignedInstaller | undefined {
  const { version, build, sha256 } = payloadOf(feed);
  const [file] = Object.values(installers);
  return file === undefined
    ? undefined
    : { version: String(version), build: String(build), sha256: String(sha256), file };
}

export function createReleases(): Releases {
  let current: Release | undefined;
  return {
    get feed() {
      return current?.feed;
    },
    publish(release) {
      current = release;
    },
    newest() {
      const { version, build, size, url } = payloadOf(current?.feed);
      if (typeof url !== 'string') return undefined;
      return {
        version: versionLabel(String(version), Number(build)),
        size: String(Math.ceil(Number(size) / 1_000_000)),
        address: url,
      };
    },
    answer({ url, headers }) {
      if (url.pathname === '/release.json') return current && { body: current.feed };
      if (url.hostname === PRODUCT_HOST && url.pathname === '/Tivora-Installer.zip') {
        const [installer] = Object.values(current?.installers ?? {});
        return installer === undefined ? { status: 404, body: { ok: false } } : sendArchive(installer);
      }
      const file = current?.installers[url.pathname];
      return file === undefined ? undefined : sendInstaller(file, headers.range);
    },
  };
}

function sendArchive(file: string): Reply {
  const { size } = statSync(file);
  const headers = { 'Content-Type': 'application/zip', 'Content-Length': String(size + ARCHIVE_MORE) };
  return { headers, body: installerArchive(file, size) };
}

const sendInstaller = (file: string, range: string | undefined): Promise<Reply> =>
  sendPart({ size: statSync(file).size, range, headers: { 'Content-Type': 'application/octet-stream' } }, (part) =>
    createReadStream(file, part),
  );
