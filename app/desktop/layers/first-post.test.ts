import assert from 'node:assert/strict';
import { test } from 'node:test';
import { failure } from '../../shared/website/page-check-result.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { createCalls } from '../windows/gate.ts';
import { createFirstPosts } from './first-post.ts';

const MOON = 'https://mondlicht.example/finsternis';
const target = (url: string): LayerTarget => ({ type: 'page', page: { url, title: '' } });
const guest = { accountToken: '', account: null };
const signedIn = (id: string) => ({ accountToken: 'token', account: { id } }) as Partial<AppSettings>;

function open() {
  const serverUrl = 'https://tivora.example/api.php';
  const config = { serverUrl, accountServer: serverUrl, anonymous: false, ...guest } as AppSettings;
  config.workspace = { layerTarget: target(MOON) } as AppSettings['workspace'];
  const openedPages: unknown[] = [];
  let minutes = 0;
  /** What happens while a page is being confirmed. */
  let meanwhile = () => {};
  const posts = createFirstPosts({
    turns: { take: () => 0, hasWritten: () => false },
    config,
    now: () => minutes * 60_000,
    openLayer({ page }) {
      openedPages.push(page?.url);
      return { ok: true };
    },
    windowTarget: () => undefined,
    async confirmPage(raw, { allowUnconfirmedPublic } = {}) {
      meanwhile();
      const url = String(raw).replace('moved', 'elsewhere');
      if (url.includes('guarded')) {
        return { ...failure('unconfirmed'), ...(allowUnconfirmedPublic ? { unconfirmedPublicUrl: url } : {}) };
      }
      return url.includes('gone')
        ? failure('not_found')
        : { ok: true, exists: true, url, checkedInput: url, verifiedRedirects: true };
    },
    showMain() {},
    openAccount() {},
  });
  const call = createCalls(posts.requests as never);
  return {
    openedPages,
    posts,
    call,
    wish: () =>
      assert.deepEqual(call('open-account', { intent: 'first-post', target: MOON }, 'embedded'), { ok: true }),
    wait: (more: number) => (minutes += more),
    /** Somebody signs in or out. */
    become(who: Partial<AppSettings>) {
      Object.assign(config, who);
      posts.profileChanged();
    },
    change: (fields: Partial<AppSettings>) => Object.assign(config, fields),
    during: (run: () => void) => (meanwhile = run),
  };
}

test('a guest’s wish to write waits for half an hour, for one account, and for nobody who reads anonymously', () => {
  const [mira, jonas] = [signedIn('mira'), signedIn('jonas')];
  const elsewhere = { serverUrl: 'https://x.example/', accountServer: 'https://x.example/' };
  for (const [minutes, switches, expected] of [
    [29, [mira], 'open, offered'],
    [30, [mira], 'closed'],
    [1, [{ ...mira, anonymous: true }], 'closed'],
    [1, [{ ...mira, anonymous: true }, { anonymous: false }], 'open, offered'],
    [1, [mira, jonas], 'open'],
    [1, [mira, guest, mira], 'open'],
    [1, [{ ...mira, ...elsewhere }], 'closed'],
  ] as [number, Partial<AppSettings>[], string][]) {
    const { wish, wait, become, openedPages, posts } = open();
    wish();
    wait(minutes);
    switches.forEach(become);
    const offered = posts.current()?.url === MOON ? ', offered' : '';
    assert.equal((openedPages.length > 0 ? 'open' : 'closed') + offered, expected, JSON.stringify([minutes, switches]));
  }
  const { wish, change, posts } = open();
  wish();
  change(mira);
  assert.equal(posts.current(), null, 'only a switch gives it to somebody');
});

test('a draft goes on only with its own account, on its own page', async () => {
  const LOST = 'Die ursprüngliche Seite konnte nicht bestätigt werden.';
  const STRANGE = 'Der Entwurf gehört zu keiner verfügbaren öffentlichen Seite.';
  const SIGN_IN = 'Melde dich zum Weiterschreiben mit deinem Konto an.';
  const id = 'f'.repeat(32);
  const run = async (value: object, from = 'main', who = signedIn('mira'), during = () => ({})) => {
    const given = open();
    given.become(who);
    given.during(() => given.change(during()));
    const reply = (await given.call('continue-draft', value, from)) as { error?: string };
    return [reply.error, given.posts.current()?.editPost];
  };
  assert.deepEqual(await run({ url: MOON, content: id }), [undefined, id]);
  assert.deepEqual(await run({ url: MOON, content: '' }), [undefined, undefined], 'as the draft of a new post has it');
  assert.deepEqual(await run({ url: 'https://mondlicht.example/guarded', content: id }), [undefined, id]);
  assert.deepEqual(await run({ url: MOON, content: id.slice(1) }), [STRANGE, undefined]);
  assert.deepEqual(await run({ url: 'http://localhost/' }), [STRANGE, undefined]);
  assert.deepEqual(await run({ url: 'https://mondlicht.example/moved' }), [LOST, undefined]);
  assert.deepEqual(await run({ url: 'https://mondlicht.example/gone' }), [LOST, undefined]);
  assert.deepEqual(await run({ url: MOON }, 'main', signedIn('mira'), () => signedIn('jonas')), [LOST, undefined]);
  assert.deepEqual(await run({ url: MOON }, 'inbox'), [SIGN_IN, undefined]);
  assert.deepEqual(await run({ url: MOON }, 'main', guest), [SIGN_IN, undefined]);
  assert.deepEqual(await run({ url: MOON }, 'main', { ...signedIn('mira'), anonymous: true }), [SIGN_IN, undefined]);
});
