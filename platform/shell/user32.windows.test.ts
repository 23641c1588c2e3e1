import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { test } from 'node:test';
import koffi from 'koffi';
import { until } from '../../tests/waiting.ts';
import { createUser32Windows } from './user32.ts';

const user32 = koffi.load('user32.dll');
const find = user32.func('intptr __stdcall FindWindowW(str16 kind, str16 title)');
const isVisible = user32.func('int __stdcall IsWindowVisible(intptr window)');
const isMinimised = user32.func('int __stdcall IsIconic(intptr window)');
const show = user32.func('int __stdcall ShowWindow(intptr window, int how)');
const MAXIMISE = 3;
const MINIMISE = 6;

test('hides the new window of another process, and brings it back also when it was minimised', async (t) => {
  const editor = spawn(join(process.env.SystemRoot ?? 'C:\\windows', 'notepad.exe'), { stdio: 'ignore' });
  t.after(() => editor.kill());
  assert.ok(editor.pid);
  // The app makes these a second time when its browser is replaced, or when a message box opens beside it.
  createUser32Windows(editor.pid, undefined);
  const windows = createUser32Windows(editor.pid, undefined);
  await until(() => find('Notepad', null));
  const id = find('Notepad', null);
  const window = (await windows.expect()()) ?? assert.fail('not found');
  assert.equal(await windows.expect()(), undefined, 'only the first one may be there already');

  await window.hide();
  await until(() => !isVisible(id));
  await window.show();
  assert.ok(isVisible(id));

  for (const how of [undefined, 'unasked'] as const) {
    show(id, MAXIMISE);
    show(id, MINIMISE);
    await window.hide();
    await until(() => !isVisible(id));
    await window.show(how);
    assert.ok(isVisible(id) && !isMinimised(id), how);
  }
});
