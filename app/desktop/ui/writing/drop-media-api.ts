// What scripts outside this app find as `TivoraDropMedia`.
import { tellFailure } from '../../../page/kit/failure.ts';
import { publicComposer } from './chat-pictures.ts';
import { dropTarget, uploadFile } from './drop-media.ts';

export const dropMedia = {
  bind: (node: HTMLElement, handler: (file: File) => unknown) => dropTarget(node, handler),
  upload: uploadFile,
  error: tellFailure,
  publicComposer,
};
