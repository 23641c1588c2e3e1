// Chooses the profile folder of this start, before anything else touches the disk.
import { resolve } from 'node:path';
import { loadInspectProcess } from '../../../platform/system/processes.ts';
import type { System } from '../../../platform/system/system.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { runtimeDirectory } from '../settings/profile-folder.ts';
import { configure, type Preview } from './preview-mode.ts';

export type ChosenProfile =
  | { readonly kind: 'profile'; readonly dataDir: string; readonly preview: Preview | undefined }
  /** No profile may be opened: the user repairs them first. */
  | { readonly kind: 'repair'; readonly reason: string }
  | { readonly kind: 'failed'; readonly reason: string };

export async function chooseProfile(
  system: System,
  { repairProfile }: { readonly repairProfile: boolean },
  environment: NodeJS.ProcessEnv = process.env,
): Promise<ChosenProfile> {
  const { appData } = system.folders();
  let preview: Preview | undefined;
  try {
    preview = configure({ appData, environment });
  } catch (error) {
    // A preview that can't start must not lead to the user's own profiles, not even to their repair.
    return { kind: 'failed', reason: reasonOf(error) };
  }
  const explicit = preview?.dataDir ?? (environment.TIVORA_DATA_DIR || environment.BRENNQUIST_DATA_DIR);
  // Browsers and the desktop get this path too, and start from folders of their own.
  if (explicit) return { kind: 'profile', dataDir: resolve(explicit), preview };
  if (repairProfile) return { kind: 'repair', reason: 'Die Reparatur wurde ausdrücklich geöffnet.' satisfies Text };
  try {
    const { directory } = runtimeDirectory(appData, await loadInspectProcess());
    return { kind: 'profile', dataDir: directory, preview };
  } catch (error) {
    return { kind: 'repair', reason: reasonOf(error) };
  }
}

const reasonOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
