// The licences of what a build takes over from others: their makers ask that the texts travel along.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Metafile } from 'esbuild';

const FONT = 'app/page/kit/fonts/LICENSE-hanken-grotesk.txt';

export function licencesOf({ inputs }: Pick<Metafile, 'inputs'>): string {
  const packages = Object.keys(inputs).flatMap((path) => /node_modules\/((?:@[^/]+\/)?[^/]+)\//.exec(path)?.[1] ?? []);
  const texts = [...new Set(packages)].sort().map((name) => {
    const folder = join('node_modules', name);
    const file = readdirSync(folder).find((entry) => /^licen[cs]e/i.test(entry));
    if (!file) throw new Error(`${name} brings no licence`);
    return `${name}\n\n${readFileSync(join(folder, file), 'utf8').trim()}\n`;
  });
  return [`Hanken Grotesk\n\n${readFileSync(FONT, 'utf8').trim()}\n`, ...texts].join(`\n${'='.repeat(80)}\n\n`);
}
