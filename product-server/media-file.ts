// An uploaded file as its readers get it.
import type { MediaFile } from '../app/shared/layers/layer-contents.ts';
import type { StoredFile } from './layers/files.ts';

export function mediaFileIn(row: object): MediaFile {
  const { id, mime, name, size, width, height } = row as StoredFile;
  const kind = /^(image|video|audio)\//.exec(mime)?.[1] ?? 'document';
  const measures = width === null || height === null ? {} : { width, height };
  return { id, mime, kind: kind as MediaFile['kind'], name, size, ...measures };
}
