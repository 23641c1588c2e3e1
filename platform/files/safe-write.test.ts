import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { killAtEachStep } from './killed-writer.ts';
import { ReadError, readRegularFile } from './read-regular.ts';
import { type Writing, writeFileSafely, writing } from './safe-write.ts';

const folder = fs.mkdtempSync(join(tmpdir(), 'files-'));
after(() => fs.rmSync(folder, { recursive: true, force: true }));

test('whatever step fails, the old content or the new is there, and nothing else', () => {
  const file = join(folder, 'state.json');
  fs.writeFileSync(file, 'old');
  // Every call of every step fails once: the first time, the second time, and so on.
  for (const step of ['openSync', 'writeSync', 'fsyncSync', 'closeSync', 'renameSync'] as const) {
    for (let call = 1; call <= 2; call++) {
      fs.writeFileSync(file, 'old');
      let calls = 0;
      const broken: Writing = {
        ...writing,
        [step]: (...args: unknown[]) => {
          if (++calls === call) throw new Error(`${step} failed`);
          return (writing[step] as (...values: unknown[]) => unknown)(...args);
        },
      };
      try {
        writeFileSafely(file, 'new', broken);
        assert.equal(fs.readFileSync(file, 'utf8'), 'new');
      } catch (error) {
        assert.match(String(error), new RegExp(step));
        assert.equal(fs.readFileSync(file, 'utf8'), 'old');
      }
      assert.deepEqual(fs.readdirSync(folder), ['state.json'], `${step} ${call}`);
    }
  }
});

test('when writing and closing both fail, the first reason is told', () => {
  const fail = (reason: string) => () => {
    throw new Error(reason);
  };
  const broken = { ...writing, writeSync: fail('disk full'), closeSync: fail('closing failed') };
  assert.throws(() => writeFileSafely(join(folder, 'full.json'), 'new', broken), /disk full/);
});

test('a writer that is killed at any step leaves a whole file, and the next one tidies up', () => {
  const file = join(folder, 'killed.json');
  fs.writeFileSync(file, 'old');
  const found = new Set<string>();
  const steps = killAtEachStep(
    (io) => writeFileSafely(file, 'the new one', io),
    (step) => {
      found.add(fs.readFileSync(file, 'utf8'));
      writeFileSafely(file, 'old');
      const left = fs.readdirSync(folder).filter((name) => name.startsWith('killed.json.'));
      assert.deepEqual(left, [], `killed at step ${step}`);
    },
  );
  assert.ok(steps >= 6);
  assert.deepEqual([...found], ['old', 'the new one']);
});

test('what a killed writer left goes with the next write, and a writer at work keeps its own', async () => {
  const file = join(folder, 'left.json');
  const module = new URL('./safe-write.ts', import.meta.url).href;
  const script = `import { writeFileSafely, writing } from ${JSON.stringify(module)};
    const fsyncSync = () => { console.log('writing'); writing.pause(60_000); };
    writeFileSafely(${JSON.stringify(file)}, 'never', { ...writing, fsyncSync });`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await new Promise((resolve) => child.stdout.once('data', resolve));
  const left = () => fs.readdirSync(folder).filter((name) => name.startsWith('left.json.')).length;
  writeFileSafely(file, 'one');
  assert.equal(left(), 1);
  const ended = new Promise((resolve) => child.once('exit', resolve));
  child.kill('SIGKILL');
  await ended;
  writeFileSafely(file, 'two');
  assert.equal(left(), 0);
});

test('only a regular file of the expected size is read', () => {
  const file = join(folder, 'plain');
  fs.writeFileSync(file, '12345');
  const link = join(folder, 'link');
  fs.symlinkSync(file, link);
  assert.equal(readRegularFile(file, 5).toString(), '12345');
  const cases: [string, number, string][] = [
    [file, 4, 'too-big'],
    [link, 5, 'unsafe'],
    [folder, 5, 'unsafe'],
    [join(folder, 'nothing'), 5, 'missing'],
  ];
  for (const [path, limit, problem] of cases) {
    assert.throws(
      () => readRegularFile(path, limit),
      (error) => error instanceof ReadError && error.problem === problem,
    );
  }
});
