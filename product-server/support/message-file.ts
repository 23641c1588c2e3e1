// What the operators say stands in `service-messages.json` in the server's folder, and counts from the moment it is
// written there. One mistake in it, and all stays as it was: nobody gets half of what was meant.
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { getDotPath, parse, safeParse } from 'valibot';
import { readRegularFile } from '../../platform/files/read-regular.ts';
import { type Said, said } from './message-shape.ts';

const NAME = 'service-messages.json';
const LIMIT = 4_194_304;

/** Changes with every change of the file; empty without one. */
function stampOf(path: string): string {
  const stats = statSync(path, { throwIfNoEntry: false });
  return stats ? `${stats.ino} ${stats.size} ${stats.ctimeMs}` : '';
}

function read(path: string): Said {
  const result = safeParse(said, JSON.parse(readRegularFile(path, LIMIT).toString('utf8')));
  if (result.success) return result.output;
  const places = result.issues.map((issue) => `${getDotPath(issue) ?? 'the whole'}: ${issue.message}`);
  throw new Error(places.join('; '));
}

/** Gives what holds now, and tells `changed` before that whenever it is something else. */
export function openMessageFile(
  folder: string,
  changed: (now: Said) => void,
  complain: (text: string) => void = console.error,
): () => Said {
  const path = join(folder, NAME);
  const nothing = parse(said, {});
  let current = nothing;
  let stamp: string | undefined;
  return () => {
    const next = stampOf(path);
    if (next === stamp) return current;
    stamp = next;
    try {
      const now = next ? read(path) : nothing;
      changed(now);
      current = now;
    } catch (error) {
      complain(`${NAME} changes nothing. ${(error as Error).message}`);
    }
    return current;
  };
}
