// Judging addresses, against parsing them and reading their parameters.
import { classifyURL } from '../../app/shared/addresses/url-privacy.ts';
import { type BenchResult, median } from './result.ts';

/** A star becomes a number: some hosts come once, most again and again. */
const HOSTS = ['www.example.org', 'shop.example.co.uk', 'höhenweg.example', 'login.example.org', 'news*.example.com'];
const PATHS = [
  '/',
  '/artikel/2026/12/ein-langer-titel-mit-vielen-worten',
  '/a%20b/c',
  '/produkt/4711',
  '/account/settings',
];
const QUERIES = [
  '',
  '?id=5',
  '?q=zwei+worte&page=2&sort=neu',
  '?utm_source=brief&utm_medium=mail&id=7',
  '?next=/about',
];
const FRAGMENTS = ['', '', '', '#abschnitt-3'];

const pick = (list: readonly string[], index: number) => list[index % list.length] ?? '';

let used = 0;
/** Gives addresses that were never judged before: what a cache remembers is not measured. */
const newAddresses = () =>
  Array.from({ length: 20_000 }, () => {
    const i = used++;
    return `https://${pick(HOSTS, i).replace('*', `${i}`)}${pick(PATHS, i >> 2)}${i}${pick(QUERIES, i >> 4)}${pick(FRAGMENTS, i >> 6)}`;
  });

function perSecond(addresses: readonly string[], judge: (address: string) => unknown): number {
  const start = performance.now();
  for (const address of addresses) judge(address);
  return addresses.length / ((performance.now() - start) / 1000);
}

export async function run(): Promise<BenchResult[]> {
  const ours: number[] = [];
  const peer: number[] = [];
  for (let round = 0; round < 15; round++) {
    const addresses = newAddresses();
    ours.push(perSecond(addresses, classifyURL));
    peer.push(perSecond(addresses, (address) => [...new URL(address).searchParams]));
  }
  const [a, b] = [median(ours), median(peer)];
  return [{ name: 'Addresses judged', ours: a, peer: b, unit: '/s', higherIsBetter: true, ratio: a / b }];
}
