// Files that got no answer. They stay in their form, can be removed there, and go once more by themselves.
import { tryAgain } from '../../../page/try-again.ts';
import type { ChosenFile } from './drop-media.ts';

/** Dropped on the page, or chosen in the dialogue for files. */
export type ComingFile = File | ChosenFile;

export interface WaitingFiles {
  readonly files: readonly ComingFile[];
  /** Takes a file that failed to go out, and tells whether it waits here now. */
  take(file: ComingFile, error: unknown): boolean;
  remove(file: ComingFile): void;
}

export interface WaitingFilesParts {
  /** While it is on its way, the file may be removed: then it isn't wanted any more. */
  send(file: ComingFile, isWanted: () => boolean): Promise<unknown>;
  /** Runs when a file is refused for good. */
  refused(error: unknown): void;
  changed(): void;
  /** The end of the form. */
  readonly signal: AbortSignal;
}

export function createWaitingFiles({ send, refused, changed, signal }: WaitingFilesParts): WaitingFiles {
  let files: readonly ComingFile[] = [];
  let isSending = false;
  const retry = tryAgain(sendAll, signal);

  function remove(file: ComingFile): void {
    files = files.filter((each) => each !== file);
    if (!files.length) retry.stop();
    changed();
  }

  async function sendAll(): Promise<void> {
    if (isSending) return;
    isSending = true;
    let failure: unknown;
    for (let file = files[0]; file && !failure; file = files[0]) {
      const own = file;
      const isWanted = () => files.includes(own) && !signal.aborted;
      try {
        await send(own, isWanted);
      } catch (error) {
        if (retry.after(error)) failure = error;
        else if (isWanted()) refused(error);
      }
      if (!failure) remove(own);
    }
    isSending = false;
  }

  return {
    get files() {
      return files;
    },
    take(file, error) {
      if (!retry.after(error)) return false;
      files = [...files, file];
      changed();
      return true;
    },
    remove,
  };
}
