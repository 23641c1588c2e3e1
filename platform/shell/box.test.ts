import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createBox } from './box.ts';
import { type Box, boxPage } from './questions.ts';
import { createRecordingShell, type RecordingShell } from './recording.ts';

const box: Box = { title: 'Titel', text: 'Mit <Zeichen> & "mehr"', buttons: ['Ja', 'Nein'] };

async function answer(act: (shell: RecordingShell) => unknown): Promise<number | undefined> {
  const shell = createRecordingShell();
  const shown = createBox(false, async () => shell)(box);
  await new Promise((resolve) => setImmediate(resolve));
  void act(shell);
  return shown;
}

test('gives the pressed button, and the last one for a closed window', async () => {
  const window = (shell: RecordingShell) => shell.windows[0] ?? assert.fail('no window');
  assert.equal(await answer((shell) => shell.call(window(shell), 'choose', 0)), 0);
  assert.equal(await answer((shell) => shell.call(window(shell), 'choose', undefined)), 1, 'Escape');
  assert.equal(await answer((shell) => window(shell).close()), 1);
  assert.equal(await answer((shell) => shell.crash()), 1);
});

test('without a browser or a screen the text is printed, and nobody chose', async (t) => {
  const printed = t.mock.method(console, 'error', () => {});
  for (const headless of [false, true]) {
    const nobody = await createBox(headless, () => Promise.reject(new Error('no browser')))(box);
    assert.equal(nobody, undefined);
  }
  assert.equal(printed.mock.callCount(), 2);
  assert.match(String(printed.mock.calls[1]?.arguments), /Titel\nMit <Zeichen>/);
});

test('no text can become markup', () => {
  assert.match(boxPage(box), /Mit &lt;Zeichen&gt; &amp; &quot;mehr&quot;/);
});
