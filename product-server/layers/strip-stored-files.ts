// Takes the notes of cameras out of pictures and films that are here since before that was done on their way in, or come
// back from the archive or a backup: one at a time, until none is left.
import { stripMetadata } from '../../platform/files/strip-metadata.ts';
import type { BackgroundWork } from '../background-work.ts';
import type { Ground } from '../endpoint.ts';
import { createSchedule } from '../schedule.ts';

export function stripStoredFiles({
  database,
  clock,
  layers,
}: Pick<Ground, 'database' | 'clock' | 'layers'>): BackgroundWork {
  const next = database.prepare('SELECT id FROM layer_files_with_notes LIMIT 1');
  const done = database.prepare('DELETE FROM layer_files_with_notes WHERE id = ?');

  async function stripNext(): Promise<boolean> {
    const id = String(next.get()?.id ?? '');
    const file = layers.files.find(id);
    const strip = (parts: AsyncIterable<Buffer>) => stripMetadata(parts, { keepsSource: file?.conversation != null });
    const isThere = () => database.isOpen && layers.files.find(id) !== undefined;
    // What was deleted is kept as it was, and listed again when it comes back.
    const isDone =
      !file ||
      (await layers.files.replace(id, strip, isThere).catch((error) => {
        if (error.code !== 'ENOENT') throw error;
        return true;
      }));
    if (isDone && database.isOpen) done.run(id);
    return id !== '';
  }
  return createSchedule(stripNext, clock.now);
}
