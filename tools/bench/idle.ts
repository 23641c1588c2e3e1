// The app with as many rooms as it may have, while nobody does anything: its own process, without the browser's.
import type { BenchResult } from './result.ts';
import { megabytes, pause, processorTime, startWithTabs } from './tabs/app.ts';

const ROOMS = 400;
const SECONDS = 20;
const LIMITS = { percent: 2.4, megabytes: 270 };

export async function run(): Promise<BenchResult[]> {
  if (process.platform !== 'linux') return [];
  const { pid, close } = await startWithTabs(ROOMS);
  try {
    const before = processorTime(pid, true);
    await pause(SECONDS * 1000);
    const percent = (processorTime(pid, true) - before) / SECONDS / 10;
    const line = (what: string, ours: number, peer: number, unit: string): BenchResult => ({
      name: `Idle with ${ROOMS} rooms, ${what}`,
      ours,
      peer,
      isLimit: true,
      unit,
      higherIsBetter: false,
      ratio: ours / peer,
    });
    return [
      line('processor', percent, LIMITS.percent, '% of a core'),
      line('memory', megabytes(pid), LIMITS.megabytes, 'MB'),
    ];
  } finally {
    await close();
  }
}
