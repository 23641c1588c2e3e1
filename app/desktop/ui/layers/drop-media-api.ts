// What scripts outside this app find as `TivoraDropMedia`.
import { publicComposer } from './chat-pictures.ts';
import { dropTarget, tellFailure, uploadFile } from './drop-media.ts';

export const dropMedia = {
  bind: (node: HTMLElement, handler: (file: File) => unknown) => dropTarget(node, handler),
  upload: uploadFile,
  error: tellFailure,
  publicComposer,
};
