// Takes the notes of cameras out of pictures and films that are here since before that was done on their way in: one at a
// time, until none is left.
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
  // What was deleted comes back only with the checksum that it had then, also when that was long ago.
  const isProtected = database.prepare('SELECT 1 FROM protected_files WHERE file = ?');

  async function stripNext(): Promise<boolean> {
    const id = String(next.get()?.id ?? '');
    const file = layers.files.find(id);
    const mayChange = () => database.isOpen && layers.files.find(id) !== undefined && !isProtected.get(id);
    if (file && mayChange()) {
      const strip = (parts: AsyncIterable<Buffer>) => stripMetadata(parts, { keepsSource: file.conversation !== null });
      await layers.files.replace(id, strip, mayChange).catch((error) => {
        if (error.code !== 'ENOENT') throw error;
      });
    }
    if (database.isOpen) done.run(id);
    return id !== '';
  }
  return createSchedule(stripNext, clock.now);
}
