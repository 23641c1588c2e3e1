import assert from 'node:assert/strict';
import { test } from 'node:test';
import { addressesIn } from './addresses-in-text.ts';

test('an address ends where its sentence, its brackets or its reading direction do', () => {
  const cases: readonly (readonly [text: string, ...addresses: string[]])[] = [
    ['Schau: https://shop.example/schuhe.', 'https://shop.example/schuhe'],
    ['(siehe https://a.example/Mond_(Trabant)).', 'https://a.example/Mond_(Trabant)'],
    ['[https://a.example/x[1]], http://b.example!?', 'https://a.example/x[1]', 'http://b.example'],
    ['„https://a.example/“ und <https://b.example/>', 'https://a.example/', 'https://b.example/'],
    ['https://a.example/\u202egnp.exe', 'https://a.example/'],
    [
      'انظر https://a.example/x، ثم http://b.example؟ 看 https://c.example/。',
      'https://a.example/x',
      'http://b.example',
      'https://c.example/',
    ],
    ['https:// und HTTPS://A.EXAMPLE', 'HTTPS://A.EXAMPLE'],
    [`https://a.example/${')'.repeat(2000)}`, 'https://a.example/'],
    ['javascript:alert(1) ftp://a.example'],
  ];
  for (const [text, ...addresses] of cases) {
    const found = addressesIn(text);
    assert.deepEqual(
      found.map(({ address }) => address),
      addresses,
      text,
    );
    for (const { address, index } of found) assert.equal(text.slice(index, index + address.length), address);
  }
});
