// The extension's builds, packed as the stores take them. The same build always gives the same bytes, and each package
// stays under its version and checksum: what was once handed in can be compared with what is handed in next.
import { readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import type { Platform } from '../../app/shared/browsers/extension-messages.ts';
import { recordIn } from '../../app/shared/is-record.ts';
import { sha256 } from '../../platform/files/digest.ts';
import { makeFolder, moveFile } from '../../platform/files/long-file.ts';
import { zip } from '../zip.ts';

export interface ExtensionPackage {
  readonly platform: Platform;
  readonly version: string;
  /** The checksum of the package when it was packed. */
  readonly sha256: string;
  readonly bytes: number;
}

export interface ExtensionPackages {
  /** The build as it is now; nothing where nobody has built any. */
  prepared(platform: Platform): Promise<ExtensionPackage | undefined>;
  /** Gives all packages that were ever prepared, the newest first; very old ones go. */
  kept(): Promise<readonly ExtensionPackage[]>;
  /** Gives nothing when the package's bytes are no longer what they were. */
  read(wanted: ExtensionPackage): Promise<Buffer | undefined>;
}

const NAME = /^(chromium|firefox)-(\d+(?:\.\d+)*)-([0-9a-f]{64})\.zip$/;
const MOST = 200;

const nameOf = ({ platform, version, sha256 }: ExtensionPackage) => `${platform}-${version}-${sha256}.zip`;
const undefinedIfMissing = (error: NodeJS.ErrnoException) => {
  if (error.code !== 'ENOENT') throw error;
  return undefined;
};

async function filesIn(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(undefinedIfMissing);
  const files = (entries ?? [])
    .filter((entry) => entry.isFile())
    .map(async ({ parentPath, name }) => {
      const path = join(parentPath, name);
      const { size = 0, mtimeMs } = (await stat(path).catch(undefinedIfMissing)) ?? {};
      const place = path.slice(folder.length + 1).replaceAll('\\', '/');
      // A file that was being written has another name by now.
      return mtimeMs === undefined ? [] : [{ path, name: place, size, mtimeMs }];
    });
  return (await Promise.all(files)).flat();
}

/** `builds` has a folder for each platform. */
export function openExtensionPackages(folder: string, builds: string | undefined): ExtensionPackages {
  const place = join(folder, 'extension-packages');
  const packedByPlatform = new Map<
    Platform,
    { readonly look: string; readonly made: Promise<ExtensionPackage | undefined> }
  >();

  async function storedPackages() {
    const found = (await filesIn(place)).sort((one, other) => other.mtimeMs - one.mtimeMs);
    return found.flatMap(({ name, size: bytes }) => {
      const [, platform, version = '', sha256 = ''] = NAME.exec(name) ?? [];
      return platform ? [{ platform: platform as Platform, version, sha256, bytes }] : [];
    });
  }

  async function pack(platform: Platform, files: Awaited<ReturnType<typeof filesIn>>) {
    const entries = await Promise.all(
      files.map(async ({ name, path }) => {
        const bytes = await readFile(path);
        return { name, size: bytes.length, bytes, read: () => [bytes] };
      }),
    );
    const manifest = entries.find(({ name }) => name === 'manifest.json')?.bytes;
    const { version } = recordIn(String(manifest)) ?? {};
    if (typeof version !== 'string') return undefined;
    const archive = await buffer(zip(entries));
    const made = { platform, version, sha256: sha256(archive), bytes: archive.length };
    await makeFolder(place);
    // Anyone who reads the package meanwhile has the old one whole.
    const target = join(place, nameOf(made));
    await writeFile(`${target}.part`, archive, { flush: true });
    await moveFile(`${target}.part`, target);
    for (const old of (await storedPackages()).slice(MOST)) await rm(join(place, nameOf(old)), { force: true });
    return made;
  }

  return {
    kept: storedPackages,
    async prepared(platform) {
      if (builds === undefined) return undefined;
      const files = await filesIn(join(builds, platform));
      const look = files.map(({ name, size, mtimeMs }) => `${name} ${size} ${mtimeMs}`).join('\n');
      const known = packedByPlatform.get(platform);
      if (known?.look === look) return known.made;
      const made = pack(platform, files);
      packedByPlatform.set(platform, { look, made });
      // The build may only just have been under way: the next request tries again.
      made.catch(() => packedByPlatform.delete(platform));
      return made;
    },
    async read(wanted) {
      const bytes = await readFile(join(place, nameOf(wanted))).catch(undefinedIfMissing);
      // Somebody cleared the disk: as long as the build is there, it is packed once more.
      if (!bytes) packedByPlatform.delete(wanted.platform);
      return bytes && sha256(bytes) === wanted.sha256 ? bytes : undefined;
    },
  };
}
