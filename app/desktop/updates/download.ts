// Loads an installer and proves it. What arrived before a connection broke is kept and read again: only bytes that
// went through the hash count, and only a file whose hash is the signed one gets the installer's name.
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { freesParts } from '../../../platform/files/free-parts.ts';
import { type LongFile, removeFile } from '../../../platform/files/long-file.ts';
import { HttpError, type HttpStream, type Transfer } from '../../../platform/network/client.ts';
import { UserError } from '../../shared/user-error.ts';
import {
  downloadStat,
  hashDownload,
  installerName,
  LastingError,
  moveDownloadFile,
  openDownloadFile,
  openUpdateFolder,
  partialName,
  refuseFullDisk,
} from './download-file.ts';
import { INSTALLER_LIMIT, type UpdateItem } from './release-feed.ts';

const TIMEOUT = 300_000;
/** How many bytes have to arrive within that time. A server that gives fewer would hold all updates up for weeks. */
const LEAST = 500_000;

export interface DownloadStatus {
  readonly phase: 'connecting' | 'downloading' | 'verifying' | 'ready';
  readonly bytesDone: number;
  readonly bytesTotal: number;
  /** 100 only once the installer is proven. */
  readonly percent: number;
}

export interface DownloadParts {
  readonly transfer: Transfer;
  readonly signal?: AbortSignal;
  /** Asked each time before a slow download goes on: there may be another release by now. */
  isNewest?(): Promise<boolean>;
  /** How much of the disk is free, in bytes. */
  readonly free?: number;
  onStatus?(status: DownloadStatus): void;
}

type Item = Pick<UpdateItem, 'version' | 'size' | 'sha256' | 'url'>;
type Paths = Readonly<Record<'partial' | 'target', string>>;
type Report = (phase: DownloadStatus['phase'], bytesDone: number) => void;

/** Gives the path of the proven installer. */
export async function downloadUpdate(item: Item, folder: string, parts: DownloadParts): Promise<string> {
  const { version, size, sha256 } = item;
  const isNamed = /^\d+\.\d+\.\d+$/.test(version) && /^[0-9a-f]{64}$/.test(sha256);
  if (!isNamed || !Number.isSafeInteger(size) || size <= 0 || size > INSTALLER_LIMIT) {
    throw new UserError('Ungültige Dateidaten für das Update.');
  }
  const report: Report = (phase, bytesDone) => {
    const percent = phase === 'ready' ? 100 : Math.min(99, Math.floor((bytesDone * 100) / size));
    parts.onStatus?.({ phase, bytesDone, bytesTotal: size, percent });
  };
  await openUpdateFolder(folder);
  const target = join(folder, installerName(item));
  if (!(await isProven(target, item, report))) {
    const partial = join(folder, partialName(item));
    const begun = await downloadStat(partial);
    if (begun && begun.size > size) await removeFile(partial);
    refuseFullDisk(folder, size - Math.min(begun?.size ?? 0, size), parts.free);
    let damaged = 0;
    for (;;) {
      const outcome = await pass(item, { partial, target }, parts, report);
      if (outcome === 'proven') break;
      if (outcome === 'slow') {
        if (parts.isNewest && !(await parts.isNewest())) throw interruptedError();
      } else if (outcome === 'wrong' || damaged++ > 0) {
        throw new LastingError('installer', 'Die Update-Prüfsumme stimmt nicht. Die Datei wird nicht ausgeführt.');
      }
    }
  }
  report('ready', size);
  return target;
}

const interruptedError = () => new UserError('Der Update-Download wurde unterbrochen. Er kann fortgesetzt werden.');

async function isProven(target: string, { size, sha256 }: Item, report: Report): Promise<boolean> {
  const look = await downloadStat(target);
  if (look?.size !== size) return false;
  const file = await openDownloadFile(target, look, 'read');
  try {
    report('verifying', 0);
    const hash = createHash('sha256');
    await hashDownload(file, size, hash, (done) => report('verifying', done));
    return hash.digest('hex') === sha256;
  } finally {
    await file.close();
  }
}

/** Slow: the time was over while bytes still came. Damaged: what lay there before may have been the cause. */
type Outcome = 'proven' | 'slow' | 'damaged' | 'wrong';

/** Goes on where the partial file ends. Once it is proven, it becomes the target. */
async function pass(item: Item, { partial, target }: Paths, parts: DownloadParts, report: Report): Promise<Outcome> {
  const { size, sha256 } = item;
  const partialFile = await downloadStat(partial);
  const { answer, offset } = await askFrom(partialFile?.size ?? 0, item, parts, report);
  let file: LongFile | undefined;
  let worthless = false;
  try {
    file = await openDownloadFile(partial, partialFile, partialFile ? 'change' : 'create');
    const hash = createHash('sha256');
    if (offset > 0) await hashDownload(file, offset, hash);
    else if (partialFile) await file.truncate(0);
    let position = offset;
    const free = freesParts();
    try {
      for await (const chunk of answer?.parts ?? []) {
        if (position + chunk.length > size) {
          worthless = true;
          throw new LastingError('installer', 'Das Update ist größer als angekündigt.');
        }
        await writeAll(file, chunk, position);
        hash.update(chunk);
        position += chunk.length;
        free(chunk.length);
        report('downloading', position);
      }
    } catch (error) {
      const { problem } = error instanceof HttpError ? error : {};
      if (problem === 'timeout' && position - offset >= LEAST) return 'slow';
      if (problem !== 'unreachable') throw error;
    }
    await file.sync();
    if (position < size) throw interruptedError();
    report('verifying', position);
    if (hash.digest('hex') === sha256) {
      await moveDownloadFile(file, partial, target);
      return 'proven';
    }
    worthless = true;
    return offset > 0 ? 'damaged' : 'wrong';
  } finally {
    if (answer) cancelDownload(answer);
    await file?.close();
    if (worthless) await removeFile(partial);
  }
}

export async function writeAll(file: LongFile, chunk: Uint8Array, position: number): Promise<void> {
  for (let written = 0; written < chunk.length; ) {
    const { bytesWritten } = await file.write(chunk, written, chunk.length - written, position + written);
    if (bytesWritten === 0) throw new UserError('Das Update konnte nicht gespeichert werden.');
    written += bytesWritten;
  }
}

/** The rest of the installer, or all of it where the server gives no parts. Nothing when none is missing. */
async function askFrom(
  offset: number,
  item: Item,
  { transfer, signal }: DownloadParts,
  report: Report,
): Promise<{ readonly answer?: HttpStream; readonly offset: number }> {
  if (offset === item.size) return { offset };
  const ask = (from: number) => {
    report('connecting', from);
    return transfer({
      url: item.url,
      timeout: TIMEOUT,
      // The bytes are counted where they are written.
      limit: Number.POSITIVE_INFINITY,
      headers: from > 0 ? { Range: `bytes=${from}-` } : {},
      ...(signal && { signal }),
    });
  };
  let from = offset;
  let answer = await ask(from);
  if (from > 0 && [200, 206, 416].includes(answer.status) && !downloadResponse(answer, item, from)) {
    from = 0;
    if (!downloadResponse(answer, item, 0)) {
      cancelDownload(answer);
      answer = await ask(0);
    }
  }
  if (downloadResponse(answer, item, from)) return { answer, offset: from };
  cancelDownload(answer);
  throw new UserError('Der Update-Server liefert keine passende Datei.');
}

/** Whether the answer is exactly the installer's bytes from there on. */
export function downloadResponse(
  { status, headers }: HttpStream,
  { size }: Pick<Item, 'size'>,
  offset: number,
): boolean {
  const { 'content-encoding': encoding, 'content-length': length, 'content-range': range } = headers;
  if (encoding !== undefined && encoding.toLowerCase() !== 'identity') return false;
  if (length !== undefined && length !== String(size - offset)) return false;
  if (offset === 0) return status === 200 && range === undefined;
  return status === 206 && range === `bytes ${offset}-${size - 1}/${size}`;
}

/** Ends an answer, whatever it still had to say. */
export function cancelDownload(answer: HttpStream): void {
  try {
    answer.cancel();
  } catch {
    // The answer has ended by itself.
  }
}
