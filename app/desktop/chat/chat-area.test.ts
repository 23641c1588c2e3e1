import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openDesktop } from '../../../tests/desktop.ts';
import { until } from '../../../tests/waiting.ts';
import { roomFor } from '../../shared/addresses/urls.ts';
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

  main.fire('focus');
  assert.equal(chat.isReadingTalk('mira'), false);
  await act({ conversation: 'mira' });
  assert.deepEqual(
    [chat.isReadingTalk('mira'), chat.isReadingTalk('jonas'), chat.isReading(GLOBAL_ROOM)],
    [true, false, false],
  );
  main.fire('blur');
  assert.equal(chat.isReadingTalk('mira'), false);
});

test('a chosen tab comes forward, also in a window of its own', async () => {
  const { main, chat, workspace, call, act } = await openDesktop([SHOES]);
  await call('open-page', { url: SHOES, mode: 'chat' }, 'main');
  await act({ detach: 'websites', enabled: true });
  const own = workspace.windows.get('websites');
  await main.focus();
  assert.equal(own?.focused, false);
  await call('chat-tab', { id: chat.rooms.tabs.all()[0]?.id }, 'main');
  assert.equal(own?.focused, true);
});

test('above a chat that several addresses share, the one that somebody was at opens in their browser', async () => {
  const [first, second] = ['https://shop.example/watch?v=1', 'https://shop.example/watch?v=2'];
  const { opened, call } = await openDesktop([first, second]);
  await call('open-page', { url: second }, 'main');
  await call('open-in-browser', undefined, 'main');
  assert.deepEqual(opened, [second]);
});

test('only what stands in view in front of its reader is read', async () => {
  const { main, chat, act, call } = await openDesktop([SHOES]);
  await call('open-page', { url: SHOES }, 'main');
  await act({ place: 'layer', position: 'full' });
  main.fire('focus');
  const room = chat.rooms.selected ?? '';
  chat.store.receive({ id: '1', room, sender: 'jonas', name: 'Jonas', text: 'Hallo', at: 1 }, chat.isReading(room));
  assert.equal(chat.store.total(), 1);
  await act({ place: 'websites', position: 'right' });
  assert.equal(chat.store.total(), 0);
  await call('unseen-panes', ['websites'], 'main');
  assert.equal(chat.isReading(room), false, 'minimised, or behind another pane');
});

test('what is new in a chat that nothing shows any more doesn’t count', async () => {
  const { chat, parts } = await openDesktop([SHOES]);
  const [page = '', site = ''] = chat.rooms.catalogue.keys();
  for (const [id, room] of ['gone'.padEnd(64, '0'), page, site, GLOBAL_ROOM].entries())
    chat.store.receive({ id: `${id}`, room, sender: 'jonas', name: 'Jonas', text: 'Hallo', at: 1 });
  // A Second Layer alone had the first room, and shows another page now.
  parts.onSynced();
  assert.deepEqual([...chat.store.unread.keys()], [page, site, GLOBAL_ROOM]);
});

test('words that wait for others still go where they were written', async () => {
  const { chat, call } = await openDesktop([SHOES, 'https://shop.example/socken']);
  const sent: unknown[] = [];
  Object.assign(chat.link, { send: async ({ room }: { room: string }) => void sent.push(room) });
  const [shoes, socks] = [...chat.rooms.catalogue.values()].filter(({ scope }) => scope === 'page');
  await call('select-room', socks?.id, 'main');
  for (const [room, ok] of [
    [shoes?.id, true],
    ['f'.repeat(64), false],
  ] as const) {
    assert.equal((await call('send-message', { text: 'Hallo', room }, 'main')).ok, ok);
  }
  assert.deepEqual(sent, [shoes?.id]);
});

test('with more chats than fit, the server hears first of those that are open', async () => {
  const { chat, parts, call } = await openDesktop([SHOES, 'https://shop.example/socken']);
  const last = [...chat.rooms.catalogue.keys()].sort().at(-1);
  const page = [...chat.rooms.catalogue.values()].find(({ id, scope }) => scope === 'page' && id !== last)?.id;
  for (const room of [last, page]) await call('select-room', room, 'main');
  assert.deepEqual(parts.wanted().ids.slice(0, 3), [page, GLOBAL_ROOM, last]);
});

test('a message to everybody opens the community chat in a free place, and closes nobody’s own', async () => {
  const { chat, config, website, call, act, revealed } = await openDesktop([SHOES]);
  await call('open-page', { url: SHOES }, 'main');
  chat.rooms.openGlobal(true);
  assert.deepEqual([config.workspace.slots, chat.rooms.communityOpen], [['layer', 'websites'], false]);
  await act({ conversation: 'mira' });
  chat.rooms.openGlobal(true);
  assert.deepEqual([config.workspace.conversation, chat.rooms.communityOpen], ['mira', false]);
  await act({ close: 'inbox' });
  chat.rooms.openGlobal(true);
  assert.deepEqual([config.workspace.slots, chat.rooms.communityOpen], [['layer', 'inbox'], true]);
  await call('open-community', false, 'main');
  await act({ place: 'layer', position: 'full' });
  chat.rooms.openGlobal(true);
  assert.deepEqual([config.workspace.slots, chat.rooms.communityOpen], [['layer', null], false]);
  await act({ place: 'layer', position: 'left' });
  website.open = true;
  chat.rooms.openGlobal(true);
  assert.deepEqual([config.workspace.slots, chat.rooms.communityOpen], [['layer', null], false]);
  assert.deepEqual(revealed, ['community'], 'the window comes only where the chat stands');
});

test('a page whose title never rests keeps no other out of its room', async () => {
  const { chat } = await openDesktop();
  let lists = 0;
  Object.assign(chat.link, { sync: () => lists++ });
  const title = setInterval(chat.rooms.rebuild, 50);
  await until(() => lists > 0).finally(() => clearInterval(title));
});

test('a followed map’s addresses push out no chat that somebody used', async () => {
  const { chat, config } = await openDesktop();
  const { rooms } = chat;
  const visit = (url: string, use: (page: string) => void) => {
    const page = roomFor(url)?.id ?? '';
    rooms.manualPages.set(page, { url, title: '' });
    rooms.rebuild();
    use(page);
    rooms.manualPages.delete(page);
    rooms.rebuild();
    return page;
  };
  const used = [
    visit(SHOES, rooms.selectRoom),
    visit('https://map.example/written', (page) => {
      rooms.followPage(page);
      rooms.useTab();
    }),
  ];
  for (let place = 0; place < 510; place++) visit(`https://map.example/@${place}`, rooms.followPage);
  const saved = config.workspace.chatTabs.map(({ page }) => page);
  assert.deepEqual(saved.slice(0, 2), used);
  assert.ok(saved.length <= 501);
});

test('what was closed once about the connection comes back only after something has worked', async () => {
  const { chat, parts } = await openDesktop();
  const reads: string[] = [];
  const fail = () => {
    parts.onError('Nicht erreichbar.');
    reads.push(chat.error());
  };
  fail();
  chat.setError('');
  fail();
  parts.onWorking();
  fail();
  assert.deepEqual(reads, ['Nicht erreichbar.', '', 'Nicht erreichbar.']);

  // An error from elsewhere stays, whatever becomes of the connection.
  chat.setError('Die Anmeldung ist abgelaufen.');
  fail();
  parts.onError('Zu viele Nachrichten.');
  parts.onWorking();
  assert.deepEqual([reads.at(-1), chat.error()], Array(2).fill('Die Anmeldung ist abgelaufen.'));
  chat.setError('');
  assert.equal(chat.error(), '');
});

test('a tab that is closed where no chat is in view opens none', async () => {
  const { chat, config, call, act } = await openDesktop([SHOES, 'https://shop.example/socken']);
  const [shoes, socks] = [...chat.rooms.catalogue.values()].filter(({ scope }) => scope === 'page');
  for (const page of [shoes?.id, socks?.id]) await call('chat-tab', { room: page, page }, 'main');
  await act({ place: 'layer', position: 'full' });
  await call('chat-tab', { id: `${socks?.id}:${socks?.id}`, close: true }, 'main');
  assert.deepEqual([chat.rooms.selected, config.workspace.slots], [shoes?.id, ['layer', null]]);
});
