// Copies of the last published apps, so that operators find them when the maker has long moved on. A version counts
// once its copy is proven; if the server is killed before that, the next publication begins anew.
import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { PackageKind } from '../../app/shared/console/downloads-actions.ts';
import { createSerialQueue } from '../../app/shared/serial-queue.ts';
import { ensureFolder, entryAt, namesIn } from '../../platform/files/folders.ts';
import { ReadError, readRegularFile } from '../../platform/files/read-regular.ts';
import { removePatiently, writeFileSafely } from '../../platform/files/safe-write.ts';
import { runInThread } from '../../platform/system/thread.ts';
import type { Ground } from '../endpoint.ts';
import { installerArchive } from '../installer-archive.ts';
import type { SignedInstaller } from '../releases.ts';
import type { InstallerProof, KeepInstaller } from './keep-installer.ts';

export interface KeptApp extends InstallerProof {
  readonly version: string;
  readonly build: string;
  /** In milliseconds. */
  readonly published: number;
}

export interface PublishedApps {
  /** Comes back once the copy is kept. Whatever goes wrong, the earlier ones stay. */
  publish(installer: SignedInstaller): Promise<void>;
  /** The newest app comes first. */
  list(): readonly KeptApp[];
  /** What was published last since this start. */
  readonly latest: Pick<SignedInstaller, 'build'> | undefined;
  /**
   * Whether the copy is whole, as far as is known: its length is right, and nobody who fetched it found anything else
   * wrong.
   */
  isWhole(app: KeptApp): boolean;
  /** Reads an app. It breaks off before its end when the copy is no longer what it was. */
  read(app: KeptApp, kind: PackageKind): Readable;
}

const MOST = 3;
const LIST = 'list.json';
const LIST_LIMIT = 65_536;

export function openPublishedApps({ folder, clock }: Pick<Ground, 'folder' | 'clock'>): PublishedApps {
  const place = join(folder, 'published-apps');
  const pathOf = ({ version, build }: Pick<KeptApp, 'version' | 'build'>) => join(place, `${version}-${build}.exe`);
  let list = readList(join(place, LIST));
  let latest: SignedInstaller | undefined;
  const inTurn = createSerialQueue();

  const damaged = new Set<KeptApp>();
  const isWhole = (app: KeptApp) => !damaged.has(app) && entryAt(pathOf(app))?.size === app.installer.bytes;

  async function keep({ version, build, sha256, file }: SignedInstaller): Promise<void> {
    const [newest] = list;
    const publishedApp = list.find(
      (app) => app.build === build && app.version === version && app.installer.sha256 === sha256,
    );
    // Each start of the server publishes the same app once more.
    if (publishedApp && publishedApp === newest && isWhole(publishedApp)) return;
    ensureFolder(place);
    const job: KeepInstaller = { from: file, to: pathOf({ version, build }), sha256 };
    const proof = await runInThread<InstallerProof, never>(
      new URL('./keep-installer.ts', import.meta.url),
      job,
      () => {},
    );
    const published = publishedApp && publishedApp === newest ? publishedApp.published : clock.now();
    list = [{ version, build, published, ...proof }, ...list.filter((app) => app.version !== version)].slice(0, MOST);
    writeFileSafely(join(place, LIST), JSON.stringify(list));
    const kept = new Set([LIST, ...list.map((app) => pathOf(app).slice(place.length + 1))]);
    for (const name of namesIn(place)) if (!kept.has(name)) removePatiently(join(place, name));
  }

  return {
    list: () => list,
    get latest() {
      return latest;
    },
    isWhole,
    publish(installer) {
      latest = installer;
      return inTurn(() => keep(installer));
    },
    read(app, kind) {
      const path = pathOf(app);
      const parts = kind === 'zip' ? installerArchive(path, app.installer.bytes) : createReadStream(path);
      return Readable.from(proven(parts, app[kind].sha256, () => damaged.add(app)));
    },
  };
}

function readList(path: string): readonly KeptApp[] {
  try {
    return JSON.parse(String(readRegularFile(path, LIST_LIMIT)));
  } catch (error) {
    if (error instanceof ReadError && error.problem === 'missing') return [];
    throw error;
  }
}

/** Passes on the parts. The last one waits until all of them are proven. */
async function* proven(parts: AsyncIterable<Buffer>, sha256: string, damaged: () => void) {
  const digest = createHash('sha256');
  let last: Buffer | undefined;
  for await (const part of parts) {
    if (last) yield last;
    digest.update(part);
    last = part;
  }
  if (digest.digest('hex') !== sha256) {
    damaged();
    throw new Error('The copy of a published app has changed');
  }
  if (last) yield last;
}
