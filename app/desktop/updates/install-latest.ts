// Only the newest release is installed: two checks in a row have to name it, with its proven installer in between.
import { HandoffError } from './handoff.ts';
import type { UpdateItem } from './release-feed.ts';
import type { StagedUpdate } from './update-run.ts';

const ATTEMPTS = 3;

export type InstallReply =
  | { readonly ok: true; readonly current?: true; readonly message?: string }
  | { readonly ok: false; readonly error: string };

export const isSameUpdate = (one: UpdateItem | undefined, other: UpdateItem | undefined): boolean =>
  one !== undefined &&
  other !== undefined &&
  (['version', 'build', 'sha256', 'size', 'url'] as const).every((field) => one[field] === other[field]);

export interface LatestParts {
  /** The newest release; nothing when this build is as new. */
  check(): Promise<UpdateItem | undefined>;
  stage(item: UpdateItem): Promise<StagedUpdate | undefined>;
  install(item: StagedUpdate): Promise<InstallReply>;
  onLatest(item: UpdateItem): void;
}

export async function installLatest({ check, stage, install, onLatest }: LatestParts): Promise<InstallReply> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const latest = await check();
    if (!latest) {
      return { ok: true, current: true, message: 'Es gibt keine neuere passende veröffentlichte Version.' };
    }
    onLatest(latest);
    const staged = await stage(latest);
    if (!staged?.file || !isSameUpdate(staged, latest)) {
      throw new HandoffError('Das aktuelle Update ist noch nicht vollständig geprüft.', {
        code: 'UPDATE_NOT_PREPARED',
      });
    }
    if (isSameUpdate(await check(), latest)) return install(staged);
  }
  throw new HandoffError(
    'Während der Vorbereitung wurde ein neuer Veröffentlichungsstand bereitgestellt. Es wurde nichts installiert. Bitte erneut prüfen.',
    { code: 'UPDATE_RELEASE_CHANGED' },
  );
}
