import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate } from 'node:timers/promises';
import { createRecordingShell, type RecordedWindow } from '../../../platform/shell/recording.ts';
import { until } from '../../../tests/waiting.ts';
import type { Reply } from '../../shared/requests.ts';
import { createAdminWindow } from './admin-window.ts';

const USER = 'a'.repeat(32);

const TICKET = 'ab'.repeat(32);

type Answer = Reply<Readonly<Record<string, unknown>>>;

function openRoom(status: Answer, access: Answer = { ok: true, ticket: TICKET }) {
  const shell = createRecordingShell();
  const done: unknown[] = [];
  const note = (name: string) => (value?: unknown) => {
    done.push([name, value]);
    return { ok: true as const };
  };
  const answers: Record<string, Answer> = { 'admin-status': status, access };
  let kept: readonly unknown[] = [];
  const words = {
    read: () => kept,
    write(next: typeof kept) {
      kept = next;
    },
  };
  const account: { username?: string } = {};
  const timers: (() => void)[] = [];
  const room = createAdminWindow({
    words,
    create: shell.open,
    openSite: shell.openSite,
    clock: {
      after(_, run) {
        timers.push(run);
        return () => void timers.splice(timers.indexOf(run), 1);
      },
    },
    openLink: note('link'),
    openProjectChat: note('project-chat'),
    askAccess: async () => answers.access as Answer,
    request: async (action) => answers[action.action] ?? note('request')(action),
    state: () => ({
      account: account.username ? (account as never) : null,
      displayVersion: 'WIN.1.26.9.0',
      rendererPrefs: { 'admin-inline-controls': 'false' },
    }),
    preference: note('preference'),
    openProfile: note('profile'),
    signOut: note('sign-out'),
  });
  /** The app looks what is in the protected window, which has this. */
  async function looks(writes: unknown): Promise<void> {
    Object.assign(shell.sites.at(-1) ?? {}, { writes });
    const before = timers.length;
    timers.pop()?.();
    await until(() => timers.length === before);
  }
  return { shell, room, done, answers, words, account, timers, looks };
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

test('what is half-written when a sign-in ends stands there again in the next window', async () => {
  const { shell, room, words, answers, timers, looks } = openRoom({ ok: true, role: 'owner' });
  await room.saveWords();
  await room.open();
  await room.open({ page: 'development' });
  const [[window], [site]] = [shell.windows as [RecordedWindow], shell.sites];
  const call = (window: RecordedWindow, name: string, value?: unknown) =>
    room.answer({ window, mainFrame: true }, { name, value });
  const [note, message] = [{ dialogues: 'Notiz' }, { message: 'An alle' }];
  assert.ok(site);
  site.writes = message;
  const saved = Promise.all([room.saveWords(), room.saveWords()]);
  assert.equal(window.sent.at(-1)?.channel, 'save-words');
  await call(window, 'words', note);
  await saved;
  room.giveUp();
  assert.deepEqual(words.read(), [note, message]);

  // An operator shows their second factor first, in the protected window.
  answers['admin-status'] = { ok: true, role: 'owner', twoFactor: { required: true } };
  await room.open();
  const unlocking = shell.sites.at(-1);
  assert.deepEqual(unlocking?.handed, [['tivora-admin-words', { given: [note, message] }]]);
  // The operator sends the note there: it must not come back as if it were still unsent.
  await looks(undefined);
  assert.deepEqual(words.read(), [note, message], 'its page is still on its way');
  await looks(message);
  // Whoever signs out there leaves a page that knows of no words.
  Object.assign(unlocking ?? {}, { writes: undefined });
  await room.saveWords();
  answers['admin-status'] = { ok: true, role: 'owner' };
  await room.open();
  const next = shell.windows.at(-1) as RecordedWindow;
  assert.deepEqual(((await call(next, 'state')) as { words?: unknown }).words, [message]);
  assert.equal('words' in ((await call(next, 'state')) as object), false);

  // The note is sent from the app's own window, while the protected one still has it as it was given.
  const savedWith = async (writes: unknown) => {
    Object.assign(unlocking ?? {}, { writes });
    const saved = room.saveWords();
    await call(next, 'words', {});
    await saved;
    return words.read();
  };
  assert.deepEqual(await savedWith(message), []);
  assert.deepEqual(await savedWith(note), [note]);

  // Somebody else is signed in before the window's page has come, and the next time before it has answered.
  words.write([note]);
  const handed = unlocking?.handed.length;
  const leave = () => {
    room.giveUp();
    return 'page';
  };
  Object.assign(unlocking ?? {}, { answers: leave });
  assert.deepEqual(await room.open({ page: 'development' }), { ok: false });
  assert.equal(unlocking?.handed.length, handed);
  await room.open({ page: 'development' });
  Object.assign(shell.sites.at(-1) ?? {}, { writes: message });
  timers.at(-1)?.();
  room.giveUp();
  await setImmediate();
  assert.deepEqual(words.read(), [note]);
});

test('what is half-written in a window that somebody closes waits for its writer alone', async () => {
  const { shell, room, account, words, looks } = openRoom({ ok: true, role: 'owner' });
  const open = async () => {
    await room.open();
    const window = shell.windows.at(-1) as RecordedWindow;
    return {
      window,
      call: (name: string, value?: unknown) => room.answer({ window, mainFrame: true }, { name, value }),
    };
  };
  const [written, nothing] = [{ dialogues: 'Notiz' }, {}];
  const wordsAfter = async (...left: readonly object[]) => {
    const { window, call } = await open();
    for (const value of left) await call('left', value);
    await window.close();
    return ((await (await open()).call('state')) as { words?: unknown }).words;
  };
  account.username = 'Mira';
  assert.deepEqual(await wordsAfter({ written, writer: 'Mira' }, { written: nothing, writer: 'Mira' }), [written]);
  assert.equal(await wordsAfter({ written, writer: 'Jonas' }, { written }), undefined);
  const left = await open();
  await room.open({ page: 'development' });
  Object.assign(shell.sites.at(-1) ?? {}, { writes: nothing });
  await left.call('left', { written, writer: 'Mira' });
  await left.window.close();
  await room.saveWords();
  assert.deepEqual(words.read(), [written], 'also where the protected one is open when the sign-in ends');

  // The protected window can't say what is in it: the app has looked.
  words.write([]);
  const site = shell.sites.at(-1);
  await looks(written);
  assert.deepEqual(words.read(), [], 'nobody else needs it while it stands there');
  site?.fire('navigated');
  await looks(nothing);
  assert.deepEqual(site?.handed.at(-1), ['tivora-admin-words', { given: [written] }], 'its page was loaded anew');
  await looks(written);
  await site?.close();
  assert.deepEqual(words.read(), [written]);

  words.write([]);
  const { call } = await open();
  room.giveUp();
  // The window's account has left, and what stood there is kept already.
  assert.equal(await call('left', { written, writer: 'Mira' }), undefined);
  assert.equal('words' in ((await (await open()).call('state')) as object), false);
});

test('its page gets what it may ask for, and whoever else asks gets nothing', async () => {
  const { shell, room, done, answers } = openRoom({ ok: true, role: 'owner' });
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
  const chat = `codex://threads/${'0a-'.repeat(12)}`;
  for (const [reply, answer] of [
    [{ ok: true, url: chat }, { ok: true }],
    [
      { ok: true, url: `${chat}?x` },
      { ok: false, error: 'Projektchat nicht verfügbar.' },
    ],
    [
      { ok: false, error: 'Nicht jetzt.' },
      { ok: false, error: 'Nicht jetzt.' },
    ],
  ] as const) {
    answers['admin-project-chat'] = reply;
    assert.deepEqual(await call('project-chat'), answer);
  }
  assert.deepEqual(done.slice(4), [['project-chat', chat]]);
});

test('the protected console opens by a ticket, for whoever has to go there', async () => {
  const required = { ok: true, role: 'moderator', twoFactor: { required: true } } as const;
  const asked = { page: 'development' };
  const posted = (page: string) => ['https://www.ostrilo.example/review.php/access', { ticket: TICKET, page }];
  for (const [status, wanted, answer, loaded] of [
    [required, undefined, { ok: true }, posted('security')],
    [{ ok: true, role: 'owner' }, asked, { ok: true }, posted('development')],
    [{ ok: true, role: 'admin' }, asked, { ok: false }, undefined],
  ] as const) {
    const { shell, room } = openRoom(status);
    assert.deepEqual(await room.open(wanted), answer);
    assert.deepEqual([shell.windows.length, shell.sites[0]?.loaded[0]], [0, loaded]);
  }

  const refused = 'Arbeitsverwaltung ist noch nicht verfügbar.';
  for (const [access, error, loaded] of [
    [{ ok: true, ticket: TICKET.slice(1) }, refused],
    [{ ok: true, ticket: TICKET.toUpperCase() }, refused],
    [{ ok: false, error: 'Nicht jetzt.', status: 403 }, 'Nicht jetzt.'],
    [{ ok: true, preview: true }, undefined, ['https://www.ostrilo.example/control-login.html']],
  ] as const) {
    const { shell, room } = openRoom(required, access);
    assert.deepEqual(await room.open(), error ? { ok: false, error } : { ok: true });
    assert.deepEqual(shell.sites[0]?.loaded[0], loaded);
  }
});

test('the protected console takes the place of the other one, unless something is written there', async () => {
  const { shell, room, done, answers } = openRoom({ ok: true, role: 'owner' });
  await room.open();
  const [window] = shell.windows as [RecordedWindow];
  const call = (name: string, value?: unknown) => room.answer({ window, mainFrame: true }, { name, value });
  await assert.rejects(call('close'), /Unknown/);
  assert.deepEqual(await call('protected', { page: 'storage' }), { ok: true });
  assert.deepEqual(window.sent, [{ channel: 'may-close', payload: undefined }]);
  // The page didn't answer, so its reader may be in the middle of something.
  assert.equal(window.closed, false);
  assert.deepEqual(await call('protected', { page: 'memberships' }), { ok: true });
  const [site] = shell.sites;
  assert.deepEqual(
    site?.loaded.map(([, form]) => form?.page),
    ['storage', 'development'],
  );
  assert.deepEqual([shell.sites.length, site?.focused, window.sent.length], [1, 1, 1]);
  const asked = room.mayGo();
  await until(() => window.sent.length === 2);
  await call('stay');
  assert.equal(await asked, false);
  if (site) site.objects = ['tivora-admin-may-close'];
  assert.deepEqual(await call('protected', { page: 'storage' }), { ok: true });
  assert.deepEqual([site?.loaded.length, site?.focused], [2, 2], 'what is written there would be gone');
  assert.deepEqual(site?.handed.at(-1), ['tivora-admin-show', { page: 'storage' }]);
  if (site) site.objects = [];
  // A link to the review leads there, too; while the server refuses it, into the browser.
  const review = 'https://www.ostrilo.example/review.php';
  window.opens(review);
  await until(() => site?.loaded.length === 3);
  answers.access = { ok: false, error: 'Nicht jetzt.' };
  window.opens(review);
  await until(() => done.length > 0);
  assert.deepEqual([site?.loaded[2]?.[1]?.page, done], ['development', [['link', review]]]);
  await call('close');
  assert.equal(window.closed, true);
  assert.equal(await room.mayGo(), true);
  if (site) site.objects = ['tivora-admin-may-close'];
  assert.equal(await room.mayGo(), false);
  if (site) site.objects = [];

  // The server answers with an error in the console's place.
  answers.access = { ok: true, ticket: TICKET };
  if (site) {
    site.answers = () => {
      throw new Error('503');
    };
  }
  const { ok, error } = (await room.open({ page: 'development' })) as Reply & { readonly error?: string };
  assert.deepEqual([ok, site?.closed], [false, true]);
  assert.match(error ?? '', /konnte nicht geladen werden/);

  // Another account signs in while the window is on its way.
  Object.defineProperty(answers, 'access', {
    get() {
      room.giveUp();
      return { ok: true, ticket: TICKET };
    },
  });
  assert.deepEqual(await room.open({ page: 'development' }), { ok: false });
  assert.ok(shell.sites.every(({ closed }) => closed));
});
