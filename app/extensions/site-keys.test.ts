import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ADDRESS_CASES } from '../shared/addresses/address-cases.ts';
import { createProtocol } from './protocol.ts';
import { canonicalize, classifyURL, layerFor, parseTarget, shareTarget } from './site-keys.ts';

test('addresses are judged as in the app, more strictly where the app is kind', () => {
  for (const { raw, reason, url, page } of ADDRESS_CASES) {
    const found = classifyURL(raw);
    assert.deepEqual([found.reason, found.url], [reason, url], raw);
    if (page !== undefined) assert.equal(canonicalize(raw), reason === 'public' ? page : null, raw);
  }
  assert.equal(layerFor('https://www.paypal.com/'), null);
});

test('of the links into the app it takes layers and conversations, on the web only the maker’s', () => {
  const id = 'ab12'.repeat(8);
  const target = { type: 'messages', id, item: id };
  const link = `https://www.ostrilo.example/open.html#messages=${id}&item=${id}`;
  assert.equal(shareTarget(target), link);
  assert.throws(() => shareTarget({ type: 'messages', id: 'short' }), { message: 'Ungültiger Link.' });
  for (const [raw, found] of [
    [link, target],
    [link.replace('www.', ''), target],
    [`tivora://messages/${id}?item=${id}`, target],
    [link.replace('www.ostrilo', 'tivora'), null],
    [`tivora://share/user?id=${id}`, null],
    [`https://www.ostrilo.example/public-share.php?type=user&id=${id}`, null],
    [`https://www.ostrilo.example/app/#share=user&id=${id}`, null],
  ] as const) {
    assert.deepEqual(parseTarget(raw), found, raw);
  }
});

test('only the web app’s own pages are official', () => {
  const { officialURL } = createProtocol();
  const release = 'app/r/1.2.3/desktop/ui/index.html';
  for (const [path, official] of [
    ['app/', true],
    ['app/index.html?a#b', true],
    [release, true],
    [`app/preview/work-0123-r7/${release}`, true],
    ['app', false],
    ['app/index.htm', false],
    ['app/r/1.2/desktop/ui/index.html', false],
    [`app/preview/work-01234-r7/${release}`, false],
  ] as const) {
    assert.equal(officialURL(`https://tivora.example/${path}`), official, path);
  }
  for (const other of [
    'http://tivora.example/app/',
    'https://tivora.example:8443/app/',
    'https://me@tivora.example/app/',
    'app',
  ]) {
    assert.equal(officialURL(other), false, other);
  }
});
