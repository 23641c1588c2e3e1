import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { test } from 'node:test';
import { inflateSync } from 'node:zlib';
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { Notice, TrayMenuItem } from '../../../platform/system/system.ts';
import { openDesktop } from '../../../tests/desktop.ts';
import { settled } from '../../../tests/waiting.ts';
import { GLOBAL_ROOM } from '../../shared/chat/global-room.ts';
import { type Language, nativeTranslator } from '../startup/native-ui-language.ts';
import { createCommunityNotice } from './community-notice.ts';
import { createNotices, type NoticeParts } from './notices-area.ts';
import { notificationOptions } from './notification-options.ts';
import { notificationRoute } from './notification-route.ts';
import { badgePng, createUnreadIndicator } from './unread-icon.ts';

const german = nativeTranslator(() => 'de');

test('only who isn’t reading the community chat gets a notice; who has paused hears nothing either', async () => {
  for (const shown of [true, false]) {
    for (const focused of [true, false]) {
      for (const chatOpen of [true, false]) {
        for (const paused of [true, false]) {
          const raised: string[] = [];
          const { main, chat, config } = await openDesktop();
          config.paused = paused;
          if (chatOpen) chat.rooms.openGlobal(false);
          else chat.rooms.closeGlobal();
          main.fire(focused ? 'focus' : 'blur');
          if (!shown) await main.hide();
          createCommunityNotice({
            system: {
              platform: 'linux',
              async notify({ title }) {
                raised.push(title);
                return undefined;
              },
            },
            icon: '/icon.png',
            t: german,
            isPaused: () => config.paused,
            isReading: () => chat.isReading(GLOBAL_ROOM),
            playSound: () => raised.push('tone'),
            openCommunity: () => {},
          })();
          await settled();
          const reading = shown && focused && chatOpen;
          const expected = paused ? [] : reading ? ['tone'] : ['Tivora · Alle Chats', 'tone'];
          assert.deepEqual(raised, expected, JSON.stringify({ shown, focused, chatOpen, paused }));
        }
      }
    }
  }
});

test('many messages are one new notice, which replaces the one before, however late the desktop answers', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  t.mock.method(performance, 'now', () => 0);
  const open = new Set<number>();
  const answers: (() => void)[] = [];
  let shown = 0;
  const raise = createCommunityNotice({
    system: {
      platform: 'linux',
      notify: (_: Notice) =>
        new Promise((done) => {
          const id = ++shown;
          answers.push(() => {
            open.add(id);
            done(() => open.delete(id));
          });
        }),
    },
    icon: '/icon.png',
    t: german,
    isPaused: () => false,
    isReading: () => false,
    playSound: () => {},
    openCommunity: () => {},
  });
  for (let message = 0; message < 100; message++) raise();
  await settled();
  t.mock.timers.tick(2000);
  for (const answer of answers.reverse()) answer();
  await settled();
  assert.deepEqual([...open], [2]);
});

test('Windows’ notices carry their link, escaped once; others are only silent', () => {
  const texts = { title: 'Mira & "Jonas"', body: '<b>', icon: '/a b.png' };
  const id = 'a'.repeat(64);
  const { toastXml, silent } = notificationOptions(texts, { type: 'layer', id }, 'win32');
  assert.equal(silent, true);
  assert.equal(
    toastXml,
    `<toast activationType="protocol" launch="tivora://notify/?type=layer&amp;id=${id}"><visual><binding template="ToastGeneric">` +
      '<image placement="appLogoOverride" src="file:///a%20b.png"/><text>Mira &amp; &quot;Jonas&quot;</text>' +
      '<text>&lt;b&gt;</text></binding></visual><audio silent="true"/></toast>',
  );
  assert.equal(notificationOptions(texts, { type: 'layer', id: 'no id' }, 'win32').toastXml, undefined);
  assert.equal(notificationOptions(texts, { type: 'global' }, 'linux').toastXml, undefined);
});

test('a notice of another account opens nothing of this one', () => {
  const mira = 'a'.repeat(32);
  for (const [owner, account, expected] of [
    [mira, mira, 'conversation'],
    ['', undefined, 'conversation'],
    [mira, 'b'.repeat(32), 'Diese Meldung gehört zu einem anderen Konto. Bitte mit diesem Konto anmelden.'],
    [mira, undefined, 'Diese Meldung gehört zu einem anderen Konto. Bitte mit diesem Konto anmelden.'],
  ] as const) {
    let went = '';
    const places = new Proxy({} as Parameters<typeof notificationRoute>[1], {
      get: (_, name) =>
        ({
          account: () => account,
          setError: (text: string) => (went = text),
          openConversation: () => (went = 'conversation'),
        })[String(name)] ?? (() => {}),
    });
    notificationRoute({ type: 'messages', id: mira, item: '', owner }, places);
    assert.equal(went, expected);
  }
});

test('what is unread opens in the window that shows it, and nothing comes between', async () => {
  const { chat, config } = await openDesktop(['https://shop.example/schuhe']);
  const page = chat.rooms.selected ?? '';
  const openedPlaces: string[] = [];
  let press = () => {};
  const tray = {
    setIcon() {},
    setTooltip() {},
    setMenu(items: readonly TrayMenuItem[]) {
      press = items.find(({ label = '' }) => /ungelesen/.test(label))?.run ?? press;
    },
  };
  const notices = createNotices({
    config,
    chat,
    appWindows: {},
    system: { tray: () => tray },
    t: german,
    isQuitting: () => false,
    newVersion: () => undefined,
    comeForward: () => openedPlaces.push('main window'),
    showChats: () => openedPlaces.push('chats'),
    push() {},
  } as unknown as NoticeParts);
  for (const room of [page, GLOBAL_ROOM]) {
    chat.store.receive({ id: room, room, sender: 'jonas', name: 'Jonas', text: 'Hallo', at: 1 });
    notices.tray.update();
    press();
    chat.store.read(room);
  }
  press();
  assert.deepEqual([openedPlaces, chat.rooms.communityOpen], [['chats', 'main window'], true]);
});

/** Four bytes for each pixel, read back from the file. */
function pixels(png: Buffer, size = 64): (x: number, y: number) => string {
  const start = png.indexOf('IDAT') + 4;
  const rows = inflateSync(png.subarray(start, start + png.readUInt32BE(start - 8)));
  return (x, y) =>
    rows
      .subarray(y * (size * 4 + 1) + 1 + x * 4)
      .subarray(0, 4)
      .toString('hex');
}

test('badges are exact to the pixel', () => {
  mkdirSync('build/screens', { recursive: true });
  for (const count of [1, 12, 99, 150]) writeFileSync(`build/screens/badge-${count}.png`, badgePng(count));
  const [white, red, clear] = ['ffffffff', 'ce2241ff', '00000000'];
  const overlay = pixels(badgePng(1, true));
  // One digit: 18 of 32 units wide, from unit 7, lines 5 to 23.
  assert.deepEqual(
    [overlay(13, 28), overlay(14, 28), overlay(16, 28), overlay(49, 28), overlay(50, 28)],
    [clear, white, red, white, clear],
  );
  assert.deepEqual([overlay(32, 9), overlay(32, 10), overlay(32, 45), overlay(32, 46)], [clear, white, white, clear]);
  // Row by row, the middle of the "1" at unit 15.
  assert.deepEqual([overlay(32, 19), overlay(28, 19), overlay(28, 22)], [white, red, white]);
  const many = pixels(badgePng(150));
  assert.deepEqual([many(8, 44), many(63, 44), many(12, 44)], [white, white, red]);
  assert.ok(badgePng(0).subarray(-4).equals(Buffer.from('ae426082', 'hex')));
});

test('the badge is drawn when the number, its language or the window changes, and told in full', () => {
  const drawn: string[] = [];
  let language: Language = 'de';
  const openWindow = (): Pick<ShellWindow, 'setBadge'> => ({
    setBadge: (png, text) => drawn.push(`${png ? 'overlay' : 'none'}: ${text}`),
  });
  let window = openWindow();
  const show = createUnreadIndicator({
    tray: { setIcon: (png) => drawn.push(png.length === 1 ? 'plain' : 'badge') },
    window: () => window,
    baseIcon: new Uint8Array(1),
    t: nativeTranslator(() => language),
  });
  for (const count of [0, 150, 150.7, 151, -3]) show(count);
  assert.deepEqual(drawn, [
    'plain',
    'none: Keine ungelesenen Nachrichten',
    'badge',
    'overlay: 150 ungelesene Nachrichten',
    'badge',
    'overlay: 151 ungelesene Nachrichten',
    'plain',
    'none: Keine ungelesenen Nachrichten',
  ]);
  show(2);
  window = openWindow();
  show(2);
  assert.deepEqual(drawn.slice(-3), [
    'overlay: 2 ungelesene Nachrichten',
    'badge',
    'overlay: 2 ungelesene Nachrichten',
  ]);
  language = 'en';
  show(2);
  assert.equal(drawn.at(-1), 'overlay: 2 unread messages');
});
