// Taking over a profile, which copies it twice and proves every byte, against one plain copy that flushes each file.
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { recover } from '../../app/desktop/recovery/recover.ts';
import { loadInspectProcess } from '../../platform/system/processes.ts';
import { type BenchResult, median } from './result.ts';

const ROUNDS = 3;
const FOLDERS = 100;
const FILES = 100;

function copyPlainly(from: string, to: string): void {
  fs.mkdirSync(to);
  for (const entry of fs.readdirSync(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    if (entry.isDirectory()) {
      copyPlainly(source, target);
      continue;
    }
    fs.copyFileSync(source, target);
    const file = fs.openSync(target, 'r+');
    fs.fsyncSync(file);
    fs.closeSync(file);
  }
}

export async function run(): Promise<BenchResult[]> {
  const base = fs.mkdtempSync(join(tmpdir(), 'bench-recovery-'));
  const profile = join(base, 'Tivora');
  for (let folder = 0; folder < FOLDERS; folder++) {
    fs.mkdirSync(join(profile, `${folder}`), { recursive: true });
    for (let file = 0; file < FILES; file++) {
      fs.writeFileSync(join(profile, `${folder}/${file}`), Buffer.alloc(4096, `${folder} ${file}`));
    }
  }
  const inspect = await loadInspectProcess();
  const [ours, peer]: [number[], number[]] = [[], []];
  let silence = 0;
  for (let round = 0; round < ROUNDS; round++) {
    const copied = performance.now();
    copyPlainly(profile, join(base, 'copy'));
    peer.push(performance.now() - copied);
    fs.rmSync(join(base, 'copy'), { recursive: true });

    const started = performance.now();
    let last = started;
    const progress = () => {
      silence = Math.max(silence, performance.now() - last);
      last = performance.now();
    };
    const free = { canMigrate: () => true, secure() {}, context() {} };
    recover({ appData: base, choice: 'current', inspect, progress, ...free });
    progress();
    ours.push(performance.now() - started);
    fs.rmSync(join(base, 'Tivora-Profile-Recovery'), { recursive: true });
  }
  fs.rmSync(base, { recursive: true });
  const [mine, theirs] = [median(ours), median(peer)];
  const common = { unit: 'ms', higherIsBetter: false } as const;
  return [
    { name: 'profile recovery, 10,000 files', ours: mine, peer: theirs, ...common, ratio: mine / theirs },
    {
      name: 'its longest silence',
      ours: silence,
      peer: 1000,
      isLimit: true,
      ...common,
      ratio: silence / 1000,
    },
  ];
}
