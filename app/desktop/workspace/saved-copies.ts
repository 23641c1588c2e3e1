// This device's copy of the pages that somebody keeps: all that a guest has, and what a member sees before the server
// answers. The page's own storage would lose the last seconds when the app is killed.
import { join } from 'node:path';
import { ensureFolder, entryAt } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { writeFileSafely } from '../../../platform/files/safe-write.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { sha256 } from '../../shared/sha256.ts';
import { type HandlersOf, textOr, unchecked } from '../windows/handlers.ts';

const LONGEST = 4_194_304;
const REFUSED = { ok: false } as const;

export function createSavedCopies(directory: string): HandlersOf<'saved-copy' | 'keep-saved-copy'> {
  const fileOf = (owner: string) => join(directory, `${sha256(owner)}.json`);
  return {
    'saved-copy': {
      check: textOr(REFUSED),
      run(owner) {
        try {
          const file = fileOf(owner);
          return { ok: true, copy: entryAt(file) ? readRegularFile(file, LONGEST).toString() : '' };
        } catch {
          return REFUSED;
        }
      },
    },
    'keep-saved-copy': unchecked((value) => {
      const { owner, copy } = fieldsOf(value);
      if (typeof owner !== 'string' || typeof copy !== 'string' || Buffer.byteLength(copy) > LONGEST) return REFUSED;
      try {
        ensureFolder(directory);
        writeFileSafely(fileOf(owner), copy);
        return { ok: true };
      } catch {
        return REFUSED;
      }
    }),
  };
}
