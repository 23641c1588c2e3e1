// What the window says in each state, and its dialogues, in a real page.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { atRest, keepMessages } from '../../../../tests/at-rest.ts';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { BrowserTabRow } from '../../../shared/app-state.ts';
import { catalogue } from '../../../shared/texts/catalog.ts';
import { MOST_DRAFTS } from '../../../shared/workspace/words-draft.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

let alone: AlonePage;
before(async () => {
  alone = await openPage();
});
after(() => alone.close());

async function shown(selector: string): Promise<string | undefined> {
  const element = alone.page.locator(selector);
  return (await element.isVisible()) ? (await element.innerText()).replace(/\s+/g, ' ').trim() : undefined;
}

test('each state has its own words', async () => {
  const { config } = someState();
  const mira = { id: 'a', username: 'mira' };
  const url = 'https://shop.example/schuhe';
  const workspace = {
    ...someState().workspace,
    layerTarget: { type: 'page' as const, page: { url, title: 'Schuhe' } },
  };
  const tab = { id: 7, url, host: 'shop.example', title: 'Schuhe', pageId: 'one', visible: false } as BrowserTabRow;
  const browser = { id: 'b', name: 'Brave', collapsed: false, controls: true, count: 1, visibleCount: 0, tabs: [tab] };
  const hidden = {
    pluginConnected: true,
    browsers: [browser],
    workspace,
    rooms: [],
    selected: null,
    selectedPage: null,
  };
  for (const [change, selector, text] of [
    [{}, '#profile-name', 'Gast'],
    [{}, '#connection', 'Mit Tivora verbunden'],
    [{ connected: false }, '#connection', 'Verbindung wird hergestellt …'],
    [{ connected: false }, '#online-count', 'offline'],
    [{ local: true }, '#connection', 'Lokal verbunden'],
    [{ account: mira, accountSessionExpired: true }, '#connection', 'Anmeldung abgelaufen'],
    [
      { config: { ...config, serverUrl: 'http://chat.example/' } },
      '#http-notice .eyebrow',
      'UNVERSCHLÜSSELTE VERBINDUNG',
    ],
    [{ local: true, config: { ...config, serverUrl: 'http://127.0.0.1/' } }, '#http-notice', undefined],
    [{ error: 'Server nicht erreichbar.' }, '#error p', 'Server nicht erreichbar.'],
    [{ selected: null }, '#welcome h1', 'Wohin geht es heute?'],
    [{ selected: null, paused: true }, '#welcome h1', 'Eine kleine Pause. Bis gleich.'],
    [{ selected: null, paused: true }, '#welcome .acts', undefined],
    [{ selected: null, pluginConnected: true }, '#welcome .main', 'Browser verbinden'],
    [hidden, '#welcome p', 'Schalte das Auge ein, um diesen Chat zu öffnen.'],
    [hidden, '#welcome .acts', undefined],
    [{ paused: true }, '#pause', 'Fortsetzen'],
    [{ paused: true, signInEnd: 'deleted' }, '#connection', 'Konto gelöscht'],
    [{ paused: true, signInEnd: 'blocked' }, '#connection', 'Zugang gesperrt'],
    [{ paused: true, signInEnd: 'expired', error: 'Server nicht erreichbar.' }, '#own-pause', undefined],
    [{ chatDisabled: true }, '#send:enabled', undefined],
    [{ selected: 'site' }, '#scope-site[aria-pressed=true] small', '1 online'],
  ] as const) {
    await alone.push(someState(change));
    assert.equal(await shown(selector), text, `${selector} at ${JSON.stringify(change)}`);
  }
  // A first visit lasts until the app ends.
  await alone.page.evaluate(() => sessionStorage.setItem('tivora-first-visit', 'true'));
  await alone.push(someState({ selected: null }));
  assert.equal(await shown('#welcome h1'), 'Du bist bestimmt nicht allein hier.');
});

test('the longest name leaves the buttons beside it free', async () => {
  const { page } = alone;
  const name = 'W'.repeat(24);
  const account = { id: 'a', username: name } as never;
  await alone.push(someState({ account, config: { ...someState().config, name } }));
  await page.click('#settings');
  await page.waitForSelector('#settings-dialog[open]');
  await page.keyboard.press('Escape');
  const line = await page.$eval('#account-open', (button) => button.scrollHeight <= button.clientHeight);
  assert.ok(line, 'The account takes more than its line');
});

test('a minimised pane comes back even when nothing else changes', async () => {
  const { page } = alone;
  await alone.push(someState());
  for (const back of ['.workspace-placeholder button:text("Webseiten-Chat")', '#workspace-reset']) {
    await page.click('#chat-workspace [data-pane=websites] [title="Webseiten-Chat minimieren"]');
    assert.equal(await shown('#chat-title'), undefined);
    await page.click(back);
    assert.ok(await shown('#chat-title'), back);
  }
  const globalChat = { open: true, messages: [], unread: 0, count: 1 };
  await alone.push(someState({ globalChat, workspace: { ...someState().workspace, slots: ['inbox', null] } }));
  await page.click('#chat-workspace [data-pane=inbox] [title="Persönlich & Gruppen minimieren"]');
  await page.click('.community-chat');
  assert.ok(await page.isVisible('#community-message'));

  const other = { url: 'https://shop.example/socken', title: 'Socken' };
  const layerTarget = { type: 'page', page: other };
  await alone.push(someState({ workspace: { ...someState().workspace, layerTarget, slots: ['layer', 'websites'] } }));
  await page.click('#chat-workspace [data-pane=layer] [title="Second Layer minimieren"]');
  // A script opens a page, say that on which a friend is.
  type Layers = { openPage(page: object): Promise<unknown> };
  await page.evaluate((place) => (globalThis as never as { TivoraLayers: Layers }).TivoraLayers.openPage(place), other);
  assert.ok(await page.isVisible('#embedded-layer'));
});

test('a double click gives a pane one window of its own, and none to what takes its place', async () => {
  const { page, asked } = alone;
  await alone.push(someState({ workspace: { ...someState().workspace, slots: ['layer', 'websites'] } }));
  const earlier = asked.length;
  await page.dblclick('[data-pane=layer] [title="In einem eigenen Fenster öffnen"]');
  const calls = asked.slice(earlier).filter(([name]) => name === 'workspace');
  assert.deepEqual(calls, [['workspace', { layerPlacement: 'window' }]]);
});

test('whoever pauses in the middle of a sentence and types on stays hidden, and writes where they wrote', async () => {
  const { page, asked } = alone;
  const globalChat = { open: true, messages: [], unread: 0, count: 1 };
  const workspace = { ...someState().workspace, slots: ['websites', 'inbox'] as never };
  for (const field of ['#message', '#community-message']) {
    await alone.push(someState({ globalChat, workspace }));
    await page.click(field);
    await page.keyboard.type('Ich bin');
    asked.length = 0;
    await page.click('#pause');
    await alone.push(someState({ globalChat, workspace, paused: true, rooms: [], selected: null, selectedPage: null }));
    await page.keyboard.type(' dann mal weg');
    // The chat of a page goes with the pause, and its field with it.
    if (field !== '#message') assert.equal(await page.inputValue(field), 'Ich bin dann mal weg');
    await page.keyboard.press('Enter');
    assert.deepEqual(
      asked.filter(([name]) => name === 'toggle-pause'),
      [['toggle-pause', true]],
    );
  }
});

test('whoever closes the eye of a page in the middle of a sentence and types on stays unseen there', async () => {
  const { page, asked, answers } = alone;
  const show = (visible: boolean) => {
    const tab = { id: 1, pageId: 'one', siteId: 'site', url: 'https://shop.example/schuhe', title: 'Schuhe', visible };
    const tabs = [{ ...tab, host: 'shop.example', excluded: false, privacyRestricted: false }];
    return alone.push(someState({ browsers: [{ id: 'b', name: 'Firefox', controls: true, count: 1, tabs }] as never }));
  };
  answers['tab-visibility'] = async ({ visible }) => {
    await show(visible);
    return { ok: true };
  };
  await show(true);
  // What was half-written before the pause may wait here.
  await page.fill('#message', '');
  await page.keyboard.type('Ich bin');
  await page.hover('.room');
  // Under the pointer, a button's title turns into a tooltip.
  await page.click('.room [aria-label^="Unsichtbar machen"]');
  await page.locator('.room [aria-label^="Sichtbar machen"]:enabled').waitFor();
  await page.locator('#message:focus').waitFor();
  await page.keyboard.type(' gleich weg');
  assert.equal(await page.inputValue('#message'), 'Ich bin gleich weg');
  assert.equal(asked.filter(([name]) => name === 'tab-visibility').length, 1);
  await page.fill('#message', '');
  delete answers['tab-visibility'];
});

test('with all chats closed, the standard layout is about the website that one sees', async () => {
  const { page, asked } = alone;
  const url = 'https://shop.example/schuhe';
  const layerTarget = { type: 'page', page: { url, title: 'Schuhe' } };
  const workspace = { ...someState().workspace, layerTarget, websitesClosed: true, slots: ['layer', null] as never };
  await alone.push(someState({ selected: null, selectedPage: null, workspace }));
  asked.length = 0;
  await page.click('#workspace-reset');
  await until(() => asked.some(([name, value]) => name === 'open-page' && (value as { url: string }).url === url));
  await alone.push(someState());
});

test('the standard layout is about the Second Layer that stands there, not about a chat that waits behind its tab', async () => {
  const { page, asked } = alone;
  const layerTarget = { type: 'page', page: { url: 'https://shop.example/socken', title: 'Socken' } };
  await alone.push(someState({ workspace: { ...someState().workspace, slots: ['layer', null], layerTarget } }));
  asked.length = 0;
  await page.click('#workspace-reset');
  await until(() => asked.some(([name]) => name === 'workspace'));
  assert.deepEqual(asked.find(([name]) => name === 'workspace')?.[1], { restoreDefault: true, page: 'two' });
});

test('the open tab of a minimised chat opens it anew only when its place is taken', async () => {
  const { page, asked } = alone;
  const chatTabs = [{ id: 'one:one', room: 'one', page: 'one', title: '', scope: 'page', unread: 0 }] as const;
  const { workspace } = someState();
  for (const [slot, opened] of [
    ['websites', false],
    ['inbox', true],
  ] as const) {
    await alone.push(someState({ chatTabs }));
    await page.click('#chat-workspace [data-pane=websites] [title="Webseiten-Chat minimieren"]');
    await alone.push(someState({ chatTabs, workspace: { ...workspace, slots: [slot, null] } }));
    asked.length = 0;
    await page.click('.website-chat-tab.active > button');
    assert.equal(
      asked.some(([name]) => name === 'chat-tab'),
      opened,
      slot,
    );
  }
});

test('the keyboard passes lists by, moves inside them with arrows, and finds the panes as they stand', async () => {
  const { page } = alone;
  const { workspace } = someState();
  const url = 'https://www.shop.example/schuhe?farbe=rot';
  const layerTarget = { type: 'page', page: { url, title: 'Schuhe' } };
  const docked = (...slots: ['layer' | 'websites', 'layer' | 'websites']) =>
    someState({ workspace: { ...workspace, layerTarget, slots } });
  const focused = () => page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent?.trim());
  /** What Tab comes to on its way to the composer. */
  async function road(): Promise<(string | undefined)[]> {
    await page.focus('#pause');
    const stops: (string | undefined)[] = [];
    while (stops.at(-1) !== 'message' && stops.length < 25) {
      await page.keyboard.press('Tab');
      stops.push(await focused());
    }
    return stops;
  }
  await alone.push(docked('layer', 'websites'));
  // The buttons in the Second Layer count as well, so it has to be drawn.
  await page.frameLocator('.layer-frame').getByText('Second Layer konnte nicht geladen werden.').waitFor();
  assert.ok(await page.isVisible('.dock.same'), 'two views of one page have one roof');
  const stops = await road();
  assert.ok(stops.length < 21, stops.join(' > '));
  assert.deepEqual(stops.slice(-2), ['Second Layer', 'message'], 'a pane begins with what people write there');
  await alone.push(docked('websites', 'layer'));
  assert.ok(!(await road()).includes('Second Layer'));

  await page.focus('.dock-grip');
  await page.keyboard.press('ArrowRight');
  assert.equal(await page.evaluate(() => document.activeElement?.getAttribute('aria-label')), 'Links anordnen');
});

test('an arrow only opens a selector that acts at once', async () => {
  const { page, asked } = alone;
  await alone.push(someState());
  asked.length = 0;
  await page.focus('.workspace-choice select');
  for (const key of ['ArrowLeft', 'ArrowDown', 'Escape']) await page.keyboard.press(key);
  await page.getByRole('button', { name: 'Linke und rechte Ansicht tauschen' }).click();
  await until(() => asked.some(([name]) => name === 'workspace'));
  assert.deepEqual(
    asked.filter(([name]) => name === 'workspace'),
    [['workspace', { swap: true }]],
  );
});

test('no side stays blank, and an error stands in the window whatever is open', async () => {
  const { page } = alone;
  const { workspace } = someState();
  const error = 'Server nicht erreichbar.';
  await alone.push(someState({ error, workspace: { ...workspace, split: true, slots: [null, 'websites'] } }));
  assert.equal(await shown('.workspace-placeholder h2'), 'Platz für deine Webseite und dein nächstes Gespräch.');
  assert.equal(await page.getAttribute('.workspace-placeholder', 'data-slot'), 'left');
  await alone.push(someState({ error, workspace: { ...workspace, slots: ['inbox', null] } }));
  assert.equal(await shown('#error p'), error);
});

test('a narrow window names its list of pages and what is new there, and a chosen page closes it', async () => {
  const { page } = alone;
  const rooms = someState().rooms.map((room) => ({ ...room, unread: room.id === 'two' ? 3 : 0 }));
  const favourite = { id: 'f', url: 'https://backtag.example/', title: 'Backtag' };
  await alone.push(someState({ rooms, workspaceFavorites: [favourite] }));
  await page.setViewportSize({ width: 640, height: 900 });
  await page.getByRole('button', { name: 'Webseiten & Browser · 3 ungelesen' }).click();
  // The click goes to the row's edge: in its middle, small buttons come up below a pointer that rests.
  await page.click('[data-page] .go', { position: { x: 4, y: 4 } });
  await page.waitForSelector('.sidebar', { state: 'hidden' });
  await page.waitForFunction(() => document.activeElement?.id === 'message');
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('what others want shows where it waits, also in a narrow window, and a mention is one press away', async () => {
  const { page, answers, asked } = alone;
  const { layers } = someState();
  const mira = { id: 'a', username: 'mira' } as never;
  await alone.push(someState({ account: mira, layers: { ...layers, unread: 3, unreadInLayers: 1 } }));
  await page.getByRole('button', { name: 'Nachrichten & Einladungen 2 ungelesen' }).waitFor();
  await page.setViewportSize({ width: 640, height: 900 });
  await page.getByRole('button', { name: 'Unterhaltungen · 2 ungelesen' }).click();
  await page.locator('#personal-chats').waitFor();
  await page.keyboard.press('Escape');

  const notice = { conversation: '', layer: 'b'.repeat(64), content: 'c'.repeat(32) };
  const items = [
    { ...notice, id: 'read', kind: 'replies', seen: true },
    { ...notice, id: 'friend', kind: 'friends', seen: false },
    { ...notice, id: 'named', kind: 'mentions', seen: false, comment: 'd'.repeat(32) },
  ];
  const badge = page.getByRole('button', { name: 'Antworten und Erwähnungen · 1 ungelesen' });
  // On a slow line, the member writes in a chat by the time that the mention is found.
  const { promise: written, resolve: goOn } = Promise.withResolvers<void>();
  let answered = 0;
  // The list of conversations may make requests as well.
  answers['layer-request'] = async ({ action }: { action: string }) => {
    if (action === 'notifications') await written;
    answered++;
    return { ok: true, items: action === 'notifications' ? items : [], more: false };
  };
  const link = `tivora://share/comment?id=${'d'.repeat(32)}`;
  const did = () =>
    asked.flatMap(([name, value]) =>
      name === 'open-link' ? value : ((value as { action?: string })?.action === 'notification-read' && value) || [],
    );
  await badge.click();
  await page.locator('#message').pressSequentially('Und');
  const before = answered;
  goOn();
  await until(() => answered > before);
  await page.fill('#message', '');
  assert.deepEqual(did(), [], 'nobody is taken away from their words');
  await badge.click();
  await until(() => did().length > 1);
  assert.deepEqual(did(), [link, { action: 'notification-read', id: 'named' }]);
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('what only a newer server tells of stands in the list to which its notification leads', async () => {
  const { page, answers, asked } = alone;
  const item = { kind: 'anniversary', username: 'Jonas', created: 1, conversation: '', layer: '', content: '' };
  answers['layer-request'] = ({ action }: { action: string }) => ({
    ok: true,
    items: action === 'notifications' ? [{ ...item, id: 'new', seen: false }] : [],
    more: false,
  });
  await alone.push(someState({ account: { id: 'a', username: 'mira' } as never }));
  await alone.lead({ type: 'news' });
  await page.locator('#personal-chats').getByRole('button', { name: 'Jonas' }).click();
  await until(() => asked.some(([, value]) => (value as { id?: string })?.id === 'new'));
});

test('a narrow window shows all tools, also with news at both of its sides', async () => {
  const { page } = alone;
  const { rooms, layers, workspace } = someState();
  await alone.push(
    someState({
      account: { id: 'a', username: 'mira' } as never,
      rooms: rooms.map((room) => ({ ...room, unread: 3 })),
      layers: { ...layers, unread: 3 },
      workspace: { ...workspace, slots: ['layer', 'websites'] },
    }),
  );
  for (const width of [640, 800, 899]) {
    await page.setViewportSize({ width, height: 900 });
    const hidden = await page.$eval('.workspace-tools', (bar) => bar.scrollWidth - bar.clientWidth);
    assert.equal(hidden, 0, `${width} px`);
  }
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('a search takes its words along, and one press of Escape ends it', async () => {
  const { page } = alone;
  await page.fill('#search', 'Finsternis');
  await page.press('#search', 'Enter');
  const words = page.locator('.search-all input');
  assert.deepEqual([await words.inputValue(), await page.inputValue('#search')], ['Finsternis', '']);
  await page.keyboard.press('Escape');
  await words.waitFor({ state: 'detached' });
});

test('the arrows of a row of tabs go with its last hidden tab', async () => {
  const { page } = alone;
  const layers = (count: number) =>
    Array.from({ length: count }, (_, place) => {
      const url = `https://shop.example/${place}`;
      return { key: `embedded:${place}`, url, title: `Wanderschuhe ${place}`, active: place === count - 1 };
    });
  const back = page.locator('[data-row=layer] .turn button').first();
  await alone.push(someState({ layerWindows: layers(12) }));
  await back.waitFor();
  await alone.push(someState({ layerWindows: layers(1) }));
  await back.waitFor({ state: 'hidden' });
});

test('a low window leaves its room to the messages, until somebody asks for the figures', async () => {
  const { page, answers } = alone;
  answers['layer-request'] = () => ({ ok: true, items: [], registered: 12 });
  await alone.push(someState({ dashboardRevision: 1 }));
  await page.waitForSelector('#community-summary');
  await page.setViewportSize({ width: 720, height: 450 });
  await page.waitForSelector('#community-summary', { state: 'hidden' });
  const height = await atRest(page, async () => (await page.locator('.sheet').boundingBox())?.height);
  assert.ok(height && height > 300, `${height} px`);
  await page.click('.numbers-button');
  await until(async () => (await shown('#community-summary'))?.includes('12'));
  await page.click('.numbers-button');
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('the sheet stands still when the figures below it come, and takes their room when there are none', async () => {
  const { page, answers } = alone;
  const height = async () => (await page.locator('.sheet').boundingBox())?.height ?? 0;
  const open = async () => {
    const { promise, resolve } = Promise.withResolvers<object>();
    answers['layer-request'] = () => promise;
    await page.reload();
    await page.waitForSelector('#community-dashboard');
    return { before: await height(), answer: resolve };
  };
  const { before, answer } = await open();
  answer({ ok: true, registered: 12 });
  await until(async () => (await shown('#community-summary'))?.includes('12'));
  assert.equal(await height(), before);
  (await open()).answer({ ok: false });
  await until(async () => (await height()) > before);
  delete answers['layer-request'];
});

test('with little room, a button keeps its clicks to itself', async () => {
  const { page } = alone;
  await alone.push(someState({ workspace: { ...someState().workspace, slots: ['layer', 'websites'] } }));
  for (const [width, height, button] of [
    [1440, 600, '#pause'],
    [800, 600, '#pause'],
    [1000, 800, '#room-people'],
  ] as const) {
    await page.setViewportSize({ width, height });
    // This trial waits as long as something else would take the click.
    await page.click(button, { trial: true });
  }
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('whoever writes in one of two panes writes on there when the window leaves room for one', async () => {
  const { page } = alone;
  const showing = (left: PaneKind, right: PaneKind | null) =>
    someState({ mainView: 'messages', workspace: { ...someState().workspace, slots: [left, right] } });
  await page.setViewportSize({ width: 1440, height: 900 });
  await alone.push(showing('websites', null));
  // What somebody opened last would come in front otherwise.
  await alone.push(showing('websites', 'inbox'));
  await page.click('#message');
  await page.keyboard.type('Ist das ');
  await page.setViewportSize({ width: 800, height: 520 });
  await page.locator('[data-pane=inbox]').waitFor({ state: 'hidden' });
  await page.keyboard.type('wahr?');
  assert.equal(await page.inputValue('#message'), 'Ist das wahr?');
  await page.fill('#message', '');
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('a dialogue closes by a click beside it, but not by a press that began inside', async () => {
  const { mouse } = alone.page;
  await alone.push(someState());
  const openDialogId = () => alone.page.evaluate(() => document.querySelector('dialog:modal')?.id);
  await alone.page.click('#add');
  const box = await alone.page.locator('#add-dialog').boundingBox();
  assert.ok(box);
  await mouse.move(box.x + 20, box.y + 20);
  await mouse.down();
  await mouse.move(10, 10);
  await mouse.up();
  assert.equal(await openDialogId(), 'add-dialog');
  await mouse.click(10, 10);
  assert.equal(await openDialogId(), undefined);
});

test('a double click opens a dialogue and leaves it open, or closes it and presses nothing behind it', async () => {
  const { page } = alone;
  const openDialogId = () => page.evaluate(() => document.querySelector('dialog:modal')?.id);
  await page.dblclick('#add');
  assert.equal(await openDialogId(), 'add-dialog');
  const box = await page.locator('#add-dialog .x').boundingBox();
  assert.ok(box);
  await page.evaluate(({ x, y }) => {
    const behind = document.createElement('button');
    behind.id = 'behind';
    behind.style.cssText = `position: fixed; left: ${x}px; top: ${y}px; width: 40px; height: 40px; z-index: 9`;
    behind.onclick = () => behind.remove();
    document.body.append(behind);
  }, box);
  await page.dblclick('#add-dialog .x');
  assert.equal(await openDialogId(), undefined);
  await page.click('#behind');
  assert.equal(await page.locator('#behind').count(), 0);
});

test('a message outlives the dialogue that it was said in', async () => {
  const { page } = alone;
  const undo = await keepMessages(page);
  await page.click('#pair');
  await page.click('#copy-code');
  await page.getByText('Kopplungscode kopiert.').waitFor();
  await page.keyboard.press('Escape');
  await page.waitForSelector('#pair-dialog', { state: 'hidden' });
  // The message moves out of the dialogue once that has told that it closed.
  await until(async () => (await shown('#toast')) === 'Kopplungscode kopiert.');
  await undo();
});

test('a refused address stays in its field, a refused design changes nothing', async () => {
  const { page, answers } = alone;
  answers['add-page'] = () => ({ ok: false, error: 'Diese Domain existiert nicht. Bitte die Adresse prüfen.' });
  await page.click('#add');
  await page.fill('#url-input', 'nirgends.example');
  await page.press('#url-input', 'Enter');
  await page.getByText('Diese Domain existiert nicht.').waitFor();
  assert.equal(await page.inputValue('#url-input'), 'nirgends.example');
  await page.keyboard.press('Escape');

  answers['set-preference'] = () => ({ ok: false });
  await page.click('#workspace-theme');
  await page.getByText('Das Design konnte nicht gespeichert werden.').waitFor();
  assert.equal(await page.getAttribute('html', 'data-theme'), 'light');
});

test('what others see of a member stands in its dialogue as it is, also after a refusal', async () => {
  const { page, answers } = alone;
  const stored = { visible: false, websiteVisible: true, layerVisible: true, shareActivity: true };
  answers['layer-request'] = () => ({ ok: false, error: 'Keine Antwort.', status: 504 });
  await alone.push(someState({ account: { id: 'a', username: 'mira' } as never }));
  await page.click('#workspace-visibility');
  await page.locator('.visibility-dialog').getByText('Keine Antwort.').waitFor();
  const choices = page.locator('.visibility-dialog select');
  assert.equal(await choices.count(), 5, 'it goes on by itself');
  answers['layer-request'] = ({ prefs = {} }: { prefs?: object }) =>
    Object.keys(prefs).length ? { ok: false, error: 'Nicht erreichbar.' } : { ok: true, prefs: stored, items: [] };
  const shown = () => choices.evaluateAll((all) => all.map((choice) => (choice as HTMLSelectElement).value).join(' '));
  const expected = 'account visible no no yes';
  await until(async () => (await shown()) === expected);
  await choices.nth(2).selectOption('yes');
  await page.getByText('Nicht erreichbar.').waitFor();
  assert.equal(await shown(), expected);
  // The server takes the choice, and its answer is lost: nobody may read then that they are hidden.
  answers['layer-request'] = ({ prefs = {} }: { prefs?: object }) => {
    Object.assign(stored, prefs, { visible: true });
    return Object.keys(prefs).length
      ? { ok: false, error: 'Nicht erreichbar.' }
      : { ok: true, prefs: stored, items: [] };
  };
  stored.layerVisible = false;
  await choices.nth(2).selectOption('yes');
  await until(async () => (await shown()) === 'account visible yes no yes');
  // Whoever has gone on hears of a refusal all the same.
  const refusal = Promise.withResolvers<object>();
  answers['layer-request'] = () => refusal.promise;
  await choices.nth(2).selectOption('no');
  await page.keyboard.press('Escape');
  await page.locator('.visibility-dialog').waitFor({ state: 'detached' });
  refusal.resolve({ ok: false, error: 'Bitte später.' });
  await page.locator('#toast').getByText('Bitte später.').waitFor();
  delete answers['layer-request'];
  await alone.push(someState());
});

test('Ctrl+A outside a field selects what was clicked last, and never the whole window', async () => {
  const { page } = alone;
  await alone.push(someState());
  const selected = async (place: string) => {
    await page.evaluate(() => getSelection()?.removeAllRanges());
    await page.click(place);
    await page.keyboard.press('Control+a');
    return page.evaluate(() => {
      const { isCollapsed = true, focusNode = null } = getSelection() ?? {};
      return isCollapsed ? '' : (focusNode as HTMLElement).dataset.pane || (focusNode as HTMLElement).id;
    });
  };
  assert.equal(await selected('#chat-title'), 'websites');
  assert.equal(await selected('#community-freshness'), '');
  await page.click('#settings');
  // Nobody can reach what lies behind the dialogue.
  assert.equal(await selected('#settings-dialog h2'), 'settings-dialog');
  await page.keyboard.press('Escape');
});

test('in a low window, the button for which a dialogue is there stays in sight', async () => {
  const { page } = alone;
  await alone.push(someState());
  await page.setViewportSize({ width: 1000, height: 500 });
  await page.click('#settings');
  const button = page.locator('#settings-dialog .main');
  const isInSight = async () => {
    const { y = 0, height = 0 } = (await button.boundingBox()) ?? {};
    return y > 0 && y + height < 500;
  };
  await until(isInSight);
  // No field that a key leads to lies below the button.
  for (const field of await page.locator('#settings-dialog :is(input, select, textarea, button):visible').all()) {
    await field.focus();
    const isFree = await field.evaluate((element) => {
      const { left, top, height } = element.getBoundingClientRect();
      return element.contains(document.elementFromPoint(left + 10, top + height / 2));
    });
    assert.ok(isFree, await field.evaluate((element) => element.outerHTML.slice(0, 120)));
  }
  assert.ok(await isInSight());
  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1440, height: 900 });
});

test('the settings go out as they stand in the form; a failed change of language leaves the page usable', async () => {
  const { page, answers, asked } = alone;
  answers['set-preference'] = () => ({ ok: true });
  answers['reload-language'] = () => ({ ok: false });
  await alone.push(someState());
  asked.length = 0;
  await page.click('#settings');
  await page.fill('#name-input', 'Mira');
  await page.fill('#exclude-input', 'bank.example\narbeit.example');
  await page.selectOption('#app-language', 'en');
  await page.click('#settings-dialog .main');
  await page.getByText('Die Sprache ist gespeichert. Starte Tivora neu, um sie anzuwenden.').waitFor();
  assert.deepEqual(asked.find(([name]) => name === 'save-settings')?.[1], {
    allowInsecure: false,
    name: 'Mira',
    serverUrl: someState().config.serverUrl,
    serverToken: '',
    clearToken: false,
    excluded: 'bank.example\narbeit.example',
    autoStart: false,
    updateSound: true,
    notificationSound: 'klar',
  });
  await page.keyboard.press('Escape');
  await page.fill('#message', 'Es geht noch');
});

test('a late answer leaves the settings alone that were opened meanwhile', async () => {
  const { page, answers } = alone;
  let answer = (_: unknown) => {};
  answers['save-settings'] = () => new Promise((done) => (answer = done));
  await page.click('#settings');
  await page.click('#settings-dialog .main');
  await page.keyboard.press('Escape');
  await page.click('#settings');
  await page.waitForSelector('#settings-dialog[open]');
  answer({ ok: true });
  await page.getByText('Einstellungen gespeichert.').waitFor();
  assert.ok(await page.isVisible('#name-input'));
  await page.keyboard.press('Escape');
  delete answers['save-settings'];
});

test('saved texts can be read, copied and deleted', async () => {
  const { page, answers, asked } = alone;
  const items = [{ key: 'chat:two', value: { text: 'Noch nicht gesendet' }, at: 1 }];
  answers.drafts = () => ({ ok: true, profile: 'guest', items });
  await page.fill('#message', '');
  // A double click opens one dialogue.
  await page.dblclick('#recovered-drafts');
  await page.waitForSelector('.saved-drafts section');
  assert.equal(await page.inputValue('.saved-drafts textarea'), 'Noch nicht gesendet');
  await page.getByText('Entwurf löschen').click();
  await page.click('.question .bad');
  await page.getByText('Keine gesicherten Entwürfe.').waitFor();
  const [, saved] = asked.findLast(([name]) => name === 'save-draft') ?? [];
  assert.deepEqual(saved, { key: 'chat:two', value: null, profile: 'guest' });
  await page.click('.saved-drafts .x');
});

test('a deleted text is gone from its field, too, and a personal one waits until the chats are on again', async () => {
  const { page, answers } = alone;
  const vault = new Map<string, unknown>([['private:a', 'Bis morgen']]);
  const items = () => Array.from(vault, ([key, value]) => ({ key, value, at: 1 }));
  Object.assign(answers, {
    drafts: () => ({ ok: true, profile: 'guest', items: items() }),
    'save-draft': ({ key, value }: { key: string; value: unknown }) => {
      if (value === null) vault.delete(key);
      else vault.set(key, value);
      return { ok: true };
    },
  });
  // Without its query, many a page is not there, and its draft couldn't lead back.
  const layerPages = [{ url: 'https://shop.example/schuhe?farbe=rot', title: 'Rote Schuhe' }];
  await alone.push(someState({ rooms: someState().rooms.map((room) => ({ ...room, layerPages })) }));
  await page.fill('#message', 'Doch nicht');
  await alone.push(someState({ chatDisabled: true }));
  await page.click('#recovered-drafts');
  const draftOf = (name: string) => page.locator('.saved-drafts').getByRole('region', { name });
  await draftOf('Persönlich & Gruppen').getByText('Weiterschreiben').click();
  await page.getByText('Die Chat-Funktionen sind ausgeschaltet.').waitFor();
  await draftOf('Webseiten-Chat').getByText('shop.example/schuhe?farbe=rot').waitFor();
  await draftOf('Webseiten-Chat').getByText('Entwurf löschen').click();
  await page.click('.question .bad');
  await draftOf('Webseiten-Chat').waitFor({ state: 'detached' });
  await page.click('.saved-drafts .x');
  await until(async () => (await page.inputValue('#message')) === '');
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-save-drafts')));
  assert.deepEqual([...vault.keys()], ['private:a']);
  delete answers.drafts;
  delete answers['save-draft'];
  await alone.push(someState());

  // The disk is full: the main process has to know, because an update would throw the words away.
  const told = () => alone.asked.flatMap(([name, value]) => (name === 'drafts-saved' ? [value] : []));
  answers['save-draft'] = () => ({ ok: false });
  await page.fill('#message', 'Wichtig');
  await alone.saveDrafts(7);
  await until(() => told().length === 1);
  answers['save-draft'] = () => ({ ok: true });
  await alone.saveDrafts(8);
  await until(() => told().length === 2);
  assert.deepEqual(told(), [{ unsaved: 7 }, 8]);
  await page.fill('#message', '');
  // So many are all that there is room for.
  const full = Array.from({ length: MOST_DRAFTS }, (_, at) => ({ key: `chat:${at}`, value: 'Bis morgen', at }));
  answers.drafts = () => ({ ok: true, profile: 'guest', items: full });
  await alone.saveDrafts(9);
  await until(() => told().length === 3);
  answers['save-draft'] = () => ({ ok: false });
  await page.fill('#message', 'Noch etwas');
  await page.locator('#toast').getByText('Bitte zuerst ältere Entwürfe löschen.').waitFor();
  await page.fill('#message', '');
  delete answers.drafts;
  delete answers['save-draft'];
});

test('on a line that doesn’t answer, the saved texts come first, and the names of their conversations later', async () => {
  const { page, answers } = alone;
  const account = { id: 'a'.repeat(32), username: 'mira' } as never;
  const talk = { id: 'b'.repeat(32), type: 'group', name: 'Teestunde', members: [] };
  const answer = Promise.withResolvers<object>();
  answers['layer-request'] = ({ action }: { action: string }) =>
    action === 'conversations' ? answer.promise : { ok: true, items: [] };
  answers.drafts = () => ({
    ok: true,
    profile: 'guest',
    items: [{ key: `private:${talk.id}`, value: 'Bis morgen', at: 1 }],
  });
  await alone.push(someState({ account }));
  await page.click('#recovered-drafts');
  const saved = page.locator('.saved-drafts');
  await saved.getByText('Weiterschreiben').waitFor();
  answer.resolve({ ok: true, items: [talk] });
  await saved.getByText('Teestunde').waitFor();
  await page.keyboard.press('Escape');
  delete answers['layer-request'];
  delete answers.drafts;
  await alone.push(someState());
});

test('each saved text names its page, and leads there', async () => {
  const { page, answers, asked } = alone;
  const closed = { url: 'https://tee.example/oolong', scope: 'page', title: 'Webseiten-Chat' };
  const comment = { url: 'https://shop.example/schuhe', content: 'c'.repeat(32), title: 'Kommentar schreiben' };
  const values = { 'chat:two': {}, 'chat:gone': closed, 'editor:x:0': comment, global: {}, 'editor:y:0': {} };
  const items = Object.entries(values).map(([key, value]) => ({ key, value: { ...value, text: 'Und?' }, at: 1 }));
  answers.drafts = () => ({ ok: true, profile: 'guest', items });
  const seen = [];
  for (const place of [0, 1, 2, 3]) {
    await page.click('#recovered-drafts');
    const draft = page.locator('.saved-drafts section').nth(place);
    const name = await draft.locator('.note').innerText();
    asked.length = 0;
    await draft.locator('.btn.soft').click();
    await page.locator('.saved-drafts').waitFor({ state: 'detached' });
    seen.push([name, ...(asked.find(([request]) => request.startsWith('open-')) ?? [])]);
    if (place > 0) continue;
    // The next letters go to the draft's chat, and not to the last one, nor to the button that opened the dialogue.
    assert.equal(await page.locator('#message:focus').count(), 0);
    await alone.push(someState({ selected: 'two', selectedPage: 'two' }));
    await page.waitForSelector('#message:focus');
    assert.equal(await page.inputValue('#message'), 'Und?');
  }
  const beside = { mode: 'chat', preservePanes: true, fromSidebar: true };
  assert.deepEqual(seen, [
    ['shop.example/socken', 'open-page', { url: 'https://shop.example/socken', scope: 'page', ...beside }],
    ['tee.example/oolong', 'open-page', { url: closed.url, scope: 'page', ...beside }],
    ['shop.example/schuhe', 'open-layer', { url: comment.url, title: 'shop.example', content: comment.content }],
    ['Alle Chats', 'open-community', true],
  ]);
  delete answers.drafts;
});

test('a window of its own shows the list that could not be brought back there', async () => {
  const { page, answers } = alone;
  const layout = JSON.stringify({ hidden: { right: true, top: true } });
  answers.state = () => someState({ rendererPrefs: { 'tivora-frame-v1': layout } });
  await page.goto(`${page.url()}?surface=inbox`);
  for (const part of ['#personal-chats', '#pause']) await page.locator(part).waitFor();
  assert.equal(await page.locator('.frame-close').count(), 0);
  // The window stays while the chats are off, and says so.
  await alone.push(someState({ chatDisabled: true }));
  await page.locator('[data-pane=inbox]').getByText('Die Chat-Funktionen sind ausgeschaltet.').waitFor();
});

test('a refused domain is named in the language of the page', async () => {
  const { page, answers } = alone;
  const french = someState({ rendererPrefs: { 'tivora-app-language-v1': 'fr' } });
  answers.state = () => french;
  answers['save-settings'] = () => ({ ok: false, error: 'Ungültige ausgeschlossene Domain: intranet' });
  await page.goto(page.url().replace(/\?.*/, ''));
  await page.click('#settings');
  await page.click('#settings-dialog .main');
  await page.getByText('Ce domaine exclu n’est pas valide : intranet').waitFor();
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'exclude-input');
});

test('what somebody tells of themselves is read in the language of the page', async () => {
  const { page, answers } = alone;
  const fields = { country: 'Spanien', languages: 'Spanisch; Plattdeutsch', birthDate: '1990-05-23' };
  const members = [
    { id: 'a'.repeat(32), username: 'mira', guest: false, fields },
    { id: null, username: 'Gast', guest: true, fields: {} },
  ];
  answers.participants = () => ({ ok: true, members, total: 2, guests: 1, unlisted: 0, checkedAt: 0 });
  await page.evaluate(() => {
    const { TivoraParticipants } = globalThis as unknown as { TivoraParticipants: { open(room: string): unknown } };
    void TivoraParticipants.open('one');
  });
  const told = page.locator('.participants dd');
  await told.first().waitFor();
  assert.deepEqual(await told.allInnerTexts(), ['23 mai 1990', 'Espagne', 'espagnol, Plattdeutsch']);
  assert.equal(await page.locator('.participants li b').last().innerText(), 'Invité');
});

test('scripts outside this app find all translations, in order', async () => {
  const table = await alone.page.evaluate(
    () => (globalThis as unknown as { TivoraAppMessages: object }).TivoraAppMessages,
  );
  assert.deepEqual(Object.entries(table), Object.entries(catalogue()));
});
