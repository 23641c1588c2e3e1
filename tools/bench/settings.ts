// A safe save of the settings against the usual package for it, which flushes and renames as well.
import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { write } from '../../app/desktop/settings/settings-store.ts';
import { type BenchResult, median } from './result.ts';

/** The package brings no types. */
type Write = (file: string, text: string) => void;
const { sync: writeFileAtomic } = createRequire(import.meta.url)('write-file-atomic') as { readonly sync: Write };

const ROUNDS = 200;
/** Settings with as many pages as somebody gathers in a year. */
const SETTINGS = {
  name: 'Mira',
  manualPages: Array.from({ length: 500 }, (_, n) => ({
    url: `https://www.example.org/artikel/${n}`,
    title: 'Ein Artikel',
  })),
};

export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-settings-'));
  const time = (save: () => void) => {
    const started = performance.now();
    save();
    return performance.now() - started;
  };
  const atomic = () => writeFileAtomic(join(folder, 'atomic.json'), JSON.stringify(SETTINGS));
  const [ours, peer]: [number[], number[]] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    ours.push(time(() => write(join(folder, 'settings.json'), SETTINGS)));
    peer.push(time(atomic));
  }
  rmSync(folder, { recursive: true });
  const [mine, theirs] = [median(ours), median(peer)];
  return [{ name: 'settings save', ours: mine, peer: theirs, unit: 'ms', higherIsBetter: false, ratio: mine / theirs }];
}
