// The installer once more, as a ZIP file with a single stored entry: 130 bytes longer than itself.
import { createReadStream } from 'node:fs';
import type { Readable } from 'node:stream';
import { zip } from './zip.ts';

export const ARCHIVE_MORE = 130;

export const installerArchive = (file: string, size: number): Readable =>
  zip([{ name: 'Tivora-Setup.exe', size, read: () => createReadStream(file) }]);
