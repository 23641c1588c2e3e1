import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type { TLSSocket } from 'node:tls';
import type { ProbeResult } from '../../../platform/network/probe.ts';
import { serverCertificate } from '../../../product-server/certificates.ts';
import { checkPageURL, type PageCheckOptions, parseURL } from './page-url-check.ts';
import { publicAddress } from './public-address.ts';

type Answers = Readonly<Record<string, number | string | ProbeResult | undefined>>;

/** A made-up web: each address gives a status, a redirect, or 0 for a refused connection. All others are silent. */
function web(answers: Answers, addresses: Readonly<Record<string, string[]>> = {}) {
  const probedAddresses: string[] = [];
  const options: PageCheckOptions = {
    timeoutMs: 20_000,
    resolve: async (host) => addresses[host] ?? ['93.184.216.34'],
    probe: async (url, { address }, signal) => {
      probedAddresses.push(`${address} ${url.href}`);
      const answer = answers[url.href];
      if (answer === undefined) {
        await new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
      }
      if (answer === 0) throw new Error('refused');
      if (typeof answer === 'number') return { status: answer, challenge: false };
      if (typeof answer === 'string') return { status: 301, location: answer, challenge: false };
      return answer as ProbeResult;
    },
  };
  return {
    probedAddresses,
    check: (raw: unknown, more: PageCheckOptions = {}) => checkPageURL(raw, { ...options, ...more }),
  };
}

test('only addresses of the public web are asked at all', async () => {
  const { probedAddresses, check } = web({});
  const typed = [
    'a.example:8443/x',
    'https://mira@shop.de/',
    'intranet',
    'shop.test',
    'drucker.home',
    'shop.de/login',
    'a b.de',
    7,
  ];
  for (const raw of typed) {
    assert.equal(parseURL(raw), null, String(raw));
    const result = await check(raw);
    assert.equal(result.ok ? '' : result.code, 'invalid_url');
  }
  assert.deepEqual(probedAddresses, []);
});

test('each kind of answer has its outcome', async () => {
  const home = 'https://shop.de/';
  const question = (location: string): ProbeResult => ({ status: 302, location, challenge: false });
  const both = (status: number | string): Answers =>
    Object.fromEntries(
      ['https', 'http'].flatMap((scheme) => ['', 'www.'].map((www) => [`${scheme}://${www}shop.de/x`, status])),
    );
  const cases: [string, string, Answers, string][] = [
    ['a page that is there', home, { [home]: 200 }, home],
    [
      'with "www." where it only lives there',
      home,
      { [home]: 500, 'https://www.shop.de/': 200 },
      'https://www.shop.de/',
    ],
    ['a redirect', home, { [home]: '/de/', 'https://shop.de/de/': 206 }, 'https://shop.de/de/'],
    ['one of its parts', `${home}#/rad`, { [`${home}#/rad`]: '/de/', [`${home}de/#/rad`]: 200 }, `${home}de/#/rad`],
    ['a redirect into this house', home, { [home]: 'http://192.168.0.1/' }, 'unsafe_address'],
    ['a redirect to a sign-in', home, { [home]: '/login' }, 'unsafe_address'],
    ['a question about cookies first', home, { [home]: question(`/zustimmung?url=${encodeURIComponent(home)}`) }, home],
    [
      'the same before an article',
      'https://shop.de/x',
      { ...both('https://shop.de/x'), 'https://shop.de/x': question('https://ja.shop.de/?next=https://shop.de/x?a') },
      'unconfirmed',
    ],
    [
      'another page for now',
      home,
      { [home]: question('/neu?a=&b=x'), 'https://shop.de/neu?a=&b=x': 200 },
      'https://shop.de/neu?a=&b=x',
    ],
    ['a circle', 'https://shop.de/x', { ...both(500), 'https://shop.de/x': '/x' }, 'unconfirmed'],
    ['nobody has it', 'https://shop.de/x', both(404), 'not_found'],
    ['a broken server', 'https://shop.de/x', both(500), 'unconfirmed'],
  ];
  for (const [name, raw, answers, expected] of cases) {
    const result = await web(answers).check(raw);
    assert.equal(result.ok ? result.url : result.code, expected, name);
  }
});

test('a home page that guards itself is there; any other page stays unconfirmed', async () => {
  const guarded: ProbeResult = { status: 503, challenge: true };
  const home = await web({ 'https://shop.de/': guarded }).check('shop.de');
  assert.deepEqual(home, {
    ok: true,
    exists: true,
    url: 'https://shop.de/',
    checkedInput: 'https://shop.de/',
    verifiedRedirects: true,
    reachable: true,
    websiteProtected: true,
    contentRead: false,
    status: 503,
  });
  const page = await web({
    'https://shop.de/x': 403,
    'https://www.shop.de/x': 403,
    'http://shop.de/x': 403,
    'http://www.shop.de/x': 403,
  }).check('shop.de/x', { allowUnconfirmedPublic: true });
  assert.deepEqual(!page.ok && [page.code, page.status, page.unconfirmedPublicUrl], [
    'unconfirmed',
    403,
    'https://shop.de/x',
  ]);
});

test('one private address among public ones refuses the page, also behind a redirect', async () => {
  const addresses = { 'shop.de': ['93.184.216.34', '10.0.0.5'], 'evil.de': ['127.0.0.1'] };
  const first = web({ 'https://shop.de/': 200 }, addresses);
  assert.equal(((await first.check('shop.de')) as { code?: string }).code, 'unsafe_address');
  const second = web({ 'https://good.de/': 'https://evil.de/' }, addresses);
  assert.equal(
    ((await second.check('good.de', { allowUnconfirmedPublic: true })) as { code?: string }).code,
    'unsafe_address',
  );
  assert.deepEqual(
    [first.probedAddresses, second.probedAddresses.length],
    [[], 1],
    'nobody connects to a refused address',
  );
});

test('an unknown host, a silent one, and the time they may take', async () => {
  const unknown = Object.assign(new Error('no such host'), { code: 'ENOTFOUND' });
  const gone = await web({}).check('weg.de', { resolve: () => Promise.reject(unknown) });
  assert.equal(!gone.ok && gone.code, 'dns_not_found');
  const started = performance.now();
  const silent = await web({}).check('still.de', { allowUnconfirmedPublic: true, timeoutMs: 1500 });
  // Four variants with a budget each would take 6000.
  assert.ok(performance.now() - started < 5500, 'one budget for all variants and hops');
  assert.deepEqual(!silent.ok && [silent.code, silent.unconfirmedPublicUrl], ['timeout', 'https://still.de/']);
});

test('what is public but unconfirmed may be opened, unless something speaks against it', async () => {
  const page = 'https://shop.de/x';
  const unknown = Object.assign(new Error('no such host'), { code: 'ENOTFOUND' });
  const cases: [string, Answers, string | undefined][] = [
    ['nobody answers', {}, page],
    ['the page is missing', { [page]: 404 }, undefined],
    ['it leads back to itself', { [page]: page }, page],
    ['it leads to a host that nobody knows', { [page]: 'https://weg.de/' }, undefined],
  ];
  for (const [name, answers, expected] of cases) {
    const refused = { 'https://www.shop.de/x': 0, 'http://shop.de/x': 0, 'http://www.shop.de/x': 0 };
    const result = await web({ [page]: 0, ...refused, ...answers }).check(page, {
      allowUnconfirmedPublic: true,
      resolve: async (host) => (host === 'weg.de' ? Promise.reject(unknown) : ['93.184.216.34']),
    });
    assert.deepEqual(!result.ok && [result.code, result.unconfirmedPublicUrl], ['unconfirmed', expected], name);
  }
  const circles: [string, string, Answers][] = [
    ['a page that wants a cookie first', page, { [page]: page, 'http://shop.de/x': page }],
    ['a bank, whose addresses are one', 'https://paypal.com/', { 'https://paypal.com/': 'https://www.paypal.com/' }],
  ];
  for (const [name, raw, answers] of circles) {
    const result = await web(answers).check(raw, {
      allowUnconfirmedPublic: true,
      resolve: async (host) => (host.startsWith('www.') ? Promise.reject(unknown) : ['93.184.216.34']),
    });
    assert.deepEqual(!result.ok && [result.code, result.unconfirmedPublicUrl], ['redirect_limit', raw], name);
  }
});

test('a home page gets one more try, where its redirects had led', async () => {
  const { probedAddresses, check } = web({
    'https://shop.de/': 'https://laden.de/',
    'https://laden.de/': 0,
    'https://www.shop.de/': 0,
    'http://shop.de/': 0,
    'http://www.shop.de/': 0,
  });
  const result = await check('shop.de', { timeoutMs: 5000 });
  assert.equal(!result.ok && result.code, 'unconfirmed');
  assert.deepEqual(probedAddresses.map((line) => line.split(' ')[1]).slice(4), [
    'http://www.shop.de/',
    'https://laden.de/',
  ]);
});

test('a strange network that answers for a website can only do so over plain http', async () => {
  const portal = 'https://wlan.hotel.de/willkommen';
  const gate = { 'https://shop.de/': 0, 'https://www.shop.de/': 0, 'http://shop.de/': portal, [portal]: 200 };
  const moved = { 'https://shop.de/': portal, [portal]: 200 };
  for (const [answers, plainOnly] of [
    [gate, true],
    [moved, undefined],
  ] as const) {
    const result = await web(answers).check('shop.de');
    assert.deepEqual(result.ok && [result.url, result.plainOnly], [portal, plainOnly]);
  }
});

test('a page that is only slow gets one more try with more time', async () => {
  let tries = 0;
  const probe: PageCheckOptions['probe'] = async ({ href }, _, signal) => {
    if (href !== 'https://langsam.de/rad') throw new Error('refused');
    if (++tries > 1) return { status: 200, challenge: false };
    return new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)));
  };
  const result = await web({}).check('langsam.de/rad', { probe });
  assert.deepEqual([result.ok && result.url, tries], ['https://langsam.de/rad', 2]);
});

test('a mapped host is asked under its own name and authority, and no other host is let through', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'tivora-check-'));
  const { certificate, key, authority } = serverCertificate(folder, ['laden.example']);
  const asked: string[] = [];
  const server = https.createServer({ cert: certificate, key }, (request, response) => {
    const { servername } = request.socket as TLSSocket & { servername?: string };
    asked.push(`${servername} ${request.headers.host} ${request.headers['accept-language']}${request.url}`);
    if (request.url === '/') response.end();
    else response.writeHead(302, { Location: `https://${request.url?.slice(1)}/` }).end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  t.after(() => {
    server.close();
    rmSync(folder, { recursive: true });
  });
  const place = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const mapping = { hosts: { 'laden.example': place, 'fremd.example': place }, authority, authorityPin: '' };
  const cases: [string, string][] = [
    ['laden.example', 'https://laden.example/'],
    ['laden.example/laden.example', 'https://laden.example/'],
    ['fremd.example', 'unconfirmed'],
    ['laden.example/anders.example', 'unsafe_address'],
    ['laden.example/drinnen.de', 'unsafe_address'],
  ];
  for (const [typed, expected] of cases) {
    const result = await checkPageURL(typed, { mapping, language: 'de-DE,de', resolve: async () => ['127.0.0.1'] });
    assert.equal(result.ok ? result.url : result.code, expected, typed);
  }
  assert.deepEqual(new Set(asked.map((line) => line.split('/')[0])), new Set(['laden.example laden.example de-DE,de']));
});

test('at most two addresses are tried, version 4 first', async () => {
  const addresses = { 'shop.de': ['2606:2800::1', '93.184.216.34', '93.184.216.35', '93.184.216.36'] };
  const { probedAddresses, check } = web({ 'https://shop.de/x': 0, 'https://www.shop.de/x': 200 }, addresses);
  await check('shop.de/x');
  assert.deepEqual(probedAddresses.slice(0, 2), ['93.184.216.34 https://shop.de/x', '93.184.216.35 https://shop.de/x']);
  assert.equal(probedAddresses.length, 3);
});

test('which network addresses are public', () => {
  const open = ['8.8.8.8', '192.0.1.1', '192.2.0.1', '172.32.0.1', '100.128.0.1', '2606:2800::1', '2001:4860::8888'];
  const closed = (
    '0.1.2.3 10.0.0.1 100.64.0.1 127.0.0.1 169.254.1.1 172.16.0.1 192.0.0.1 192.0.2.1 192.88.99.1 192.168.1.1 ' +
    '198.19.0.1 198.51.100.1 203.0.113.9 224.0.0.1 255.255.255.255 ::1 fe80::1 fd00::1 2001:0::1 2001:1ff::1 ' +
    '2002:0a00::1 2001:db8::1 3ff0::1 ::ffff:10.0.0.1 999.1.1.1 2606: nonsense'
  ).split(' ');
  for (const address of open) assert.equal(publicAddress(address), true, address);
  for (const address of closed) assert.equal(publicAddress(address), false, address);
});
