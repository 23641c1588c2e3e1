import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openApp, openServer } from '../../../tests/memory-app.ts';
import { settled, until } from '../../../tests/waiting.ts';

test('the page hears that something was asked for in another window before that comes', async (t) => {
  const mira = await openApp(t, { server: await openServer(t), name: 'Mira' });
  await mira.call('open-community', true);
  await mira.call('workspace', { detach: 'inbox', enabled: true });
  const own = await until(() => mira.shell?.windows.find(({ path, visible }) => visible && /surface=inbox/.test(path)));
  await settled();
  const before = mira.window.sent.length;
  await mira.shell?.call(own, 'workspace', { detach: 'inbox', enabled: false });
  assert.equal(mira.window.sent[before]?.channel, 'asked-elsewhere');
});

test('a new message brings the window forward that shows it, and takes nobody out of it', async (t) => {
  const server = await openServer(t);
  const mira = await openApp(t, { server, name: 'Mira' });
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await mira.call('open-community', true);
  await mira.call('workspace', { detach: 'inbox', enabled: true });
  const own = await until(() => mira.shell?.windows.find(({ path, visible }) => visible && /surface=inbox/.test(path)));
  await mira.window.hide();
  await mira.until(({ globalChat }) => globalChat.count === 2);

  for (const [text, isAway] of [
    ['Hallo', false],
    ['Ist jemand da?', true],
  ] as const) {
    if (isAway) await own.minimise();
    assert.deepEqual(await jonas.call('send-community-message', text), { ok: true });
    await mira.until(({ globalChat }) => globalChat.messages.some((message) => message.text === text));
    await settled();
    assert.deepEqual([mira.window.visible, own.bounds.state], [false, isAway ? 'maximised' : 'normal'], text);
    const rests = own.sent.some(({ channel }) => channel === 'rest-cursor');
    assert.deepEqual([own.focused, rests], [false, isAway], 'its user may write in another program');
  }
});
