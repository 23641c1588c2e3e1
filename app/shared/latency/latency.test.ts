import assert from 'node:assert/strict';
import { test } from 'node:test';
import { history, type Sample } from './latency-history.ts';
import { model } from './latency-model.ts';

const NOW = 1_000_000;

function storage(text: string | null = null) {
  const writes: string[] = [];
  return { writes, getItem: () => text, setItem: (_key: string, value: string) => void writes.push(value) };
}

test('a line breaks at a failed measurement and at a silence of more than 150 seconds', () => {
  const lines = (points: readonly (readonly [number, number | null])[]) =>
    model({ points: points.map(([at, ms]) => ({ at: NOW - at, ms })) }, NOW).segments.map((line) =>
      line.map(({ ms }) => ms),
    );
  assert.deepEqual(
    lines([
      [300, 10],
      [150, 20],
      [0, 30],
    ]),
    [[10, 20, 30]],
  );
  assert.deepEqual(
    lines([
      [301, 10],
      [150, 20],
    ]),
    [[10], [20]],
  );
  assert.deepEqual(
    lines([
      [30, 10],
      [20, null],
      [10, 20],
    ]),
    [[10], [20]],
  );
  assert.deepEqual(
    lines([
      [21_601, 10],
      [-1, 20],
      [0, null],
    ]),
    [],
    'what lies outside the window is not drawn',
  );
});

test('the bands end at the slowest answer', () => {
  const bands = (ms: number | null) =>
    model({ points: [{ at: NOW, ms }] }, NOW).bands.map(({ quality, y, height }) => [
      quality,
      Math.round(y),
      Math.round(height),
    ]);
  assert.deepEqual(bands(null), [['fast', 6, 70]]);
  assert.deepEqual(bands(250), [['fast', 6, 70]]);
  assert.deepEqual(bands(1200), [
    ['fast', 59, 18],
    ['medium', 18, 41],
    ['slow', 6, 12],
  ]);
});

test('five seconds keep their peak and their last value, and are saved every thirty', () => {
  const store = storage();
  const kept = history(store, 'latency', () => NOW);
  kept.add(NOW, 80);
  kept.add(NOW + 1, 120);
  assert.deepEqual(
    kept.add(NOW + 2, 90).points.map(({ ms }) => ms),
    [120, 90],
  );
  assert.equal(store.writes.length, 1);
  kept.add(NOW + 30, null);
  assert.deepEqual(
    JSON.parse(store.writes[1] ?? '').map(({ ms }: Sample) => ms),
    [120, 90, null],
  );
});

test('a stored history that is damaged or too long counts as none', () => {
  const sample = (at: number) => ({ at: NOW - at, ms: 1 });
  const found = (text: string) => history(storage(text), 'latency', () => NOW).add(NOW, 2).points.length;
  const samples = (length: number) => JSON.stringify(Array.from({ length }, (_, at) => sample(at / 10 + 5)));
  for (const text of ['{', '{}', 'null', samples(10_001), '[{"at":"now","ms":1},null]']) assert.equal(found(text), 1);
  assert.ok(found(samples(10_000)) > 100);
});
