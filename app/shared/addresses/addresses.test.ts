import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import fc from 'fast-check';
import { MAKER_BARE_HOST, MAKER_HOST } from '../build-settings.ts';
import { GLOBAL_ROOM } from '../chat/global-room.ts';
import { syncPayload } from '../chat/sync-contexts.ts';
import { layerFor } from '../layers/second-layer.ts';
import { ADDRESS_CASES } from './address-cases.ts';
import { anyOf } from './address-text.ts';
import { isPublicCommunityHome, projectPublicTab } from './public-tab-context.ts';
import { createClassifier } from './url-classifier.ts';
import { classifyURL, policy, sanitizeTab } from './url-privacy.ts';
import { canonicalize, chatsFor, createAddressRules, manualURL, roomFor, validServer } from './urls.ts';

fc.configureGlobal({ seed: 20261222, numRuns: 2000 });

const digest = (text: string) => createHash('sha256').update(text).digest('hex');

test('every known address is judged, cleaned and named as in the table', () => {
  const nothing = () => undefined;
  const strict = createClassifier(policy, nothing);
  const strictRules = createAddressRules(strict.classifyURL, () => false, nothing);
  for (const { raw, reason, url, page } of ADDRESS_CASES) {
    for (const { reason: found, url: cleaned } of [classifyURL(raw), strict.classifyURL(raw)]) {
      assert.deepEqual([found, cleaned], [reason, url], raw);
    }
    if (page === undefined) continue;
    assert.equal(canonicalize(raw), page, raw);
    assert.equal(strictRules.canonicalize(raw), reason === 'public' ? page : null, raw);
  }
});

test('at most three destinations inside each other are looked at', () => {
  const flat = (depth: number) => `https://a.example/${'?q=https://a.example/'.repeat(depth)}`;
  assert.equal(classifyURL(flat(3)).reason, 'public');
  assert.equal(classifyURL(flat(4)).reason, 'private-destination');
});

test('identifiers are the hashes that every build has always made', () => {
  const page = 'https://example.org/a';
  const chats = chatsFor('http://www.example.org/a?id=5#x');
  assert.deepEqual(chats, {
    page: {
      id: digest(`brennquist:v1:${page}`),
      url: page,
      host: 'example.org',
      scope: 'page',
      siteId: digest('brennquist:site:v1:example.org'),
    },
    site: {
      id: digest('brennquist:site:v1:example.org'),
      url: 'https://example.org/',
      host: 'example.org',
      scope: 'site',
    },
  });
  assert.equal(GLOBAL_ROOM, digest('tivora:community:v1'));
  assert.equal(
    layerFor('http://WWW.example.org/a?id=5&utm_source=x#top')?.id,
    digest('tivora:layer:v1:https://example.org/a?id=5#top'),
  );
  assert.equal(layerFor('https://example.org/a|b')?.id, layerFor('https://example.org/a%7Cb')?.id);
  assert.notEqual(layerFor(`${page}?id=5`)?.id, layerFor(`${page}?id=6`)?.id);
  // A link to the page's own top leaves such an ending in the address, and so does a search that marks what it found.
  for (const rest of ['#', '?', '?#', '#:~:text=Schuhe']) assert.equal(layerFor(page + rest)?.url, page, rest);
  assert.equal(layerFor(`${page}?id=5#top:~:text=Rote%20Schuhe`)?.url, `${page}?id=5#top`);

  // With a port, http and https are two pages of one site.
  const [open, safe] = ['http', 'https'].map((scheme) => chatsFor(`${scheme}://www.example.org:8443/`));
  assert.notEqual(open?.page.id, safe?.page.id);
  assert.equal(open?.site.id, safe?.site.id);
  assert.equal(open?.site.url, 'http://www.example.org:8443/');
  assert.equal(layerFor('http://www.example.org:8443/a')?.url, 'https://example.org:8443/a');

  for (const own of [MAKER_HOST, MAKER_BARE_HOST]) {
    assert.equal(canonicalize(`http://${own}/index.html`), `https://${MAKER_HOST}/`);
  }
});

test('the bare home of a private site has a community, its other pages have none', () => {
  assert.equal(isPublicCommunityHome('https://www.paypal.com/'), true);
  for (const raw of [
    'https://www.paypal.com/x',
    'https://www.paypal.com/?a',
    'http://paypal.com/',
    'https://www.paypal.com:8443/',
  ]) {
    assert.equal(isPublicCommunityHome(raw), false, raw);
    assert.equal(roomFor(raw), null, raw);
    assert.equal(layerFor(raw), null, raw);
  }
});

test('two recognised addresses count as the root they stand for', () => {
  const cases: [string, string][] = [
    ['https://m.bild.de/', 'https://www.bild.de/'],
    ['https://M.bild.de?t_ref=https%3A%2F%2Fwww.bild.de%2F', 'https://www.bild.de/'],
    ['https://m.bild.de/?t_ref=https://www.bild.de/&a=1', 'https://m.bild.de/?t_ref=https://www.bild.de/&a=1'],
    ['https://m.bild.de/#', 'https://m.bild.de/#'],
    ['https://m.bild.de/?utm_source=x', 'https://www.bild.de/'],
    ['https://www.reddit.com/?solution=1&js_challenge=1&jsc_token=x&jsc_orig_r=', 'https://www.reddit.com/'],
  ];
  for (const [raw, url] of cases) assert.equal(classifyURL(raw).url, url, raw);
  assert.equal(
    classifyURL('https://www.reddit.com/?solution=1&js_challenge=1&jsc_token=x').url,
    'https://www.reddit.com/?solution=1&js_challenge=1&jsc_token=x',
  );
});

test('a tab travels clean, as a placeholder, or not at all', () => {
  const tab = { id: 7, url: 'https://example.org/a', title: 'Ein Titel', active: 1 };
  const clean = { id: 7, url: tab.url, title: tab.title, active: true, visible: true, privacyRestricted: false };
  assert.deepEqual(sanitizeTab({ ...tab, favicon: 'secret' } as object), clean);
  assert.equal(sanitizeTab({ ...tab, title: 'Post an mira@example.org' })?.title, 'example.org');
  assert.equal(sanitizeTab({ ...tab, title: 'x'.repeat(250) })?.title.length, 200);
  assert.equal(sanitizeTab({ ...tab, title: `${'x '.repeat(100)}mira@example.org` })?.title, 'x '.repeat(100));
  assert.equal(sanitizeTab({ ...tab, title: `${'x '.repeat(98)}mira@example.org` })?.title, 'example.org', 'halved');
  assert.equal(sanitizeTab({ ...tab, title: `${'x'.repeat(199)}😀` })?.title, 'x'.repeat(199));
  for (const gone of [
    null,
    { ...tab, incognito: true },
    { ...tab, url: 'about:blank' },
    { ...tab, url: 'http://10.0.0.1/' },
  ]) {
    assert.equal(sanitizeTab(gone), null);
  }
  const restricted = {
    ...clean,
    url: 'https://example.org/',
    title: 'Geschützter Bereich · example.org',
    visible: false,
    privacyRestricted: true,
  };
  assert.deepEqual(sanitizeTab({ ...tab, url: 'https://shop.example.org/login' }), {
    ...restricted,
    privacyReason: 'private-path',
  });
  assert.deepEqual(sanitizeTab({ ...tab, privacyRestricted: true }), {
    ...restricted,
    privacyReason: 'protected-placeholder',
  });
  const vendor = sanitizeTab({ url: 'https://login.live.com/x' });
  assert.equal(vendor?.url, 'https://www.microsoft.com/');
  assert.equal(sanitizeTab(vendor)?.url, vendor.url, 'a placeholder that is cleaned again keeps its home');
});

test('the app shows a private tab as its site’s home, and remembers that it was hidden', () => {
  const vendor = projectPublicTab({ id: 1, url: 'https://login.live.com/x', title: 'Konto' });
  assert.deepEqual(vendor, {
    id: 1,
    url: 'https://www.microsoft.com/',
    title: 'www.microsoft.com',
    active: false,
    visible: true,
    privacyRestricted: false,
    publicHomeProjection: true,
  });
  assert.equal(projectPublicTab({ url: 'https://www.drucker/login' })?.privacyRestricted, true);
  const shop = projectPublicTab({ url: 'https://shop.example.org/account', visible: false });
  assert.equal(shop?.visible, true, 'a fresh private tab is visible');
  assert.equal(projectPublicTab({ ...shop, visible: false })?.visible, false, 'a hidden projection stays hidden');
  assert.deepEqual(projectPublicTab(vendor), vendor);
});

test('typed addresses and chat servers', () => {
  const typed: [unknown, string | null][] = [
    [' example.org ', 'https://example.org/'],
    ['//example.org/x', 'https://example.org/x'],
    ['HTTP://example.org/', 'http://example.org/'],
    ['mailto:a@b.example', null],
    ['example.org/a b', null],
    ['https://example.org/login', null],
    [42, null],
  ];
  for (const [raw, expected] of typed) assert.equal(manualURL(raw), expected, String(raw));
  const servers: [string, boolean, string | null][] = [
    ['wss://chat.example.org', false, 'wss://chat.example.org/'],
    ['ws://[::1]:5/', false, 'ws://[::1]:5/'],
    ['http://chat.example.org/', false, null],
    ['http://chat.example.org/', true, 'http://chat.example.org/'],
    ['ws://chat.example.org/', true, null],
    ['https://chat.example.org/?a', true, null],
  ];
  for (const [raw, allowInsecure, expected] of servers)
    assert.equal(validServer(raw, { allowInsecure }), expected, raw);
});

test('the room sync proves every room and keeps its limits', () => {
  const rooms = Array.from({ length: 500 }, (_, index) => {
    const url = `https://example.org/${index}?utm_source=x`;
    return { id: chatsFor(url)?.page.id ?? '', url };
  });
  const contexts = Object.fromEntries(rooms.map(({ id, url }) => [id, { url }]));
  const ids = rooms.map(({ id }) => id);
  const full = syncPayload([GLOBAL_ROOM, ...ids], contexts, 1e6);
  assert.equal(full.rooms.length, 400);
  assert.equal(Object.keys(full.contexts).length, 399);
  assert.deepEqual(full.contexts[ids[0] ?? ''], { url: 'https://example.org/0', title: 'example.org' });
  const wrong = [ids[0]?.toUpperCase() ?? '', digest('another'), ids[1] ?? ''];
  assert.deepEqual(syncPayload(wrong, { [ids[1] ?? '']: { url: 'https://example.org/login' } }).rooms, []);

  // Too big a room is left out, and a later, shorter one still fits.
  const long = `https://example.org/${'a'.repeat(500)}`;
  const longRoom = roomFor(long)?.id ?? '';
  const small = syncPayload([longRoom, ids[2] ?? ''], { ...contexts, [longRoom]: { url: long } }, 300);
  assert.deepEqual(small.rooms, [ids[2]]);
});

// Pieces that make trouble when they meet.
const piece = fc.oneof(
  fc.constantFrom(
    '%',
    '%25',
    '%20',
    '+',
    '=',
    '&',
    '?',
    '#',
    '/',
    '..',
    '?utm_source=',
    'gclid=1',
    'next=',
    'https://',
    'ü',
    '@',
    ';',
    '~',
    "'",
    '😀',
  ),
  fc.string({ maxLength: 6 }),
);
const address = fc
  .tuple(
    fc.constantFrom('https://example.org', 'http://www.bücher.example:81', 'https://m.bild.de', 'https://a.b.co.uk.'),
    fc.array(piece, { maxLength: 12 }),
  )
  .map(([host, pieces]) => `${host}/${pieces.join('')}`);

test('cleaning a clean address changes nothing', () => {
  fc.assert(
    fc.property(address, (raw) => {
      const { allowed, url } = classifyURL(raw);
      if (allowed && url.length <= 8192) assert.equal(classifyURL(url).url, url);
    }),
  );
});

test('a room’s own address names that room, so that it can be joined', () => {
  fc.assert(
    fc.property(address, (raw) => {
      const chats = chatsFor(raw);
      if (!chats || chats.page.url.length > 8192) return;
      assert.equal(roomFor(chats.page.url)?.id, chats.page.id);
      assert.equal(chatsFor(chats.site.url)?.site.id, chats.site.id);
    }),
  );
});

test('the quick form of the patterns finds what each of them finds', () => {
  const text = fc
    .array(fc.constantFrom('eyJ', 'abcdef0123', '.', '-', '@', ' ', '/', 'login', 'saml', '_', 'DE12', 'org', 'ü'))
    .map((parts) => parts.join(''));
  for (const patterns of [policy.sensitiveValuePatterns, policy.privatePathPatterns, policy.blockedHostPatterns]) {
    const quick = anyOf(patterns);
    const plain = patterns.map((pattern) => new RegExp(pattern, 'i'));
    fc.assert(fc.property(text, (sample) => quick.test(sample) === plain.some((pattern) => pattern.test(sample))));
  }
});

test('no value of a private query is in the result', () => {
  const secret = fc.stringMatching(/^[a-z0-9]{12,40}$/);
  const key = fc.constantFrom(...policy.sensitiveKeys).chain((name) =>
    fc.constantFrom(
      name,
      name.toUpperCase(),
      name.replace(/_(.)/g, (_, next) => next.toUpperCase()),
    ),
  );
  fc.assert(
    fc.property(address, key, secret, fc.constantFrom('?', '#'), (raw, name, value, mark) => {
      const result = sanitizeTab({ url: `${raw.split(/[?#]/)[0]}${mark}a=1&${name}=${value}`, title: '' });
      assert.ok(!JSON.stringify(result).includes(value));
    }),
  );
});

test('a room sync of any size stays within its bytes', () => {
  const pages = fc.array(fc.string({ minLength: 1, maxLength: 900 }), { minLength: 100, maxLength: 450 });
  fc.assert(
    fc.property(pages, (paths) => {
      const contexts: Record<string, { url: string }> = {};
      for (const path of paths) {
        const url = `https://example.org/${encodeURIComponent(path.toWellFormed())}`;
        const id = roomFor(url)?.id;
        if (id) contexts[id] = { url };
      }
      const payload = syncPayload(Object.keys(contexts), contexts);
      assert.ok(payload.rooms.length <= 400 && Buffer.byteLength(JSON.stringify(payload)) <= 61_440);
    }),
    { numRuns: 20 },
  );
});
