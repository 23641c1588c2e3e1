// The account's dialogue in clumsy hands, in a real page.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, pictureOf } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';

const CHALLENGE = 'c'.repeat(64);
const mira = { id: 'a'.repeat(32), username: 'Mira', email: 'mira@post.example' };
const codeSent = { ok: true, requestId: 'b'.repeat(48), expiresIn: 600, retryAfter: 600, message: 'Unterwegs.' };
const wrong = { ok: false, error: 'Dieser Code stimmt nicht oder gilt nicht mehr.' };
const challenge = { ok: true, needsAuthenticator: true, authenticatorChallenge: CHALLENGE, expiresIn: 300 };

let alone: AlonePage;
/** What the server says to each action; a function is asked anew. */
let replies: Record<string, unknown>;
before(async () => {
  alone = await openPage();
});
after(() => alone.close());
beforeEach(async () => {
  // A test that failed left its dialogue open.
  await alone.page.keyboard.press('Escape');
  replies = { 'code-request': codeSent, 'code-login': wrong, me: { ok: true, user: mira } };
  const answer = ({ action }: { action: string }) => {
    const reply = replies[action] ?? { ok: true };
    return typeof reply === 'function' ? reply() : reply;
  };
  alone.asked.length = 0;
  Object.assign(alone.answers, {
    'sign-in': answer,
    'manage-account': answer,
    'saved-login': () => ({ ok: true, available: true, saved: false }),
  });
  await alone.push(someState());
});

/** What the dialogue asked of the server, without its repeated question whether a code has been delivered. */
const actions = () =>
  alone.asked
    .filter(([name]) => ['sign-in', 'manage-account', 'sign-out'].includes(name))
    .map(([name, value]) => (value as { action?: string } | undefined)?.action ?? name)
    .filter((name) => name !== 'code-delivery-status');
const requestsOf = (name: string) => alone.asked.filter(([, value]) => (value as { action?: string })?.action === name);
const heading = (text: string) => alone.page.locator('#account-dialog h2', { hasText: text }).waitFor();
const status = (text: string) => alone.page.locator('#account-dialog .status', { hasText: text }).waitFor();
const close = () => alone.page.keyboard.press('Escape');
/** Leaves the code's step first, so that the next dialogue begins at the address again. */
async function closeForGood(): Promise<void> {
  await alone.page.click('#account-back');
  await close();
}

async function signIn(method: 'code' | 'password'): Promise<void> {
  const { page } = alone;
  await page.click('#account-open');
  await page.click(`#account-method-${method}`);
  await page.fill('#account-email', mira.email);
  if (method === 'password') await page.fill('#account-password', 'Mira mag Tee');
  await page.dblclick('#account-submit');
}

test('a code goes by itself, but a wrong one only once; a new one has to wait', async () => {
  const { page } = alone;
  await signIn('code');
  await heading('Ein Blick in dein Postfach.');
  assert.equal(await page.isDisabled('#account-resend'), true);
  assert.equal(await page.isEditable('#account-email'), false);
  await page.keyboard.type('12345');
  await page.keyboard.type('6');
  await status(wrong.error);
  // What is typed next takes the place of the wrong code.
  await page.keyboard.type('123456');
  assert.equal(await page.inputValue('#account-code'), '123456');
  await new Promise((done) => setTimeout(done, 400));
  assert.deepEqual(actions(), ['code-request', 'code-login']);
  await page.keyboard.press('Enter');
  await until(() => requestsOf('code-login').length === 2);
  await accessible(page);
  // Somebody is quicker than the form.
  await page.locator('#account-code').evaluate((field: HTMLInputElement) => {
    field.value = '654321';
    field.dispatchEvent(new Event('input', { bubbles: true }));
    field.form?.requestSubmit();
  });
  await until(() => requestsOf('code-login').length === 3);
  await new Promise((done) => setTimeout(done, 400));
  assert.equal(requestsOf('code-login').length, 3);
  await closeForGood();
});

test('nobody waits longer for another code because their clock was set back, or their computer slept', async () => {
  const { page } = alone;
  replies['code-request'] = { ...codeSent, retryAfter: 60 };
  await signIn('code');
  const another = page.locator('#account-resend');
  const setClock = (by: number) =>
    page.evaluate((change) => {
      const { now } = Date;
      Date.now = () => now() + change;
    }, by);
  await another.filter({ hasText: /60/ }).waitFor();
  await setClock(-3_600_000);
  await another.filter({ hasText: /\b5\d\b/ }).waitFor();
  // A steady clock may stand still while the computer sleeps, and the other one is ahead afterwards.
  await setClock(2 * 3_600_000);
  await until(() => another.isEnabled());
  await setClock(-3_600_000);
  await closeForGood();
});

test('somebody who closes the dialogue to read their mail comes back to the field for the code', async () => {
  const { page } = alone;
  const late = Promise.withResolvers<unknown>();
  replies['code-request'] = () => late.promise;
  await signIn('code');
  await until(() => requestsOf('code-request').length === 1);
  // The mail with the code arrives before the server's answer does.
  await close();
  late.resolve(codeSent);
  const code = page.locator('#account-code');
  await until(async () => {
    // It may have opened, with the code's step, after the last look.
    if (await code.isVisible()) return true;
    if (await page.isVisible('#account-dialog[open]')) await close();
    else await page.click('#account-open', { timeout: 2000 }).catch(() => {});
    return code.isVisible();
  });
  await page.waitForSelector('#account-code:focus');
  assert.equal(await page.isDisabled('#account-resend'), true);
  // A click beside the dialogue doesn't close it any more.
  await page.mouse.click(5, 300);
  await page.fill('#account-code', '123456');
  await until(() => requestsOf('code-login').some(([, value]) => JSON.stringify(value).includes(codeSent.requestId)));
  await status(wrong.error);
  await page.click('#account-back');
  await heading('Willkommen zurück.');
  assert.equal(await page.inputValue('#account-email'), mira.email);
  await close();
});

test('somebody who goes back for a moment finds the field for the code that is on its way; another address gets its own', async () => {
  const { page } = alone;
  await signIn('code');
  await heading('Ein Blick in dein Postfach.');
  await page.click('#account-back');
  await heading('Willkommen zurück.');
  await page.keyboard.press('Enter');
  await heading('Ein Blick in dein Postfach.');
  assert.equal(await page.isDisabled('#account-resend'), true);
  assert.equal(requestsOf('code-request').length, 1);
  await page.fill('#account-code', '123456');
  await until(() => requestsOf('code-login').some(([, value]) => JSON.stringify(value).includes(codeSent.requestId)));
  await status(wrong.error);
  await page.click('#account-back');
  await page.fill('#account-email', 'mira.wolff@post.example');
  await page.keyboard.press('Enter');
  await until(() => requestsOf('code-request').length === 2);
  await heading('Ein Blick in dein Postfach.');
  await closeForGood();
});

test('somebody who closes the dialogue, or goes back, leaves no question for an authenticator open', async () => {
  const { page } = alone;
  const late = Promise.withResolvers<unknown>();
  replies.login = () => late.promise;
  await signIn('password');
  await until(() => requestsOf('login').length === 1);
  // While the sign-in is on its way, the tabs do nothing.
  await page.click('#account-register-tab');
  await heading('Willkommen zurück.');
  await close();
  late.resolve(challenge);
  await until(() => requestsOf('authenticator-cancel').length === 1);

  replies.login = challenge;
  await signIn('password');
  await heading('Anmeldung bestätigen.');
  await page.click('#account-register-tab');
  await heading('Dein Platz in der Community.');
  await until(() => requestsOf('authenticator-cancel').length === 2);
  assert.equal(requestsOf('login').length, 2);
  await accessible(page);
  await close();
});

test('a password that is shown is emptied too, and hidden again, and is no longer the wrong one', async () => {
  const { page } = alone;
  replies.login = { ok: false, error: 'Die E-Mail-Adresse oder das Passwort stimmt nicht.' };
  await signIn('password');
  await page.waitForSelector('#account-password[aria-invalid=true]');
  await page.click('.password-toggle:visible');
  assert.equal(await page.getAttribute('#account-password', 'type'), 'text');
  await page.click('#account-method-code');
  await page.click('#account-method-password');
  const field = page.locator('#account-password');
  assert.deepEqual([await field.inputValue(), await field.getAttribute('type')], ['', 'password']);
  assert.equal(await field.getAttribute('aria-invalid'), null);
  await close();
});

test('a kept password that no longer fits is offered no more, and its address stands there', async () => {
  const { page } = alone;
  let saved = true;
  Object.assign(alone.answers, {
    'saved-login': () => ({ ok: true, available: true, saved, ...(saved && { email: mira.email }) }),
    'use-saved-login'() {
      saved = false;
      return { ok: false, error: 'E-Mail-Adresse oder Passwort stimmt nicht.' };
    },
  });
  await page.click('#account-open');
  await page.click('#account-saved-login');
  await status('E-Mail-Adresse oder Passwort stimmt nicht.');
  await page.waitForSelector('#account-email:focus');
  assert.equal(await page.inputValue('#account-email'), mira.email);
  assert.equal(await page.locator('#account-saved-login').count(), 0);
  await close();
});

test('a box that nobody could tick, as while a keyring is locked, takes no kept password away', async () => {
  replies.login = { ok: false, error: 'E-Mail-Adresse oder Passwort stimmt nicht.' };
  for (const available of [true, false]) {
    alone.answers['saved-login'] = () => ({ ok: true, available, saved: false });
    await signIn('password');
    await status('E-Mail-Adresse oder Passwort stimmt nicht.');
    await close();
  }
  const choices = requestsOf('login').map(([, value]) => (value as { rememberPassword?: boolean }).rememberPassword);
  assert.deepEqual(choices, [false, undefined]);
});

test('an appeal that Escape took stands there again, without its password', async () => {
  const { page } = alone;
  const [body, password] = [page.locator('#appeal-body'), page.locator('#appeal-password')];
  await page.click('#account-open');
  await page.click('#account-appeal');
  await body.fill('Das war ein Versehen.');
  await password.fill('Mira mag Tee');
  await page.click('.appeal .password-toggle');
  await page.keyboard.press('Escape');
  await body.waitFor({ state: 'detached' });
  await page.click('#account-appeal');
  assert.deepEqual([await body.inputValue(), await password.inputValue()], ['Das war ein Versehen.', '']);
  // The text outlasts a restart, and keeps its request id when another dialogue sends it again.
  const isDraft = (value: unknown) =>
    (value as { value: { text?: string } | null }).value?.text === 'Das war ein Versehen.';
  await until(() => alone.asked.some(([name, value]) => name === 'save-draft' && isDraft(value)));
  alone.answers.appeal = () => ({ ok: false, error: 'Gerade nicht erreichbar.' });
  for (const _ of ['lost', 'again']) {
    await page.fill('#appeal-account', mira.email);
    await password.fill('Mira mag Tee');
    await page.click('text=Einspruch einreichen');
    await page.getByText('Gerade nicht erreichbar.').waitFor();
    await page.keyboard.press('Escape');
    await body.waitFor({ state: 'detached' });
    await page.click('#account-appeal');
  }
  const sent = alone.asked.flatMap(([name, value]) =>
    name === 'appeal' ? [(value as { requestId: string }).requestId] : [],
  );
  assert.deepEqual([sent.length, new Set(sent).size], [2, 1]);
  // The server had taken the appeal, and only its answer was lost: the field is free for the next one.
  const items = [{ created: 1, status: 'open', body: 'Das war ein Versehen.', response: 'Wir sehen es uns an.' }];
  alone.answers.appeal = () => ({ ok: true, restricted: true, items });
  await page.fill('#appeal-account', mira.email);
  await page.click('text=Status & Antworten');
  await page.getByText('Bitte ausfüllen: Passwort').waitFor();
  await password.fill('Mira mag Tee');
  await page.click('text=Status & Antworten');
  await until(async () => (await body.inputValue()) === '');
  await page.getByText('Zugang gesperrt: kein Grund genannt · bis zur Aufhebung').waitFor();
  await pictureOf(page, 'appeal-blocked');
  // What holds for the account says nothing about the guest.
  await page.selectOption('#appeal-kind', 'guest');
  assert.equal(await page.locator('.appeal :is(.appeals, .status:not(:empty))').count(), 0);
  await page.keyboard.press('Escape');
  await close();
});

test('an account begins in the browser, and a passkey that is given up there is given up here', async () => {
  const { page } = alone;
  const wishes = () => alone.asked.filter(([name]) => name === 'browser-sign-in').map(([, wish]) => wish);
  const late = Promise.withResolvers<unknown>();
  alone.answers['browser-sign-in'] = ({ mode }: { mode: string }) => (mode === 'passkey' ? late.promise : { ok: true });
  await page.click('#workspace-register');
  await heading('Dein Platz in der Community.');
  assert.deepEqual(await page.locator('#account-email, #account-submit').filter({ visible: true }).count(), 0);
  await accessible(page);
  // Enter goes on from here, and not back to the sign-in.
  await page.waitForSelector('#account-browser:focus');
  await page.dblclick('#account-browser');
  await page.waitForSelector('#account-dialog:not([open])', { state: 'attached' });
  // The browser may open behind the app, so a message says what has happened.
  await page.locator('#toast', { hasText: 'Die Registrierung ist im Browser geöffnet.' }).waitFor();

  await page.click('#account-open');
  await page.click('#account-method-passkey');
  await close();
  await until(() => wishes().length === 3);
  late.resolve({ ok: true, cancelled: true });
  assert.deepEqual(wishes(), [
    { mode: 'register' },
    { mode: 'passkey', presentation: 'app' },
    { mode: 'passkey-cancel' },
  ]);
});

test('signing out twice asks once, and a sign-in that the server has forgotten leads back in', async () => {
  const { page } = alone;
  await alone.push(someState({ account: mira }));
  alone.answers['sign-out'] = () =>
    new Promise((done) => setTimeout(done, 200, { ok: true, revocationPending: false }));
  await page.click('#account-open');
  await page.dblclick('#account-logout');
  await page.waitForSelector('#account-dialog:not([open])', { state: 'attached' });
  assert.equal(actions().filter((name) => name === 'sign-out').length, 1);

  replies.me = { ok: false, error: 'Bitte anmelden.', status: 401 };
  await page.click('#account-open');
  await heading('Willkommen zurück.');
  assert.equal(await page.inputValue('#account-email'), mira.email);
  await page.locator('#account-intro', { hasText: 'Deine Anmeldung ist abgelaufen.' }).waitFor();
  await page.keyboard.press('Enter');
  await heading('Ein Blick in dein Postfach.');
  // Somebody who comes back from their mail clicks anywhere into the window.
  await page.mouse.click(5, 300);
  await page.fill('#account-code', '123456');
  await status(wrong.error);
  await close();

  // The app itself may hear first that the sign-in has ended: then it turns to the guest, and the page loads anew.
  replies.me = { ok: true, user: mira };
  await page.click('#account-open');
  await page.waitForSelector('#account-logout');
  const ended = someState({ accountSessionExpired: true });
  alone.answers.state = () => ended;
  await alone.push(ended);
  await page.reload();
  await heading('Willkommen zurück.');
  assert.equal(await page.inputValue('#account-email'), mira.email);
  await close();

  // Anyone who did something else at that moment learns why it is gone.
  alone.answers.state = () => someState({ account: mira });
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  alone.answers.state = () => ended;
  // The message disappears by itself, maybe before everything has loaded.
  await page.reload({ waitUntil: 'commit' });
  await page.locator('#toast', { hasText: 'Deine Anmeldung ist abgelaufen.' }).waitFor();
  await close();

  // Anyone who was at their settings may have another address by now.
  alone.answers.state = () => someState({ account: mira });
  alone.answers['browser-sign-in'] = () => ({ ok: true });
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  await page.click('#account-open');
  await page.getByRole('button', { name: 'Anmeldung & Sicherheit' }).click();
  await status('Die Einstellungen sind im Browser geöffnet.');
  alone.answers.state = () => ended;
  await page.reload();
  await heading('Willkommen zurück.');
  assert.equal(await page.inputValue('#account-email'), '');
  await close();
});

test('personal data that stay open take back nothing that another device has changed', async () => {
  const { page } = alone;
  let stored = { birthDate: '1990-05-06', firstName: 'Mira', lastName: 'Weiss', street: 'Uferweg', city: 'Pirna' };
  replies['profile-read'] = () => ({ ok: true, profile: stored });
  await alone.push(someState({ account: mira as AppState['account'] }));
  await page.click('#account-open');
  await page.getByText('Persönliche Angaben').click();
  const field = (name: string) => page.locator(`#account-profile-${name}`);
  const saved = async (count: number) => {
    await page.getByRole('button', { name: 'Angaben speichern' }).click();
    await until(() => requestsOf('profile').length === count);
    await page.getByText('Deine Angaben wurden gespeichert.').waitFor();
    const [, sent] = requestsOf('profile').at(-1) as unknown as [string, { profile: typeof stored }];
    stored = sent.profile;
    return stored;
  };
  await field('birthDate').fill('1990-06-05');
  stored = { ...stored, city: 'Wehlen' };
  assert.deepEqual([(await saved(1)).city, await field('city').inputValue()], ['Wehlen', 'Wehlen']);
  stored = { ...stored, city: 'Rathen' };
  await field('birthDate').fill('1990-06-07');
  assert.deepEqual([(await saved(2)).city, stored.birthDate], ['Rathen', '1990-06-07']);
  await close();
});
