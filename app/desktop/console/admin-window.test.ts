import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createRecordingShell, type RecordedWindow } from '../../../platform/shell/recording.ts';
import type { Reply } from '../../shared/requests.ts';
import { createAdminWindow } from './admin-window.ts';

const USER = 'a'.repeat(32);

function openRoom(status: Reply<{ readonly role?: string }>) {
  const shell = createRecordingShell();
  const done: unknown[] = [];
  const note = (name: string) => (value?: unknown) => {
    done.push([name, value]);
    return { ok: true as const };
  };
  const room = createAdminWindow({
    create: shell.open,
    request: async (action) => (action.action === 'admin-status' ? status : note('request')(action)),
    state: () => ({
      account: null,
      displayVersion: 'WIN.1.26.9.0',
      rendererPrefs: { 'admin-inline-controls': 'false' },
    }),
    preference: note('preference'),
    openProfile: note('profile'),
    signOut: note('sign-out'),
  });
  return { shell, room, done };
}

test('the Control Room opens once, and for operators alone', async () => {
  for (const [status, answer] of [
    [{ ok: true, role: 'moderator' }, { ok: true }],
    [
      { ok: true, role: 'user' },
      { ok: false, error: 'Diese Verwaltung ist für Administratoren reserviert.' },
    ],
    [
      { ok: false, error: 'Gerade nicht', status: 503 },
      { ok: false, error: 'Gerade nicht', status: 503 },
    ],
  ] as const) {
    const { shell, room } = openRoom(status);
    assert.deepEqual(await Promise.all([room.open(), room.open()]), [answer, answer]);
    assert.equal(shell.windows.length, answer.ok ? 1 : 0);
    if (!answer.ok) continue;
    const [window] = shell.windows as [RecordedWindow];
    assert.deepEqual(window.bounds.normal, { x: 190, y: 30, width: 1540, height: 980 });
    room.giveUp();
    await assert.rejects(room.answer({ window, mainFrame: true }, { name: 'state' }), /Untrusted/);
    await room.open();
    assert.equal(shell.windows.length, 2);
  }
});

test('its page gets what it may ask for, and whoever else asks gets nothing', async () => {
  const { shell, room, done } = openRoom({ ok: true, role: 'owner' });
  await room.open();
  const [window] = shell.windows as [RecordedWindow];
  const call = (name: string, value?: unknown) => room.answer({ window, mainFrame: true }, { name, value });
  assert.deepEqual(await call('state'), { ok: true, username: '', version: 'WIN.1.26.9.0', inline: false });
  assert.deepEqual(await call('inline', 'true'), { ok: false });
  const users = { action: 'admin-users', offset: 0 };
  for (const [name, value] of [
    ['request', users],
    ['inline', true],
    ['profile', USER],
    ['sign-out', undefined],
  ] as const)
    assert.deepEqual(await call(name, value), { ok: true }, name);
  assert.deepEqual(done, [
    ['request', users],
    ['preference', true],
    ['profile', USER],
    ['sign-out', undefined],
  ]);
  for (const [name, value] of [
    ['request', { action: 'layer-release', layer: 'x' }],
    ['request', { action: 'admin-users', search: 'x'.repeat(16_384) }],
    ['request', undefined],
    ['profile', USER.toUpperCase()],
    ['state-of-all', undefined],
  ] as const)
    await assert.rejects(call(name, value), /^Error: Unknown administration action$/, name);
  await assert.rejects(room.answer({ window, mainFrame: false }, { name: 'state' }), /Untrusted/);
  const stranger = await shell.open({ path: '/' });
  await assert.rejects(room.answer({ window: stranger, mainFrame: true }, { name: 'state' }), /Untrusted/);
  assert.equal(done.length, 4);
});
