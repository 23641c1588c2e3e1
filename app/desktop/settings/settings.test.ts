import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Screen } from '../../../platform/shell/shell.ts';
import { insideFrame } from '../../../platform/shell/window-place.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import { settled } from '../../../tests/waiting.ts';
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { home } from '../../shared/addresses/home.ts';
import { LOCAL_RELAY, OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { LANGUAGE_PREFERENCE } from '../../shared/texts/language.ts';
import { FIRST_STEPS, firstStepsIn } from '../../shared/tours/first-steps.ts';
import { UserError } from '../../shared/user-error.ts';
import { type AppSettings, globalSettings } from './app-settings.ts';
import { applyConnectionSettings } from './connection-settings.ts';
import { defaults } from './profile-fields.ts';
import { createSave } from './save-settings.ts';
import { chatCredentials, createProfiles } from './settings-profiles.ts';
import { settingsState } from './settings-state.ts';
import { RESUMED } from './still-hidden.ts';
import { windowBounds } from './window-bounds.ts';

const secrets: Secrets = {
  kept: 'system',
  available: () => true,
  seal: (plain) => Buffer.from(`sealed ${plain}`),
  unseal(sealed) {
    const text = Buffer.from(sealed).toString();
    if (!text.startsWith('sealed ')) throw new Error('not ours');
    return text.slice(7);
  },
};

const AWAY: Secrets = {
  ...secrets,
  available: () => false,
  locked: true,
  unseal: () => assert.fail('It is away'),
};

/** Starts with a file's content, and gives what the next save would write. */
function start(stored: Readonly<Record<string, unknown>> = {}, storage: Secrets = secrets) {
  const { config, profiles } = createProfiles(globalSettings(stored, storage), stored);
  let written: Record<string, unknown> = {};
  const save = createSave({
    config,
    secrets: storage,
    pairing: storage,
    markSession: () => {},
    snapshot: profiles.snapshot,
    write: (value) => {
      written = JSON.parse(JSON.stringify(value));
    },
    keepPrivate: () => assert.fail(),
    report: assert.fail,
    recovered: assert.fail,
  });
  const saved = () => {
    save();
    return written;
  };
  return { config, profiles, saved };
}

test('a first start makes a guest with a page that greets them', () => {
  const { config, saved } = start();
  assert.match(config.name, /^Gast-[0-9a-f]{4}$/);
  assert.deepEqual([config.serverUrl, config.rendererMigrated], [LOCAL_RELAY, false]);
  assert.equal(config.workspace.layerTarget?.page?.url, home.url);
  const again = start(saved());
  assert.deepEqual(again.saved(), saved(), 'and the next start finds all of it again');
  assert.equal(again.config.guestKey, config.guestKey);
});

test('credentials are in the file sealed, or not at all', () => {
  const token = 'ab'.repeat(32);
  const { config, saved } = start({ serverToken: 'in the clear', pairingToken: 'AB CD'.repeat(8) });
  assert.equal(config.serverToken, '', 'a plain credential is dropped');
  assert.equal(config.pairingToken, 'abcd'.repeat(8), 'but for the pairing, which older versions kept so');
  Object.assign(config, { accountToken: token, serverToken: 'key' });
  const text = JSON.stringify(saved());
  for (const secret of [token, '"key"', config.guestKey, config.pairingToken]) assert.ok(!text.includes(secret));
  assert.equal(start(saved()).config.accountToken, token);

  const { guestKey, serverToken, accountToken } = start({}, AWAY).saved();
  assert.deepEqual([guestKey, serverToken, accountToken], ['', '', '']);
});

test('a secret storage that is away for one start costs neither sign-in nor keys', () => {
  const account = { id: 'mira', username: 'Mira' };
  const { config, saved } = start({ serverUrl: OFFICIAL_CHAT });
  const signIn = { accountToken: 'token', accountServer: OFFICIAL_CHAT, account, name: 'Mira', guestName: 'Gast' };
  Object.assign(config, signIn, { serverToken: 'key' });
  const file = saved();
  const credentials = ({ guestKey, serverToken, accountToken, account }: Partial<AppSettings>) => [
    guestKey,
    serverToken,
    accountToken,
    account,
  ];

  const away = start(file, AWAY);
  assert.deepEqual(credentials(away.config).slice(1), ['', '', null]);
  const untouched = away.saved();
  assert.deepEqual(credentials(untouched), credentials(file));
  assert.deepEqual(credentials(start(untouched).config), credentials(config));
  assert.deepEqual([away.config.name, start(untouched).config.name], ['Gast', 'Mira']);

  const typed = { ...away.config, excluded: '', serverUrl: 'https://other.example/' };
  applyConnectionSettings(away.config, typed, false);
  away.config.accountToken = 'another sign-in';
  away.saved();
  away.config.accountToken = '';
  assert.deepEqual(credentials(away.saved()).slice(1), ['', '', null], 'what was replaced never comes back');
});

test('in the chats, guests go by the name that they gave themselves, and members by either of theirs', () => {
  const guest = { accountToken: '', name: 'Lena', guestName: 'Gast-1a2b' };
  const member = { accountToken: 'token', name: 'Mira', guestName: 'Lena' };
  for (const [config, chatIdentity, name] of [
    [guest, 'account', 'Lena'],
    [guest, 'guest', 'Lena'],
    [member, 'account', 'Mira'],
    [member, 'guest', 'Lena'],
    [{ ...member, guestName: 'mira' }, 'guest', 'Gast'],
  ] as const) {
    assert.equal(chatCredentials({ ...config, chatIdentity } as AppSettings).name, name);
  }
});

test('a full disk is told in words for its user, and no longer once there is room', async () => {
  const { config, profiles } = createProfiles(globalSettings({}, secrets), {});
  let full = true;
  let shownProblem = '';
  let writeCount = 0;
  let later = () => {};
  const clock: Timers = {
    every: () => assert.fail('It is tried again only while it fails'),
    after(_, run) {
      later = run;
      return () => {
        later = () => {};
      };
    },
  };
  const save = createSave(
    {
      config,
      secrets,
      pairing: secrets,
      markSession: () => {},
      snapshot: profiles.snapshot,
      write() {
        assert.ok(!full, 'ENOSPC: no space left on device, write');
        writeCount++;
      },
      keepPrivate() {},
      report({ message }) {
        shownProblem = message;
      },
      recovered({ message }) {
        if (shownProblem === message) shownProblem = '';
      },
    },
    clock,
  );
  assert.throws(save, UserError);
  save.quietly();
  await settled();
  assert.match(shownProblem, /^Die Einstellungen konnten nicht gespeichert werden\./);
  later();
  await settled();
  assert.notEqual(shownProblem, '');
  full = false;
  later();
  await settled();
  assert.deepEqual([shownProblem, writeCount], ['', 1], 'without anybody changing anything');
  later();

  for (let change = 0; change < 3; change++) save.quietly();
  await settled();
  assert.equal(writeCount, 2, 'one for all changes of a turn');
});

test('each server and account has a profile of its own', () => {
  const { config, profiles } = start({ serverUrl: OFFICIAL_CHAT });
  const guest = profiles.key();
  const hidden = () => [config.excluded, config.anonymous, config.chatDisabled];
  Object.assign(config, { excluded: ['arbeit.example'], anonymous: true, chatDisabled: true });
  const value = JSON.stringify({ learningPending: { workspace: ['left:0'] } });
  profiles.write({ profile: guest, key: FIRST_STEPS, value });
  Object.assign(config, { accountToken: 'x', accountServer: OFFICIAL_CHAT, account: { id: 'mira', username: 'Mira' } });
  assert.equal(profiles.key(), guest, 'only an account event changes it');
  profiles.switch();
  assert.notEqual(profiles.key(), guest);
  assert.deepEqual(hidden(), [['arbeit.example'], true, true], 'what a guest kept to themselves stays so');
  assert.deepEqual(firstStepsIn(config.rendererPrefs[FIRST_STEPS]).learningPending, { workspace: ['left:0'] });
  Object.assign(config, { account: { id: 'jonas', username: 'Jonas' } });
  profiles.switch();
  assert.deepEqual(hidden(), [[], false, false], 'what a member did is nobody else’s business');
  config.accountToken = '';
  profiles.switch();
  assert.deepEqual([profiles.key(), config.excluded], [guest, ['arbeit.example']]);
});

test('another server’s profile begins in the last one’s language, and tells no more than that did', () => {
  const { config, profiles, saved } = start();
  config.excluded = ['arbeit.example'];
  const before = Object.keys(saved().profiles as object);
  config.serverUrl = 'https://typo.example/';
  saved();
  config.serverUrl = OFFICIAL_CHAT;
  saved();
  profiles.write({ profile: profiles.key(), key: LANGUAGE_PREFERENCE, value: 'fr' });
  const refused = JSON.stringify({ enabled: false });
  profiles.write({ profile: profiles.key(), key: 'usage-consent', value: refused });
  const file = saved();
  const next = start(file);
  assert.deepEqual(next.config.rendererPrefs, { [LANGUAGE_PREFERENCE]: 'fr', 'usage-consent': refused });
  assert.deepEqual(next.config.excluded, ['arbeit.example']);
  assert.deepEqual(Object.keys(file.profiles as object), [...before, next.profiles.key()]);
});

test('whoever has hidden stays hidden, whoever is signed in after them, and through a restart', () => {
  const PAUSE = { paused: true };
  type Step = readonly [does: 'mira' | 'jonas' | SignInEnd | Partial<AppSettings>, paused: boolean];
  for (const [what, steps] of Object.entries<readonly Step[]>({
    'an ended sign-in': [
      ['mira', false],
      ['expired', true],
      ['mira', false],
      ['signed-out', false],
    ],
    'a deleted account': [
      ['mira', false],
      ['deleted', true],
      [RESUMED, false],
      ['jonas', false],
    ],
    'a pause': [
      ['mira', false],
      [PAUSE, true],
      ['signed-out', true],
      ['jonas', true],
      [RESUMED, false],
      ['mira', true],
    ],
    'a pause before the sign-in ended': [
      ['mira', false],
      [PAUSE, true],
      ['expired', true],
      ['jonas', true],
    ],
    'a guest’s pause': [
      [PAUSE, true],
      ['mira', true],
      [RESUMED, false],
      ['signed-out', false],
    ],
    'a hidden page': [
      ['mira', false],
      [{ hiddenPages: ['https://a.example/'] }, false],
      ['signed-out', true],
    ],
    'chats that are off': [
      ['mira', false],
      [{ chatDisabled: true }, false],
      ['signed-out', true],
      ['mira', false],
    ],
  })) {
    let { config, profiles, saved } = start({ serverUrl: OFFICIAL_CHAT });
    for (const [does, paused] of steps) {
      if (typeof does === 'object') Object.assign(config, does);
      else {
        const id = does === 'mira' || does === 'jonas' ? does : '';
        const account = id ? { id, username: id } : null;
        Object.assign(config, { accountToken: id, accountServer: OFFICIAL_CHAT, account });
        profiles.switch(id ? undefined : (does as SignInEnd));
      }
      assert.equal(config.paused, paused, `${what}, ${JSON.stringify(does)}`);
      ({ config, profiles, saved } = start(saved()));
      assert.equal(config.paused, paused, `${what}, ${JSON.stringify(does)}, after a restart`);
    }
  }
});

test('killed while somebody came, or with their sign-in locked away, the app shows nobody who has hidden', () => {
  const { config, saved } = start({ serverUrl: OFFICIAL_CHAT });
  config.paused = true;
  Object.assign(config, { accountToken: 'x', accountServer: OFFICIAL_CHAT, account: { id: 'mira', username: 'Mira' } });
  const mira = start(saved());
  assert.deepEqual([mira.config.account?.username, mira.config.paused], ['Mira', true]);
  mira.config.paused = false;
  const { profileOwner: _, ...older } = mira.saved();
  for (const file of [older, mira.saved()]) {
    const { config } = start(file, AWAY);
    assert.deepEqual([config.account, config.paused], [null, true]);
  }
  const locked = start(mira.saved(), AWAY);
  assert.equal(start(locked.saved()).config.paused, false);
});

test('files of older versions keep what their owner had', () => {
  const own = [{ url: 'https://example.org/', title: 'Meins' }];
  const { config } = start({
    name: 'Mira',
    manualPages: own,
    excluded: ['a.example'],
    workspace: { primary: 'layer' },
  });
  assert.deepEqual([config.manualPages, config.excluded, config.rendererMigrated], [own, ['a.example'], false]);
  assert.equal(config.workspaceFavorites[0]?.url, home.url, 'and gets the starter favourites');
  assert.deepEqual([config.workspace.slots, config.workspace.layerTarget], [undefined, null]);

  const favourites = [
    { id: '1', url: 'https://example.org/', title: 'Meins' },
    { id: '2', url: 'https://www.ostrilo.example/', title: 'Tivora · Start' },
  ];
  const profile = { starterSitesVersion: 0, manualPages: [], workspaceFavorites: favourites };
  const key = start().profiles.key();
  const upgraded = start({ profiles: { [key]: profile } }).config;
  assert.deepEqual(
    upgraded.workspaceFavorites.map(({ url }) => url),
    [home.url, 'https://example.org/'],
  );
  assert.deepEqual(upgraded.manualPages, [], 'a page that was removed never comes back');
});

test('only known preferences of the present profile are kept', () => {
  const { config, profiles } = start();
  const write = (key: string, value: unknown, profile = profiles.key()) => profiles.write({ profile, key, value });
  const refused: [string, unknown, string?][] = [
    ['color-theme', 'blue'],
    ['tivora-app-language-v1', 'it'],
    ['anything', 'x'],
    ['__proto__', 'x'],
    ['chat-split', 'x'.repeat(65_537)],
    ['chat-split', 5],
    ['chat-split', '0.5', 'another'],
  ];
  for (const [key, value, profile] of refused) assert.equal(write(key, value, profile), false, key);
  assert.equal(write('chat-split', 'x'.repeat(65_536)), true);
  assert.equal(write('tivora-app-language-v1', 'fr'), true);
  assert.equal(config.rendererPrefs['tivora-app-language-v1'], 'fr');
  assert.equal(write('migration-complete', undefined), true);
  assert.equal(config.rendererMigrated, true);
});

test('the settings dialog changes all or nothing', () => {
  const typed = {
    serverUrl: 'https://chat.example.org/a',
    name: ' Mira ',
    excluded: 'a.example, https://b.example/x *.a.example .b.example.',
  };
  const attempt = (value: object, prepare: Partial<AppSettings> = {}, busy = false) => {
    const { config } = start();
    Object.assign(
      config,
      { serverUrl: 'https://chat.example.org/', serverToken: 'key', excluded: ['old.example'] },
      prepare,
    );
    const before = structuredClone(config);
    try {
      const change = applyConnectionSettings(config, { ...typed, ...value }, busy);
      return { config, change, error: '' };
    } catch (error) {
      assert.deepEqual(config, before);
      return { config, change: undefined, error: String(error).replace('UserError: ', '') };
    }
  };
  const errors: [object, Partial<AppSettings>, RegExp][] = [
    [{ serverUrl: 'http://chat.example.org/' }, {}, /gültige HTTPS-Adresse/],
    [{ name: 'x'.repeat(25) }, {}, /1 bis 24 Zeichen/],
    [{ name: ' \u200b\u202e' }, {}, /1 bis 24 Zeichen/],
    [{ excluded: 'a.example intranet' }, {}, /^Ungültige ausgeschlossene Domain: intranet$/],
    [{ excluded: 'a.example;b.example' }, {}, /^Ungültige ausgeschlossene Domain: a\.example;b\.example$/],
    [{ excluded: Array.from({ length: 201 }, (_, at) => `${at}.example`).join(' ') }, {}, /höchstens 200 Domains/],
    [{}, { accountToken: 'x' }, /zuerst vom Konto abmelden/],
  ];
  for (const [value, prepare, error] of errors) assert.match(attempt(value, prepare).error, error);
  assert.match(attempt({}, {}, true).error, /laufende Anmeldung/);

  const { config, change } = attempt({ notificationSound: 'laut', messageSound: false });
  assert.deepEqual(change, { serverChanged: true, connectionChanged: true });
  assert.deepEqual([config.name, config.excluded], ['Mira', ['a.example', 'b.example']]);
  assert.deepEqual([config.serverToken, config.notificationSound, config.messageSound], ['key', 'klar', false]);
  assert.equal(attempt({ serverUrl: 'https://other.example/' }).config.serverToken, '', 'a key stays with its host');
  assert.equal(attempt({ clearToken: true }).config.serverToken, '');
  assert.deepEqual(attempt({ excluded: undefined }).config.excluded, ['old.example']);
  const same = attempt({ serverUrl: 'https://chat.example.org/', name: 'A', excluded: undefined }, { name: 'A' });
  assert.equal(same.change?.connectionChanged, false);
});

test('windows open where they were, and always in sight', () => {
  const frame = { left: 2, right: 2, top: 30, bottom: 6 };
  const screen = (x: number, width: number, height: number, scale?: number): Screen => {
    const free = { x, y: 0, width, height };
    const work = insideFrame(free, scale ? frame : undefined, scale ?? 1);
    return { bounds: free, free, work, scale: scale ?? 1, primary: x === 0 };
  };
  const screens = [screen(-1920, 1920, 1080), screen(0, 1600, 900)];
  const framed = [screen(0, 1366, 768, 1)];
  const scaled = [screen(0, 1280, 720, 1.5)];
  const cases: [readonly Screen[], object | undefined, [number, number, number, number]][] = [
    [screens, undefined, [80, 0, 1440, 900]],
    [screens, { x: -1000, y: 100, width: 800, height: 600 }, [-1000, 100, 800, 600]],
    [screens, { x: 9000, y: 100, width: 800, height: 600 }, [800, 100, 800, 600]],
    [screens, { x: 0, y: 0, width: 5000, height: 100 }, [0, 0, 1600, 480]],
    [screens, { x: Number.NaN, width: 0, height: '7' }, [80, 0, 1440, 900]],
    // Its frame is in sight as well, unless somebody has put it elsewhere.
    [framed, undefined, [2, 30, 1362, 732]],
    [framed, { x: 0, y: 0, width: 1366, height: 768 }, [2, 30, 1362, 732]],
    [framed, { x: 2, y: 30, width: 1362, height: 732 }, [2, 30, 1362, 732]],
    [framed, { x: 300, y: 0, width: 800, height: 600 }, [300, 0, 800, 600]],
    [framed, { x: 9000, y: 0, width: 800, height: 600 }, [564, 30, 800, 600]],
    [scaled, undefined, [2, 20, 1276, 696]],
  ];
  for (const [there, saved, [x, y, width, height]] of cases) {
    assert.deepEqual(windowBounds(saved, there), { x, y, width, height }, JSON.stringify(saved));
  }
});

test('a field of a profile that can’t be used takes its default, and the others stay', () => {
  const key = start().profiles.key();
  const usual = { ...defaults(), paused: true };
  const opened = (profile: unknown) => {
    const { config, saved } = start({ profiles: { [key]: profile } });
    settingsState(config, key, []);
    saved();
    return Object.fromEntries(Object.keys(usual).map((name) => [name, config[name as keyof typeof usual]]));
  };
  for (const name of Object.keys(usual)) {
    const without = Object.fromEntries(Object.entries(usual).filter(([other]) => other !== name));
    assert.deepEqual(opened({ ...usual, [name]: null }), opened(without), name);
    for (const value of [5, [null, 5], { a: null }]) opened({ ...usual, [name]: value });
  }
  const { excluded, workspace } = opened({
    excluded: [null, 'a.example'],
    workspace: { chatTabs: null, detached: 7, windows: [], layerWindows: null, selected: {}, conversation: 'mira' },
  });
  assert.deepEqual(excluded, ['a.example']);
  assert.partialDeepStrictEqual(workspace, { chatTabs: [], detached: {}, windows: {}, conversation: 'mira' });
  assert.equal(opened(null).paused, false);
});
