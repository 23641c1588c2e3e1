import assert from 'node:assert/strict';
import { test } from 'node:test';
import { FIRST_SETTINGS } from '../../../../../product-server/support/first-rules.ts';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import type {
  OperatorMessageDraft,
  OperatorMessageRow,
  OperatorMessagesOverview,
} from '../../../../shared/console/messages-actions.ts';
import type { GivenRole } from '../../../../shared/console/roles.ts';

const AT = 1_787_370_480;
const DELIVERY = {
  offered: 286,
  shown: 241,
  acknowledged: 230,
  dismissed: 61,
  actionClicked: 169,
  actionSucceeded: 168,
  actionFailed: 1,
};
const row = (title: string, change: Partial<OperatorMessageRow> = {}): OperatorMessageRow => ({
  id: title,
  revision: 3,
  status: 'published',
  expired: false,
  severity: 'info',
  texts: { de: { title, body: 'Was ihr geschrieben habt, bleibt erhalten.\nDanach sind alle Chats wieder da.' } },
  action: { kind: 'none' },
  targets: { mode: 'all', userIds: [], platforms: ['pcapp'], minVersion: null, maxVersion: null },
  ttl: 86_400,
  created: AT,
  published: AT,
  expires: AT + 86_400,
  delivery: DELIVERY,
  ...change,
});
const DRAFT = row('Fragen zum neuen Regelwerk', {
  status: 'draft',
  published: null,
  expires: null,
  targets: { mode: 'users', userIds: ['a', 'b'], platforms: ['pcapp'], minVersion: null, maxVersion: null },
});
const OVERVIEW: OperatorMessagesOverview = {
  messages: [
    row('Version 0.44.2 behebt das springende Fenster'),
    DRAFT,
    row('Anmeldung heute Nacht gestört', { expired: true }),
  ],
  automatic: [],
  settings: { revision: 4, values: FIRST_SETTINGS },
  canManageRules: true,
  semantics: {
    draft: 'Ein Entwurf bleibt hier. Erst die Bestätigung in der Vorschau stellt ihn bereit.',
    offline: 'Wer offline ist, sieht die Meldung bei der Rückkehr, solange sie gilt.',
    offered: '',
    shown: '',
    acknowledged: '',
    privacy: '',
  },
  coverage: {
    note: 'Gezählt werden Apps, die sich gemeldet haben.',
    relay: {
      available: true,
      versions: [
        { label: 'PC-App 0.44.2', count: 204, messageSupport: 'unconfirmed' },
        { label: 'Ohne Versionsangabe', count: 6, messageSupport: 'unavailable' },
      ],
    },
    compatible: 214,
    reportedClients: ['aylin.demir', null].map((username, at) => ({
      id: String(at),
      username,
      platform: 'pcapp',
      version: '0.44.2',
      fresh: at === 0,
      last_seen: AT,
      capabilities: { appRepair: 1 },
      last_error: at ? 'server-slow' : '',
    })),
  },
  events: [{ code: 'update-failed', count: 7, lastAt: AT }],
};

async function open(role: GivenRole = 'owner', overview: Partial<OperatorMessagesOverview> = {}, more: object = {}) {
  let stored: OperatorMessageDraft | undefined;
  const console = await openConsole({
    page: 'operator-messages',
    role,
    answers: {
      ...more,
      'admin-operator-messages': { ...OVERVIEW, ...overview },
      'admin-operator-messages-save': (draft: OperatorMessageDraft) => {
        stored = draft;
        return { id: draft.id || 'new', revision: draft.revision + 1 };
      },
      'admin-operator-messages-preview': ({ revision }: { revision: number }) => ({
        preview: { ...(stored ?? DRAFT), revision, action: stored?.messageAction ?? DRAFT.action },
        digest: 'what was shown',
        receivers: (stored?.targets.userIds ?? []).map((id) => `name of ${id}`),
        knownCompatibleSessions: 1214,
        notice: 'Spanisch und Französisch fehlen.',
      }),
      'admin-users': { items: [{ id: 'c', username: 'hanno_k' }], more: false },
    },
  });
  const { page, asked } = console;
  await page.waitForSelector('.messages form');
  return {
    ...console,
    last: (action: string) => asked.filter(([name]) => name === action).at(-1)?.[1] as never,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
  };
}

test('a message is written, looked at and sent once, and newer words stay', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, button, last, answers } = console;
  await inspect(console, 'messages');
  const beyond = () => page.evaluate(() => document.documentElement.scrollWidth - window.innerWidth);
  for (const width of [900, 390]) {
    await page.setViewportSize({ width, height: 900 });
    assert.ok((await beyond()) <= 0, `figures leave a window of ${width} pixels`);
  }
  await page.setViewportSize({ width: 1540, height: 980 });
  const half = page.locator('.messages form[data-unsaved]');
  await page.fill('[name=title-de]', 'Kurze');
  assert.equal(await half.count(), 1);
  await page.fill('[name=title-de]', '');
  assert.equal(await half.count(), 0, 'nothing is written there any more');
  await button('Senden').click();
  assert.match(await page.innerText('.messages .status'), /Titel · DE/);
  // Whoever takes back more than they have typed in a field goes on typing there, and in no other field.
  await page.locator('[name=title-de]').pressSequentially('Pause');
  await page.locator('[name=body-de]').pressSequentially('Morgen');
  for (let times = 0; times < 5; times++) await page.keyboard.press('ControlOrMeta+z');
  await page.keyboard.type('Heute');
  assert.deepEqual(
    [await page.inputValue('[name=title-de]'), await page.inputValue('[name=body-de]')],
    ['Pause', 'Heute'],
  );
  await page.fill('[name=title-de]', ' Kurze Pause am Sonntag ');
  await page.fill('[name=body-de]', 'Danach sind alle Chats wieder da.');
  await page.locator('summary', { hasText: 'EN · optionale' }).click();
  await page.fill('[name=title-en]', 'A short break');
  await page.selectOption('[name=action]', 'link');
  await page.fill('[name=href]', '/downloads.html');
  await button('Senden').click();
  await page.waitForSelector('dialog .reach');
  const sent = last('admin-operator-messages-save') as OperatorMessageDraft;
  assert.deepEqual(sent.texts, {
    de: { title: 'Kurze Pause am Sonntag', body: 'Danach sind alle Chats wieder da.' },
    en: { title: 'A short break', body: '' },
  });
  assert.deepEqual([sent.messageAction, sent.ttl], [{ kind: 'link', href: '/downloads.html' }, 86_400]);
  await inspect(console, 'messages-preview');
  answers['admin-operator-messages-send'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await button('Genau diese Meldung bereitstellen').click();
  await page.waitForSelector('dialog .status.err');
  answers['admin-operator-messages-send'] = {};
  await button('Genau diese Meldung bereitstellen').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(last('admin-operator-messages-send'), {
    id: 'new',
    revision: 1,
    digest: 'what was shown',
    confirmed: true,
  });
  assert.equal(await page.inputValue('[name=title-de]'), '');
  const out = page.locator('.messages form').getByText('Meldung bereitgestellt.');
  await out.waitFor();
  answers['admin-operator-messages'] = { ...OVERVIEW, messages: [row('new'), DRAFT] };
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByRole('heading', { name: 'new', exact: true }).waitFor();
  // A held key opens the dialogue that it was pressed for, and confirms nothing in it.
  await button('Zurückziehen').first().focus();
  for (let times = 0; times < 4; times++) await page.keyboard.down('Enter');
  await page.keyboard.up('Enter');
  const withdrawal = page.getByRole('dialog', { name: 'Meldung zurückziehen' });
  await withdrawal.getByText('new', { exact: true }).waitFor();
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), 'Abbrechen');
  await withdrawal.getByRole('button', { name: 'Zurückziehen' }).click();
  await out.waitFor({ state: 'detached' });

  await page.fill('[name=title-de]', 'Neuere Worte');
  await page.focus('[name=template]');
  await page.keyboard.press('ArrowDown');
  await page.getByRole('dialog', { name: 'Eigenen Text ersetzen?' }).getByRole('button', { name: 'Abbrechen' }).click();
  assert.equal(await page.inputValue('[name=template]'), '');
  await button('Bearbeiten').click();
  await button('Weiter bearbeiten').click();
  assert.equal(await page.inputValue('[name=title-de]'), 'Neuere Worte');
  await button('Bearbeiten').click();
  await button('Eingaben verwerfen').click();
  await until(async () => (await page.inputValue('[name=title-de]')) === DRAFT.texts.de.title);
  await button('Konten suchen').click();
  await button('hanno_k').click();
  // The next account comes up under the pointer, and the second click doesn't remove it.
  await button('a ×').dblclick();
  await button('Entwurf speichern').click();
  await page.getByText('Es wurde keine Meldung bereitgestellt.').waitFor();
  assert.deepEqual((last('admin-operator-messages-save') as OperatorMessageDraft).targets.userIds, ['b', 'c']);
});

test('what is written outlives a look at another page, and becomes a new message once its draft is another’s', async (t) => {
  const { page, answers, button, last, close } = await open();
  t.after(close);
  await button('Bearbeiten').click();
  await page.fill('[name=title-de]', 'Neue Fassung');
  await button('Konten suchen').click();
  await button('hanno_k').click();
  const go = async (key: string) => {
    await page.evaluate((hash) => (location.hash = hash), key);
    await page.waitForSelector(`[data-dashboard-page=${key}]`);
  };
  await go('mail');
  const mayClose = () =>
    page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-may-close', { cancelable: true })));
  assert.equal(await mayClose(), false, 'the words would go with the window');
  // For once the server doesn't answer, so there is no form to write in.
  const overview = answers['admin-operator-messages'] ?? assert.fail();
  answers['admin-operator-messages'] = { ok: false, status: 503, error: 'Gerade nicht.' };
  await go('operator-messages');
  await page.getByText('Gerade nicht.').first().waitFor();
  await go('mail');
  answers['admin-operator-messages'] = overview;
  await go('operator-messages');
  await button('hanno_k ×').waitFor();
  const save = answers['admin-operator-messages-save'] ?? assert.fail();
  answers['admin-operator-messages-save'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await button('Entwurf speichern').click();
  await page.getByText('werden deine Worte ein eigener Entwurf').waitFor();
  await page.getByRole('heading', { name: 'Neue Betriebsmeldung' }).waitFor();
  answers['admin-operator-messages-save'] = save;
  await button('Entwurf speichern').click();
  await page.getByText('Es wurde keine Meldung bereitgestellt.').waitFor();
  const { id, revision, texts, targets } = last('admin-operator-messages-save') as OperatorMessageDraft;
  assert.deepEqual([id, revision, texts.de.title], ['', 0, 'Neue Fassung']);
  assert.deepEqual([targets.userIds, targets.platforms], [['a', 'b', 'c'], ['pcapp']]);
  assert.equal(await mayClose(), true);
});

test('an owner changes a rule and a text, and administrators find neither', async (t) => {
  const owner = await open();
  t.after(owner.close);
  const { page, button, last } = owner;
  await page.getByText('update-failed').first().click();
  await page.check('[name=update-failed-enabled]');
  await page.fill('[name=update-failed-cooldown]', '4');
  await button('Regeln und Vorlagen speichern').click();
  assert.match(await page.innerText('.message-rules .status'), /mindestens 5/);
  await page.fill('[name=update-failed-cooldown]', '5');
  await inspect(owner, 'messages-rules');
  await button('Regeln und Vorlagen speichern').click();
  await page.getByText('Regeln gespeichert.').waitFor();
  const { revision, values } = last('admin-operator-messages-settings') as OperatorMessagesOverview['settings'];
  const rules = {
    ...FIRST_SETTINGS.rules,
    'update-failed': { ...FIRST_SETTINGS.rules['update-failed'], enabled: true, cooldownSeconds: 300 },
  };
  assert.deepEqual([revision, values], [4, { ...FIRST_SETTINGS, rules }]);

  const admin = await open('admin', { canManageRules: false, messages: [] });
  t.after(admin.close);
  assert.equal(await admin.page.locator('.message-rules').count(), 0);
  await admin.page.fill('[name=title-de]', 'Hallo');
  await admin.page.fill('[name=body-de]', 'Welt');
  await admin.button('Entwurf speichern').click();
  assert.match(await admin.page.innerText('.messages .status'), /mindestens ein Konto/);

  // The app asks for the unsaved words when a sign-in ends, and gives them to the person's next window.
  const words = await admin.page.evaluate(() => {
    const detail: { written?: unknown } = {};
    window.dispatchEvent(new CustomEvent('tivora-admin-words', { detail }));
    return [detail.written];
  });
  const again = await open('admin', { canManageRules: false, messages: [] }, { state: { username: 'mira.w', words } });
  t.after(again.close);
  const typed = ['title-de', 'body-de'].map((name) => again.page.inputValue(`[name=${name}]`));
  assert.deepEqual(await Promise.all(typed), ['Hallo', 'Welt']);
});
