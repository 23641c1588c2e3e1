import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RecordedPrivateWindow } from '../../../platform/shell/recorded-private.ts';
import { createRecordingShell } from '../../../platform/shell/recording.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { allowedPasskeyRequest, openPasskeyWindow } from './passkey-window.ts';

const SITE = 'https://tivora.example';
const ADDRESS = `${SITE}/konto.html?mode=passkey&desktop=${'a'.repeat(48)}`;

test('the page loads what signing in needs, and nothing from anywhere else', () => {
  for (const [kind, method, url, allowed] of [
    ['Document', 'GET', ADDRESS, true],
    ['Document', 'GET', `${SITE}/konto.html`, false],
    ['Document', 'POST', ADDRESS, false],
    ['Stylesheet', 'GET', `${SITE}/konto.css`, true],
    ['Stylesheet', 'GET', `${SITE}/konto.js`, false],
    ['Stylesheet', 'GET', 'https://fonts.example/konto.css', false],
    ['Script', 'GET', `${SITE}/konto.js`, true],
    ['Script', 'GET', `${SITE}/chunks/konto.js`, false],
    ['Script', 'GET', `https://www.tivora.example/konto.js`, false],
    ['Script', 'GET', 'https://mira@tivora.example/konto.js', false],
    ['Fetch', 'POST', `${SITE}/auth.php`, true],
    ['Fetch', 'POST', `${SITE}/auth.php?token=x`, false],
    ['XHR', 'GET', `${SITE}/auth.php`, false],
    ['Fetch', 'POST', `${SITE}/layers.php`, false],
    ['Image', 'GET', `${SITE}/icon.png`, true],
    ['Image', 'GET', `${SITE}/other.png`, false],
    ['Font', 'GET', `${SITE}/assets/font.woff2`, false],
    ['Ping', 'POST', `${SITE}/auth.php`, false],
  ] as const) {
    assert.equal(allowedPasskeyRequest({ kind, method, url }, ADDRESS), allowed, `${method} ${url} as ${kind}`);
  }
});

const hurried: Timers = { after: (_, run) => timers.after(20, run), every: timers.every };

test('a window that can’t do it never shows', async () => {
  const shell = createRecordingShell();
  const parent = await shell.open({ path: '/' });
  /** Opens the window. `prepare` sets its page up before that loads. */
  async function attempt(address: string, prepare: (window: RecordedPrivateWindow) => void = () => {}) {
    const events: string[] = [];
    const opening = openPasskeyWindow(
      {
        parent,
        language: 'fr',
        dark: false,
        shell: {
          async openPrivate(over, options) {
            const window = await shell.openPrivate(over, options);
            prepare(window as RecordedPrivateWindow);
            return window;
          },
        },
      },
      address,
      { onClose: () => events.push('closed'), onFailure: () => events.push('failed'), setDismiss() {} },
      // Twenty seconds pass at once.
      hurried,
    );
    const failed = await opening.then(
      () => false,
      ({ message }: Error) => message.includes('Passkey im Browser'),
    );
    return [failed, events[0], shell.privateWindows.at(-1)?.shown ?? false];
  }
  for (const wrong of [ADDRESS.replace('tivora', 'other'), `${ADDRESS}&x=1`, `${ADDRESS}#x`, `${SITE}/konto.html`]) {
    assert.deepEqual(await attempt(wrong), [true, undefined, false], wrong);
  }
  const never = new Promise<string>(() => {});
  assert.deepEqual(await attempt(ADDRESS, (window) => (window.says = undefined)), [true, 'failed', false]);
  assert.deepEqual(await attempt(ADDRESS, (window) => (window.lands = () => SITE)), [true, 'failed', false]);
  assert.deepEqual(await attempt(ADDRESS, (window) => (window.lands = () => never)), [true, 'failed', false]);
  assert.deepEqual(await attempt(ADDRESS), [false, undefined, true]);
  assert.ok(shell.privateWindows.slice(0, -1).every(({ closed }) => closed));
});
