import assert from 'node:assert/strict';
import { test } from 'node:test';
import fc from 'fast-check';
import { PRODUCT_HOST } from '../build-settings.ts';
import { clipboardShare, externalShareURL, shareURL } from './share-links.ts';
import { parseTarget, shareTarget } from './share-target.ts';

const id64 = 'ab'.repeat(32);
const id32 = 'cd'.repeat(16);
const host = `https://${PRODUCT_HOST}`;

test('every form of link is understood, and nothing beside it', () => {
  const layer = { type: 'layer', id: id64, item: '' };
  const talk = { type: 'messages', id: id32, item: '' };
  const content = { type: 'public-share', kind: 'content', id: id32 };
  const versioned = `${host}/app/r/1.2.3/desktop/ui/index.html`;
  const cases: [string, object | null][] = [
    [`tivora://layer/${id64}`, layer],
    [`tivora://layer/${id64}?item=${id32}&more=1#x`, { ...layer, item: id32 }],
    [`tivora://Layer/${id64}`, null],
    [`tivora://layer/${id64.toUpperCase()}`, null],
    [`tivora://layer:80/${id64}`, null],
    [`tivora://layer/${id64}?a=${'x'.repeat(512)}`, null],
    [`${host}/open.html?a=1#layer=${id64}`, layer],
    [`${host}/open.html#messages=${id32}`, talk],
    [`${host}/open.html#layer=${id32}`, null],
    [`http://${PRODUCT_HOST}/open.html#layer=${id64}`, null],
    [`tivora://share/content?id=${id32}`, content],
    [`tivora://share/content?id=${id32}&type=content`, null],
    [`tivora://share/content?id=${id32}#`, null],
    [`tivora://share/content?id=${id32}&id=${id32}`, null],
    [`${host}/public-share.php?type=content&id=${id32}`, content],
    [`${host}/public-share.php?type=layer&id=${id32}`, null],
    [`${host}/app#share=content&id=${id32}`, content],
    [`${versioned}#id=${id32}&share=content`, content],
    [`${host}/app/?a=1#share=content&id=${id32}`, null],
    [`${host}/app/x#share=content&id=${id32}`, null],
    ['https://example.org/open.html', null],
    ['nonsense', null],
  ];
  for (const [raw, target] of cases) assert.deepEqual(parseTarget(raw), target, raw);
});

test('a written link parses back to itself', () => {
  const hex = (length: number) => fc.stringMatching(new RegExp(`^[0-9a-f]{${length}}$`));
  const target = fc.oneof(
    fc.record({ type: fc.constant('layer'), id: hex(64), item: fc.oneof(fc.constant(''), hex(32)) }),
    fc.record({ type: fc.constant('messages'), id: hex(32), item: fc.oneof(fc.constant(''), hex(32)) }),
  );
  fc.assert(
    fc.property(target, (value) => assert.deepEqual(parseTarget(shareTarget(value)), { ...value })),
    { seed: 1 },
  );
  for (const wrong of [null, { type: 'public-share', id: id32 }, { type: 'layer', id: id32 }]) {
    assert.throws(() => shareTarget(wrong), { message: 'Ungültiger Link.' });
  }
});

test('only public pages, own links and clean share messages leave the app', () => {
  const page = 'https://example.org/a?id=5#x';
  const encoded = encodeURIComponent(page);
  const send = (text: string) => `https://api.whatsapp.com/send?text=${encodeURIComponent(text)}`;
  const pin = (media: string) =>
    `https://www.pinterest.com/pin/create/button/?url=${encoded}&media=${encodeURIComponent(media)}&description=`;
  const good = [
    page,
    'http://example.org/a?b=1',
    'https://example.org:8443/',
    `${host}/open.html#layer=${id64}`,
    send(`Schau mal ${page}`),
    send(page),
    `https://x.com/intent/tweet?url=${encoded}&text=`,
    pin(`${host}/icon.png`),
  ];
  for (const raw of good) assert.equal(externalShareURL(raw), raw);
  // Whoever got such a link in a message may open it, and share it with nobody.
  for (const link of [
    'https://us02web.zoom.us/j/81234567890?pwd=8fK2mQ7xLpZt',
    'https://example.org/invite/8fK2mQ7xLpZt',
    'https://example.org/?confirmation_token=1',
    'https://example.org/#8sJ3kQm7Tz2WvX5nRb9YcD',
    'https://mueller.synology.me/s/8fK2mQ7xLpZtRw3',
  ]) {
    assert.deepEqual([externalShareURL(link), shareURL(link)], [link, null]);
  }
  const bad = [
    'https://example.org/login',
    'https://nas.lan/s/8fK2mQ7xLpZtRw3',
    'tivora://layer/x',
    send('Ohne Link'),
    `${send(page)}&more=1`,
    `${send(page)}#x`,
    `https://x.com/intent/tweet?url=${encoded}&url=${encoded}`,
    `https://x.com/intent/tweet?url=&text=a`,
    pin('https://example.org/icon.png'),
    null,
  ];
  for (const raw of bad) assert.equal(externalShareURL(raw), null, String(raw));
  assert.equal(shareURL('http://example.org/'), null);
});

test('the clipboard gets a link with or without its title, or a reason', () => {
  const url = 'https://example.org/a';
  assert.equal(clipboardShare({ url, title: 'Ein Titel', includeTitle: true }), `Ein Titel ${url}`);
  assert.equal(clipboardShare({ url, title: '', includeTitle: true }), url);
  assert.equal(clipboardShare({ url, title: 'Ein Titel', includeTitle: false }), url);
  for (const value of [null, [], { url }, { url, includeTitle: true, more: 1 }]) {
    assert.throws(() => clipboardShare(value), { message: 'Ungültiger Teilen-Text.' });
  }
  for (const value of [{ url: 'x' }, { url, title: 'a\nb' }, { url, title: 'a'.repeat(513) }]) {
    assert.throws(
      () => clipboardShare({ ...value, includeTitle: true }),
      /^UserError: Bitte einen gültigen öffentlichen/,
    );
  }
});
