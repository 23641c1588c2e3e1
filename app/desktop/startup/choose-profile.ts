// The profile folder of this start, before anything else touches the disk.
import { loadInspectProcess } from '../../../platform/system/processes.ts';
import type { System } from '../../../platform/system/system.ts';
import { configure, type Preview } from './preview-mode.ts';
import { runtimeDirectory } from './profile-folder.ts';

export type ChosenProfile =
  | { readonly kind: 'profile'; readonly dataDir: string; readonly preview: Preview | undefined }
  /** Nothing may be opened: the user is told, or repairs. */
  | { readonly kind: 'repair'; readonly reason: string }
  | { readonly kind: 'failed'; readonly reason: string };

export async function chooseProfile(
  system: System,
  { repairProfile }: { readonly repairProfile: boolean },
  environment: NodeJS.ProcessEnv = process.env,
): Promise<ChosenProfile> {
  const { appData } = system.folders();
  let explicit = environment.TIVORA_DATA_DIR || environment.BRENNQUIST_DATA_DIR;
  let preview: Preview | undefined;
  try {
    preview = configure({ appData, environment });
    explicit = preview?.dataDir ?? explicit;
    if (repairProfile && !explicit) return { kind: 'repair', reason: 'Die Reparatur wurde ausdrücklich geöffnet.' };
    const dataDir = explicit ?? runtimeDirectory(appData, await loadInspectProcess()).directory;
    return { kind: 'profile', dataDir, preview };
  } catch (error) {
    const reason = error instanceof Error ? error.message : String(error);
    const anySource = explicit || preview || environment.TIVORA_NATIVE_PREVIEW === '1';
    return { kind: anySource ? 'failed' : 'repair', reason };
  }
}
