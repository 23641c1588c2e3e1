// The moment of a recovery in which folders move: the present profiles aside, the chosen one into its place.
import { join } from 'node:path';
import { entryAt } from '../../../platform/files/folders.ts';
import { renamePatiently, type Writing } from '../../../platform/files/safe-write.ts';
import { UserError } from '../../shared/user-error.ts';
import type { FoundProfile } from './recover.ts';

export interface Exchange {
  readonly profiles: readonly FoundProfile[];
  /** The proven copy of what was chosen. */
  readonly staging: string;
  /** Where the app looks for its profile. */
  readonly directory: string;
  /** Where the present profiles go. */
  readonly originals: string;
}

/** Fails with all profiles back in their places, after which `allBack` is called, or leaves everything to a next run. */
export function exchange(
  { profiles, staging, directory, originals }: Exchange,
  allBack: () => void,
  io: Writing,
): void {
  const moved: { readonly from: string; readonly to: string }[] = [];
  try {
    for (const { key, folder } of profiles) {
      const to = join(originals, key);
      renamePatiently(folder, to, io);
      moved.push({ from: folder, to });
    }
    if (entryAt(directory)) throw new Error(`Somebody made ${directory}`);
    renamePatiently(staging, directory, io);
  } catch (cause) {
    const left = moved.reverse().filter((move) => !putBack(move, io));
    if (left.length > 0) {
      throw new UserError(
        'Übernahme unterbrochen. Alle Originale und geprüften Sicherungen bleiben getrennt erhalten. Bitte die Profilreparatur erneut öffnen.',
        { cause },
      );
    }
    allBack();
    throw new UserError(
      'Übernahme angehalten. Die Originalprofile wurden zurückgestellt; die geprüften Sicherungen bleiben erhalten.',
      { cause },
    );
  }
}

function putBack({ from, to }: { readonly from: string; readonly to: string }, io: Writing): boolean {
  try {
    if (entryAt(from)) return false;
    renamePatiently(to, from, io);
    return true;
  } catch {
    return false;
  }
}
