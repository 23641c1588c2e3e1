// `npm run bench`: ours and the peer in turn in one run, one line each with the ratio.
// With words after it, only the benchmarks whose file holds one of them.
import { readdirSync } from 'node:fs';
import type { BenchResult } from './bench/result.ts';

const wanted = process.argv.slice(2);
for (const file of readdirSync(new URL('./bench/', import.meta.url)).sort()) {
  if (!file.endsWith('.ts') || file.endsWith('.test.ts') || file === 'result.ts') continue;
  if (wanted.length > 0 && !wanted.some((word) => file.includes(word))) continue;
  const { run } = (await import(`./bench/${file}`)) as { run?: () => Promise<BenchResult[]> };
  for (const { name, ours, peer, isLimit, unit, ratio } of (await run?.()) ?? []) {
    const compared = ratio.toLocaleString('en', { maximumSignificantDigits: 3 });
    console.log(
      `${name}: ${ours.toFixed(2)} ${unit}, ${isLimit ? 'limit' : 'peer'} ${peer.toFixed(2)} ${unit}, ratio ${compared}`,
    );
  }
}
