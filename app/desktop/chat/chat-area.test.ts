import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openDesktop } from '../../../tests/desktop.ts';
import { GLOBAL_ROOM } from '../../shared/chat/global-room.ts';

const SHOES = 'https://shop.example/schuhe';

test('a chat is read where it is shown, also in a window of its own', async () => {
  const { main, chat, workspace, call, act } = await openDesktop([SHOES]);
  await call('open-page', { url: SHOES, mode: 'chat' }, 'main');
  await call('open-community', true, 'main');
  const read = () => [GLOBAL_ROOM, chat.rooms.selected ?? ''].map(chat.isReading);
  main.fire('focus');
  assert.deepEqual(read(), [true, true]);
  for (const [pane, expected] of [
    ['inbox', [true, false]],
    ['websites', [false, true]],
  ] as const) {
    await act({ detach: pane, enabled: true });
    main.fire('blur');
    await workspace.windows.get(pane)?.focus();
    // Drawing the windows brings the derived fields of the layout up to date.
    workspace.state();
    assert.deepEqual(read(), expected, pane);
    await act({ detach: pane, enabled: false });
  }
});

test('a message to everybody opens the community chat, but never takes the chat from who is reading it', async () => {
  const { main, chat, config, call } = await openDesktop([SHOES]);
  await call('open-page', { url: SHOES }, 'main');
  main.fire('focus');
  chat.rooms.openGlobal(true);
  assert.deepEqual(config.workspace.slots, ['layer', 'websites']);
  main.fire('blur');
  chat.rooms.openGlobal(true);
  assert.deepEqual(config.workspace.slots, ['layer', 'inbox']);
});
