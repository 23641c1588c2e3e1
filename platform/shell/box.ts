// A message box for when nothing else works: a browser of its own.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Box } from './questions.ts';
import type { Shell, ShellOptions } from './shell.ts';

export type { Box } from './questions.ts';

/** Gives the chosen button's number; Escape and closing count as the last. Gives nothing when nobody can see it. */
export type ShowBox = (box: Box) => Promise<number | undefined>;

function print({ title, text, detail }: Box): undefined {
  console.error([title, text, detail].filter(Boolean).join('\n'));
}

/** Loads the shell only when there is something to tell: every start makes a box, and hardly one shows it. */
const openShell = async (options: ShellOptions): Promise<Shell> => (await import('./chromium.ts')).createShell(options);

export const createBox =
  (headless: boolean, start = openShell): ShowBox =>
  async (box) => {
    if (headless) return print(box);
    const dataDir = mkdtempSync(join(tmpdir(), 'Tivora-Box-'));
    try {
      const shell = await start({ dataDir, preload: '', serve: () => ({ status: 404 }) });
      try {
        return await shell.ask(undefined, box);
      } finally {
        await shell.quit();
      }
    } catch {
      return print(box);
    } finally {
      rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
    }
  };
