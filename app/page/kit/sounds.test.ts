import assert from 'node:assert/strict';
import { test } from 'node:test';
import { build } from 'esbuild';
import { openBrowser } from '../../../tests/browser.ts';
import type { AppState } from '../../shared/app-state.ts';
import { createSounds } from './sounds.ts';
import type { TONES } from './tones.ts';

test('the tones sound as they are written', async (t) => {
  const { outputFiles } = await build({
    entryPoints: ['app/page/kit/tones.ts'],
    bundle: true,
    format: 'iife',
    globalName: 'tones',
    write: false,
  });
  const browser = await openBrowser();
  t.after(() => browser.close());
  const page = await browser.newPage();
  await page.evaluate(`${outputFiles[0]?.text}; globalThis.tones = tones`);
  /** What is heard, in slices of 10 ms: how often the wave passes zero gives the pitch. */
  const heard = await page.evaluate(async () => {
    const { tones } = globalThis as unknown as {
      tones: { TONES: typeof TONES; playTone(context: BaseAudioContext, tone: string): void };
    };
    const rate = 48_000;
    const results: Record<string, { hertz: number; length: number; peak: number }> = {};
    for (const tone of Object.keys(tones.TONES)) {
      const context = new OfflineAudioContext(1, rate, rate);
      tones.playTone(context, tone);
      const wave = (await context.startRendering()).getChannelData(0);
      const first = wave.subarray(0, 0.1 * rate);
      const crossings = first.filter((value, index) => value >= 0 && (first[index - 1] ?? 0) < 0).length;
      const length = wave.findLastIndex((value) => Math.abs(value) > 0.0005) / rate;
      results[tone] = { hertz: crossings * 10, length, peak: Math.max(...wave) };
    }
    return results;
  });
  for (const [tone, hertz, length] of [
    ['klar', 880, 0.37],
    ['sanft', 523, 0.55],
    ['perle', 1318, 0.54],
    ['impuls', 740, 0.36],
    ['welle', 440, 0.7],
  ] as const) {
    const sound = heard[tone];
    assert.ok(sound && Math.abs(sound.hertz - hertz) <= 12, `${tone}: ${sound?.hertz} Hz`);
    assert.ok(Math.abs(sound.length - length) < 0.03, `${tone}: ${sound.length} s`);
    assert.ok(sound.peak > 0.08 && sound.peak < 0.25);
  }
});

function open() {
  let now = 0;
  const notes: { stopped: number; end(): void }[] = [];
  const param = { value: 0, setValueAtTime() {}, linearRampToValueAtTime() {}, exponentialRampToValueAtTime() {} };
  const node = () => ({ gain: param, frequency: param, connect: (next: unknown) => next, disconnect() {} });
  const audio = {
    state: 'running',
    currentTime: 0,
    async resume() {
      audio.state = 'running';
    },
    async suspend() {
      audio.state = 'suspended';
    },
    createGain: node,
    createOscillator() {
      const ended: (() => void)[] = [];
      const note = {
        ...node(),
        stopped: 0,
        start() {},
        stop: () => note.stopped++,
        addEventListener: (_: string, run: () => void) => ended.push(run),
        end() {
          for (const run of ended) run();
        },
      };
      notes.push(note);
      return note;
    },
  };
  const sounds = createSounds({ createContext: () => audio as unknown as AudioContext, now: () => now });
  const setting = { enabled: true, tone: '' };
  const config = { chatSounds: { private: setting, group: { enabled: true, tone: 'perle' }, global: setting } };
  const update = (change: object = {}, settings: object = {}) =>
    sounds.update({ paused: false, chatDisabled: false, ...change, config: { ...config, ...settings } } as AppState);
  return { sounds, audio, notes, update, pass: (milliseconds: number) => (now += milliseconds) };
}

test('tones keep a pause between them, previews too, and obey the latest settings', async () => {
  const { sounds, audio, notes, update, pass } = open();
  assert.equal(await sounds.play('klar'), false, 'before the settings are known');
  update();
  assert.equal(await sounds.play('klar'), true);
  pass(500);
  assert.equal(await sounds.play('klar'), false);
  assert.equal(await sounds.play('klar', true), true);
  pass(500);
  assert.equal(await sounds.play('klar'), false, 'so soon after a preview');
  pass(900);
  const both = [sounds.play('klar', false, 'private'), sounds.play('klar', false, 'global')];
  assert.deepEqual(await Promise.all(both), [true, false], 'two at the same moment');
  pass(900);
  assert.equal(await sounds.play('fanfare'), false);
  notes.length = 0;
  assert.equal(await sounds.play('klar', false, 'group'), true);
  assert.equal(notes.length, 3, 'the group has a tone of its own');

  update({}, { messageSound: false });
  assert.ok(
    notes.every(({ stopped }) => stopped === 2),
    'what sounds ends at once',
  );
  pass(900);
  assert.deepEqual([await sounds.play('klar'), await sounds.play('klar', false, 'update')], [false, true]);

  update();
  pass(900);
  audio.resume = async () => update({ paused: true });
  assert.equal(await sounds.play('klar'), false, 'paused while the output woke up');
});

test('the output rests after the last note, and wakes for the next', async () => {
  const { sounds, audio, notes, update, pass } = open();
  update();
  assert.equal(await sounds.play('klar'), true);
  notes[0]?.end();
  assert.equal(audio.state, 'running', 'one note still sounds');
  notes[1]?.end();
  assert.equal(audio.state, 'suspended');
  pass(900);
  const both = [sounds.play('klar', false, 'private'), sounds.play('klar', false, 'global')];
  assert.deepEqual(await Promise.all(both), [true, false]);
  assert.equal(audio.state, 'running');
});
