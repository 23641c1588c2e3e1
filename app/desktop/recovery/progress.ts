// How far a recovery is, for whoever watches it.
import type { RecoveryProgress } from '../../shared/recovery/repair-window.ts';

export type OnProgress = (progress: RecoveryProgress) => void;

/** The pause between two reports within a long file, in milliseconds. */
const REPORT_PAUSE = 150;

/** Counts one pass over a tree. */
export function stageProgress(
  report: OnProgress,
  stage: string,
  { files: { length: totalFiles }, bytes: totalBytes }: { readonly files: readonly unknown[]; readonly bytes: number },
) {
  let files = 0;
  let bytes = 0;
  let last = performance.now();
  const tell = () => report({ stage, files, totalFiles, bytes, totalBytes });
  return {
    read(length: number) {
      bytes += length;
      if (performance.now() - last <= REPORT_PAUSE) return;
      last = performance.now();
      tell();
    },
    fileDone() {
      files++;
      tell();
    },
  };
}
