// Keeps the newest installer among the downloads, as a reserve. It is only ever stored: nothing of it runs.
import { randomBytes, randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { entryAt } from '../../../platform/files/folders.ts';
import { freesParts } from '../../../platform/files/free-parts.ts';
import { openLongFile, removeFile } from '../../../platform/files/long-file.ts';
import { placeNew } from '../../../platform/files/place-new.ts';
import { HttpError, succeeded, type Transfer } from '../../../platform/network/client.ts';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { ARCHIVE_LIMIT, type ProvenArchive, verifyZip } from './archive-proof.ts';
import { cleanUpArchives } from './clean-up-updates.ts';
import { cancelDownload, writeAll } from './download.ts';
import { refuseFullDisk } from './download-file.ts';
import { isSameUpdate } from './install-latest.ts';
import type { UpdateItem } from './release-feed.ts';

const ARCHIVE = `https://${PRODUCT_HOST}/Tivora-Installer.zip`;
const TIMEOUT = 300_000;
const CLASHES = 3;

export interface ArchiveProof extends ProvenArchive {
  readonly fileName: string;
  /** The archive was there already. */
  readonly reused: boolean;
}

export interface ArchiveParts {
  /** Where the user's downloads go. */
  readonly directory: string;
  /** What is published at this moment, also when this app is as new. */
  latest(): Promise<UpdateItem | undefined>;
  readonly transfer: Transfer;
  readonly signal?: AbortSignal;
  /** How much of the disk is free, in bytes. */
  readonly free?: number;
}

export async function download({ directory, latest, transfer, signal, free }: ArchiveParts): Promise<ArchiveProof> {
  const item = await latest();
  if (!item) throw new Error('Die aktuelle Veröffentlichung ist nicht bestätigt.');
  if (entryAt(directory)?.kind !== 'folder') throw new Error('Der Downloadordner ist nicht sicher zugänglich.');
  await cleanUpArchives(directory);
  const fileName = `${nameOf(item)}.zip`;
  const archivePath = join(directory, fileName);
  if (entryAt(archivePath)?.kind === 'file') {
    const proof = await verifyZip(archivePath, item).catch(() => undefined);
    // Any other file with that name is somebody's own.
    if (proof) return { ...proof, fileName, reused: true };
  }
  refuseFullDisk(directory, item.size, free);
  const temporary = join(directory, `.tivora-installer-${randomUUID()}.part`);
  try {
    await load(temporary, transfer, signal);
    const proof = await verifyZip(temporary, item);
    if (!isSameUpdate(await latest(), item)) {
      throw new Error(
        'Während des Downloads wurde eine neue Version veröffentlicht. Bitte das neueste Archiv erneut laden.',
      );
    }
    return { ...proof, fileName: await place(temporary, directory, item), reused: false };
  } finally {
    await removeFile(temporary).catch(() => {});
  }
}

const nameOf = ({ version, build }: UpdateItem) => `Tivora-Installer-${version}-${build}`;

/** Writes the archive to the disk as it comes: it is too long for the memory. */
async function load(path: string, transfer: Transfer, signal?: AbortSignal): Promise<void> {
  const answer = await transfer({
    url: ARCHIVE,
    timeout: TIMEOUT,
    limit: ARCHIVE_LIMIT,
    headers: { 'Cache-Control': 'no-cache' },
    ...(signal && { signal }),
  });
  const { file } = await openLongFile(path, 'create').catch((error) => {
    cancelDownload(answer);
    throw error;
  });
  try {
    if (!succeeded(answer)) throw new Error('Das aktuelle Installationsarchiv ist momentan nicht erreichbar.');
    if (Number(answer.headers['content-length']) > ARCHIVE_LIMIT) throw new HttpError('too-big');
    const free = freesParts();
    let position = 0;
    for await (const part of answer.parts) {
      await writeAll(file, part, position);
      position += part.length;
      free(part.length);
    }
    await file.sync();
  } catch (error) {
    if (error instanceof HttpError && error.problem === 'too-big') {
      throw new Error('Das Installationsarchiv ist zu groß.', { cause: error });
    }
    throw error;
  } finally {
    cancelDownload(answer);
    await file.close();
  }
}

/** Gives the archive its name, or a longer one if something has that already. */
async function place(temporary: string, directory: string, item: UpdateItem): Promise<string> {
  for (let clash = 0; clash < CLASHES; clash++) {
    const fileName = `${nameOf(item)}${clash === 0 ? '' : `-${randomBytes(4).toString('hex')}`}.zip`;
    const path = join(directory, fileName);
    const how = await placeNew(temporary, path);
    if (how === 'copied') {
      await verifyZip(path, item).catch(async () => {
        await removeFile(path);
        throw new Error('Gespeichertes Archiv ist nicht vollständig.');
      });
    }
    if (how) return fileName;
  }
  throw new Error(`No name is free for ${nameOf(item)}`);
}
