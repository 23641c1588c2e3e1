// Names, the cards at them, and who is where, in a real page.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { rest } from '../../../../tests/at-rest.ts';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { profile } from '../../../../tests/profiles.ts';
import { until } from '../../../../tests/waiting.ts';

const idOf = (number: number) => number.toString(16).padStart(32, '0');
const account = { id: idOf(999), username: 'mira', organization: null };
const line = (number: number) => ({
  id: String(number),
  room: 'one',
  sender: `connection ${number}`,
  accountId: idOf(number),
  name: `Mitglied ${number}`,
  text: 'Hallo',
  at: number * 1e6,
});

type Asked = { readonly action: string; readonly [field: string]: unknown };
let alone: AlonePage;
/** The server's answers by action. All other actions find nothing. */
let server: Record<string, (asked: Asked) => object>;
/** The requests for an action, but for that of one's own profile, which the page reads ahead. */
const requestsOf = (action: string) =>
  alone.asked.flatMap(([name, value]) =>
    name === 'layer-request' && (value as Asked).action === action && !(value as Asked).self ? [value] : [],
  );
const signedIn = (change = {}) => someState({ account, chatIdentity: 'account', ...change } as never);
const card = () => alone.page.getByRole('dialog', { name: 'Nutzeraktionen' });

const profileReply = (id: string, change = {}) => ({
  ok: true,
  profile: profile({
    id,
    username: `user${Number.parseInt(id, 16)}`,
    mine: id === account.id,
    canMessage: true,
    ...change,
  }),
});

before(async () => {
  alone = await openPage(signedIn());
  alone.answers['layer-request'] = (value: Asked) => server[value.action]?.(value) ?? { ok: true, items: [] };
  alone.answers['guest-contact'] = () => ({ ok: true, items: [] });
});
after(() => alone.close());
beforeEach(async () => {
  server = { 'profile-get': ({ user }) => profileReply(String(user)) };
  await alone.page.keyboard.press('Escape');
  while (await alone.page.locator('dialog[open]').count()) await alone.page.keyboard.press('Escape');
  await alone.push(signedIn({ messages: [1, 2, 999].map(line) }));
  alone.asked.length = 0;
});

test('a pointer that passes 300 names asks nothing; one that rests opens a card, and a click keeps it', async () => {
  const { page } = alone;
  await alone.push(signedIn({ messages: Array.from({ length: 300 }, (_, number) => line(number + 1)) }));
  await until(async () => (await page.locator('#messages .who-is').count()) === 300);
  const passed = await page.$$eval('#messages .who-is', (names) => {
    for (const name of names)
      for (const kind of ['pointerenter', 'pointerleave']) name.dispatchEvent(new PointerEvent(kind));
    return names.length;
  });
  await page.waitForTimeout(600);
  // The page reads the member's own profile ahead.
  const profileRequests = () => requestsOf('profile-get').filter((value) => !(value as Asked).self);
  assert.deepEqual([passed, profileRequests()], [300, []]);

  const name = page.locator('#messages .who-is').last();
  await name.hover();
  await card().getByText('Bad Tannau · Deutschland').waitFor();
  await page.mouse.move(0, 0);
  await card().waitFor({ state: 'detached' });
  // Nobody has pressed anything: the next space is for the page.
  assert.equal(await name.evaluate((button) => button === document.activeElement), false);
  await name.click();
  await page.mouse.move(0, 0);
  await page.waitForTimeout(200);
  assert.equal(await card().count(), 1);
  // Opened again, it shows what it knows.
  await page.keyboard.press('Escape');
  await name.click();
  await card().getByText('Aylin Demir').waitFor();
  assert.equal(profileRequests().length, 1);

  // A favourite earns points, which show on profiles.
  await page.keyboard.press('Escape');
  await page.locator('#chat-favorite').click();
  await page.locator('#chat-favorite[aria-pressed=true]').waitFor();
  await name.click();
  await until(() => profileRequests().length === 2);
});

test('the card offers what fits the reader and the profile', async () => {
  const { page, answers } = alone;
  const cases: [string, object, { signedIn?: false; own?: true; blocked?: true }, string[]][] = [
    ['a stranger', {}, {}, ['Profil anschauen', 'Private Nachricht', 'Blockieren']],
    ['who wants no messages', { canMessage: false }, {}, ['Profil anschauen', 'Blockieren']],
    ['oneself', {}, { own: true }, ['Profil anschauen']],
    ['blocked', { relationship: 'blocked', fields: {} }, {}, ['Profil anschauen', 'Profil melden']],
    ['blocked by a guest', {}, { signedIn: false, blocked: true }, ['Profil anschauen', 'Blockierung aufheben']],
    ['for a guest', {}, { signedIn: false }, ['Profil anschauen', 'Blockieren']],
  ];
  for (const [index, [who, change, { signedIn: member = true, own, blocked }, entries]] of cases.entries()) {
    const person = own ? 999 : 10 + index;
    server['profile-get'] = ({ user }) => profileReply(String(user), change);
    answers['guest-contact'] = () => ({ ok: true, items: [], blocked });
    await alone.push(member ? signedIn() : someState());
    await page.evaluate((user) => {
      const { TivoraProfiles } = globalThis as unknown as {
        TivoraProfiles: { name(target: object, label: string): HTMLElement };
      };
      document.getElementById('message')?.after(TivoraProfiles.name({ user }, 'Aylin'));
    }, idOf(person));
    await page.locator('#message + .who .who-is').click();
    await page.waitForFunction(() => !document.querySelector('.person-card')?.textContent?.includes('geladen'));
    assert.deepEqual(await card().locator('.menu button').allTextContents(), entries, who);
    await page.keyboard.press('Escape');
  }
});

test('scripts outside the app name who said something: a guest, and a member that only the chat knows', async () => {
  const { page, answers } = alone;
  answers['guest-contact'] = ({ operation }: { operation: string }) =>
    operation === 'info' ? { ok: true, blocked: false } : { ok: true, items: [] };
  for (const [peer, status, entries] of [
    [`g:${idOf(5)}`, 'Gast · kein öffentliches Kontoprofil', ['Blockieren']],
    [`u:${idOf(5)}`, 'Tivora-Mitglied', ['Profil anschauen', 'Blockieren']],
  ] as const) {
    await page.evaluate((guestId) => {
      const { TivoraProfiles } = globalThis as unknown as { TivoraProfiles: { messageName(line: object): Node } };
      document.getElementById('message')?.after(TivoraProfiles.messageName({ guestId, name: 'Emil' }));
    }, peer);
    await page.locator('#message + .who .who-is').click();
    const there = page.getByRole('dialog', { name: 'Emil' });
    await there.getByText(status).waitFor();
    assert.deepEqual(await there.locator('.menu button').allTextContents(), entries);
    await page.keyboard.press('Escape');
  }
});

test('somebody who is blocked at a name falls silent in the chat at once; a refusal stays in the card', async () => {
  const { page, answers } = alone;
  const countMessages = () => page.locator('#messages .msg').count();
  server.block = () => ({ ok: false, error: 'Bitte erneut versuchen.' });
  await page.locator('#messages .who-is').first().click();
  const block = card().getByRole('button', { name: 'Blockieren' });
  await block.click();
  await card().getByText('Bitte erneut versuchen.').waitFor();
  answers['guest-contact'] = () => ({ ok: true, items: [{ target: `u:${idOf(1)}` }] });
  server.block = () => ({ ok: true });
  const before = await countMessages();
  await block.click();
  await until(async () => (await countMessages()) === before - 1);
  assert.deepEqual(requestsOf('block').at(-1), { action: 'block', username: 'user1', value: true });
  answers['guest-contact'] = () => ({ ok: true, items: [] });
});

test('the list of a chat offers what fits each person in it', async () => {
  const { page, answers } = alone;
  const person = (number: number, change = {}) => ({
    id: idOf(number),
    username: `user${number}`,
    guest: false,
    fields: { displayName: `Mitglied ${number}`, city: 'Bad Tannau' },
    relationship: '',
    canRequest: true,
    canMessage: true,
    ...change,
  });
  const members = [
    person(1),
    person(2, { relationship: 'outgoing' }),
    person(3, { relationship: 'guest', canRequest: false, canMessage: false }),
    person(4, { canRequest: false, canMessage: false }),
    person(999, { mine: true }),
    { id: null, username: 'Gast', guest: true, guestId: `g:${idOf(7)}`, fields: {} },
    { id: null, username: 'Gast', guest: true, fields: {} },
  ];
  answers.participants = () => ({ ok: true, members, total: 8, guests: 2, unlisted: 1, checkedAt: 0 });
  await page.evaluate(() => {
    const { TivoraParticipants } = globalThis as unknown as { TivoraParticipants: { open(room: string): unknown } };
    void TivoraParticipants.open('a'.repeat(64));
  });
  const rows = page.locator('.participants li');
  await rows.first().waitFor();
  const offered = await rows.evaluateAll((all) =>
    all.map((row) => [...row.querySelectorAll('button')].map((button) => button.ariaLabel ?? 'Name').join()),
  );
  assert.deepEqual(offered, [
    'Name,Profil öffnen,Als Freund hinzufügen,Private Nachricht',
    'Name,Profil öffnen,Private Nachricht',
    'Name,Profil öffnen,Als Freund hinzufügen,Private Nachricht',
    'Name,Profil öffnen',
    'Name,Profil öffnen',
    'Name',
    '',
  ]);
  // The card of a name lies above the dialogue, which stays.
  await rows.first().locator('.who-is').click();
  await card().getByText('Bad Tannau · Deutschland').waitFor();
  await page.keyboard.press('Escape');
  server.friendship = () => ({ ok: false, error: 'Diese Anfrage ist nicht möglich.' });
  await rows.first().getByRole('button', { name: 'Als Freund hinzufügen' }).click();
  await page.locator('.participants').getByText('Diese Anfrage ist nicht möglich.').waitFor();
  assert.deepEqual(requestsOf('friendship'), [{ action: 'friendship', user: idOf(1), operation: 'request' }]);

  answers.participants = () => ({ ok: false, error: 'Die Chatverbindung wurde unterbrochen.' });
  await page.getByRole('button', { name: 'Aktualisieren' }).click();
  await page.locator('.participants').getByText('Die Chatverbindung wurde unterbrochen.').waitFor();
  assert.equal(await rows.count(), members.length, 'whoever was there can still be read');
});

test('a press just after a friend has come online writes to nobody else', async () => {
  const { page } = alone;
  const presence = { online: true, website: true, layer: false, chat: true };
  let online = [1, 2];
  server['friends-online'] = () => ({
    ok: true,
    items: online.map((number) => ({ id: idOf(number), username: `user${number}`, presence, activity: [] })),
    more: false,
  });
  server['conversation-create'] = () => ({ ok: true, id: idOf(7) });
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const look = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await look();
  await page.locator('#workspace-friends', { hasText: '2' }).click();
  await rest(page.getByRole('button', { name: 'Nachricht', exact: true }).first());
  online = [3, 1, 2];
  await look();
  await page.locator('.friends-online').getByText('user3').waitFor();
  const press = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  await press();
  assert.deepEqual(requestsOf('conversation-create'), []);
  // Whoever presses once more means it, and not the page that is still to come.
  const turned = new Promise((done) => Object.assign(alone.answers, { writing: done }));
  await press();
  await until(() => requestsOf('conversation-create').length > 0);
  await turned;
  assert.equal((requestsOf('conversation-create')[0] as Asked).username, 'user3');
  await page.clock.resume();
});

test('a press just after somebody else has come asks nobody else to be friends', async (t) => {
  const { page, answers, asked, push, close } = await openPage(signedIn());
  t.after(close);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  let present = [1, 2];
  answers.participants = () => {
    const members = present.map((number) => {
      const fields = { displayName: `Mitglied ${number}` };
      return { id: idOf(number), username: `user${number}`, guest: false, fields, relationship: '', canRequest: true };
    });
    return { ok: true, members, total: members.length, guests: 0, unlisted: 0, checkedAt: 0 };
  };
  await page.click('#room-people');
  await rest(page.locator('.participants').getByLabel('Als Freund hinzufügen').first());
  present = [3, 1, 2];
  await page.clock.runFor(10_000);
  await page.locator('.participants').getByText('Mitglied 3').waitFor();
  const press = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  const invited = () =>
    asked.flatMap(([, value]) =>
      (value as Asked | undefined)?.action === 'friendship' ? [(value as Asked).user] : [],
    );
  await press();
  assert.deepEqual(invited(), []);
  // Whoever presses once more means it.
  await press();
  await until(() => invited().join() === idOf(3));

  // The pointer rests there while the list opens.
  await page.keyboard.press('Escape');
  asked.length = 0;
  await page.press('#room-people', 'Enter');
  await page.locator('.participants').getByText('Mitglied 3').waitFor();
  await press();
  assert.deepEqual(invited(), []);
  await press();
  await until(() => invited().join() === idOf(3));

  // Neither does a press accept the friendship of somebody who has only just asked.
  await page.keyboard.press('Escape');
  let waiting = [1, 2];
  answers['layer-request'] = ({ action, user }: Asked) => {
    if (action === 'friendship') waiting = waiting.filter((number) => idOf(number) !== user);
    const items = waiting.map((number) => ({ id: idOf(number), username: `user${number}`, relationship: 'incoming' }));
    return { ok: true, items: action === 'friendships' ? items : [], more: false };
  };
  asked.length = 0;
  await page.click('#workspace-friends');
  await page.getByRole('button', { name: 'Freunde & Anfragen' }).click();
  await rest(page.getByRole('button', { name: 'Annehmen' }).first());
  waiting = [3, 1, 2];
  await push(signedIn({ layers: { ...someState().layers, unread: 1 } }));
  await page.locator('.friends').getByText('user3').waitFor();
  await press();
  assert.deepEqual(invited(), []);
  await press();
  await until(() => invited().join() === idOf(3));
  // On a slow line, somebody presses again when the next one has just taken that place.
  await page.locator('.friends').getByText('user3').waitFor({ state: 'detached' });
  await press();
  assert.deepEqual(invited(), [idOf(3)]);
  // Anyone who has seen that needn't wait for the answer.
  const { 'layer-request': answer } = answers;
  const late = Promise.withResolvers<void>();
  answers['layer-request'] = async (value: Asked) => {
    const reply = answer?.(value as never);
    if (value.action === 'friendship') await late.promise;
    return reply;
  };
  for (const number of [1, 2]) {
    await press();
    await page.locator('.friends').getByText(`user${number}`).waitFor({ state: 'detached' });
    await page.clock.runFor(400);
  }
  late.resolve();
  await until(() => invited().join() === [3, 1, 2].map(idOf).join());
});

test('the tool bar counts the friends online, and leads to where they are', async () => {
  const { page } = alone;
  const presence = { online: true, website: true, layer: false, chat: true };
  const activity = [{ place: 'chat', title: 'Schuhe', url: 'https://shop.example/schuhe' }];
  const items = [{ id: idOf(1), username: 'user1', presence, activity }];
  server['friends-online'] = () => ({ ok: true, items, more: true });
  const button = page.locator('#workspace-friends');
  const seeState = (state: string) =>
    until(async () => {
      // Anyone who looks while the server is being asked asks nothing.
      await page.evaluate(() => window.dispatchEvent(new Event('focus')));
      return (await button.getAttribute('aria-label')) === `Freunde · ${state}`;
    });
  await seeState('1+ online');
  const count = (wanted: string) => alone.asked.filter(([name]) => name === wanted).length;
  // A page that is slow may wait behind its tab: then the chat that is there stays as it is.
  for (const behind of [true, false]) {
    alone.answers['add-page'] = () => ({ ok: true, ...(behind ? { behind } : {}) });
    const before = count('add-page');
    await button.click();
    await page.getByText('Auf einer Webseite · Im Chat').waitFor();
    await page.getByRole('button', { name: 'Chat · Schuhe' }).click();
    await until(() => count('add-page') > before);
  }
  await until(() => count('chat-scope') > 0);
  assert.equal(count('chat-scope'), 1);

  server['friends-online'] = () => ({ ok: false, error: 'Nicht erreichbar.' });
  await seeState('Status offen');
  await alone.push(someState());
  await button.waitFor({ state: 'detached' });
});

test('an application to moderate is counted as people count, and sent once', async () => {
  const { page, answers } = alone;
  // It is noon of that day wherever this test runs.
  const application = { status: 'submitted', submittedAt: new Date(2026, 7, 22, 12).toISOString() };
  const motivations: unknown[] = [];
  // A later version may store a status that this one doesn't know.
  let stored: object | null = { ...application, status: 'invited' };
  answers['manage-account'] = ({ action, motivation }: { action: string; motivation: string }) => {
    if (action === 'moderator-application-get') return { ok: true, application: stored };
    motivations.push(motivation);
    return { ok: true, application };
  };
  await page.evaluate((user) => {
    const { TivoraProfiles } = globalThis as unknown as { TivoraProfiles: { open(target: object): unknown } };
    TivoraProfiles.open({ user });
  }, account.id);
  await page.getByRole('button', { name: 'Als Moderator bewerben' }).click();
  await page.getByText('Dein Bewerbungsstand konnte nicht geladen werden.').waitFor();
  stored = null;
  await page.getByRole('button', { name: 'Erneut laden' }).click();
  const field = page.getByLabel('Warum möchtest du bei Tivora moderieren?');
  const send = page.getByRole('button', { name: 'Bewerbung senden' });
  await field.fill(`${'x'.repeat(19)}  `);
  await send.click();
  await page.getByText('Bitte schreibe 20 bis 2.000 Zeichen.').waitFor();
  await field.fill('🙂'.repeat(20));
  await send.click();
  await page.getByText('Bewerbung am 22. August 2026 eingegangen.').waitFor();
  assert.deepEqual(motivations, ['🙂'.repeat(20)]);
});

test('a field for a user name suggests friends, and takes one by the keyboard', async () => {
  const { page } = alone;
  const friends = ['Aylin', 'Tomek', 'Kerstin', 'Tom'].map((username, number) => ({ id: idOf(number + 1), username }));
  server.friendships = ({ offset }) => ({
    ok: true,
    items: offset
      ? []
      : [
          { id: idOf(9), username: 'Emil', relationship: 'incoming' },
          ...friends.map((each) => ({ ...each, relationship: 'friends' })),
        ],
    more: !offset,
  });
  server.avatars = () => ({ ok: true, items: [{ id: idOf(3), username: 'Kerstin', displayName: 'Nadja Vogt' }] });
  await page.evaluate(() => {
    const { TivoraProfiles } = globalThis as unknown as {
      TivoraProfiles: { friendPicker(input: HTMLInputElement, host: HTMLElement): void };
    };
    const host = document.createElement('p');
    const input = document.createElement('input');
    input.id = 'invited';
    const send = document.createElement('button');
    send.id = 'invite';
    send.addEventListener('click', () => (input.value += ' is invited'));
    host.append(input, send);
    document.getElementById('message')?.after(host);
    TivoraProfiles.friendPicker(input, host);
  });
  const field = page.locator('#invited');
  const names = page.locator('.friend-picker button');
  // Kerstin is found by the name that she shows elsewhere, even by somebody who types before any friends are there.
  await field.fill('nadja');
  await names.click();
  assert.equal(await field.inputValue(), 'Kerstin');
  await field.fill('vogt nad');
  await names.waitFor();
  // Somebody else may have that very name: with Enter, nobody means them.
  await field.fill('nadja');
  await names.waitFor();
  for (const _ of ['to her', 'taken']) await page.keyboard.press('Enter');
  assert.equal(await field.inputValue(), 'Kerstin');
  await field.fill('');
  assert.deepEqual(await names.allTextContents(), ['Aylin', 'Tomek', 'Nadja Vogt', 'Tom']);
  await field.fill('nadja');
  await page.locator('#invite').press('Enter');
  assert.equal(await field.inputValue(), 'nadja is invited', 'whoever presses the button means it');
  // A friend's whole name is meant as it stands there, also where it begins another one's.
  await field.fill('tom');
  await page.keyboard.press('Enter');
  assert.equal(await field.inputValue(), 'tom is invited');
  await field.fill('T');
  assert.deepEqual(await names.allTextContents(), ['Tomek', 'Nadja Vogt', 'Tom']);
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  assert.equal(await field.inputValue(), 'Tomek');
  assert.equal(await names.count(), 0);
  await field.fill('');
  await names.first().waitFor();
  await page.keyboard.press('Escape');
  assert.equal(await names.count(), 0);
});

test('a refusal is told in the reader’s language, wherever it shows', async () => {
  const { page } = alone;
  const refused = {
    ok: false,
    error: 'Zu viele Versuche. Bitte warte eine Viertelstunde oder melde dich mit einem E-Mail-Code an.',
  };
  const inEnglish = 'Too many attempts. Wait a quarter of an hour, or sign in with an email code.';
  for (const action of ['friendships', 'conversation-create', 'message-search']) server[action] = () => refused;
  alone.answers.upload = () => refused;
  const speak = (language: string) =>
    page.evaluate((chosen) => {
      const { TivoraAppI18n } = globalThis as unknown as { TivoraAppI18n: { start(store: object): void } };
      TivoraAppI18n.start({ getItem: () => chosen });
    }, language);
  const messages: (string | null)[] = [];
  const read = async (selector: string) => {
    messages.push(await page.locator(selector).first().textContent());
    for (const _ of ['the upper dialogue', 'the lower one']) await page.keyboard.press('Escape');
  };

  await speak('en');
  const open = (what: 'friends' | 'open') =>
    page.evaluate(
      ([name, user]) => {
        const { TivoraProfiles } = globalThis as unknown as { TivoraProfiles: Record<string, (given: object) => void> };
        TivoraProfiles[name]?.({ user });
      },
      [what, account.id] as const,
    );
  await open('friends');
  await read('.friends .failed p');
  await open('open');
  await page.getByText('What would you like to share?').click();
  await page.getByText('Add a photo or video').click();
  await read('.profile-write .err p');
  await page.locator('#messages .who-is').first().click();
  await page.getByText('Private message').click();
  await read('.person-card [role=status]:not(:empty)');
  await page.fill('.inbox-search input', 'karte');
  await page.press('.inbox-search input', 'Enter');
  await read('.message-search .err p');
  await speak('de');
  assert.deepEqual(messages, [inEnglish, inEnglish, inEnglish, inEnglish]);
});
