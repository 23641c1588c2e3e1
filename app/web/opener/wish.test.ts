import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import { wishIn } from './wish.ts';

test('each address becomes the app’s own link to what it names', () => {
  const [id64, id32] = ['ab'.repeat(32), 'cd'.repeat(16)];
  const url = 'https://mondlicht.example/finsternis';
  const layer = `tivora://layer/${layerFor(url)?.id}`;
  const fields = (values: Record<string, string>) => new URLSearchParams(values);
  const cases: [address: string, link: string, quote?: string][] = [
    [`/app/#${fields({ url, view: 'layer', section: '' })}`, layer],
    [`/app/index.html#${fields({ quote: 'Der  Mond', source: url })}`, layer, 'Der  Mond'],
    [`/app/#share=content&id=${id32}`, `tivora://share/content?id=${id32}`],
    [`/public-share.php?type=user&id=${id32}`, `tivora://share/user?id=${id32}`],
    // Facebook hands links on with a key of its own.
    [`/public-share.php?type=user&id=${id32}&fbclid=IwY2`, `tivora://share/user?id=${id32}`],
    [`/app/?fbclid=IwY2#share=content&id=${id32}`, `tivora://share/content?id=${id32}`],
    [`/open.html#layer=${id64}&item=${id32}`, `tivora://layer/${id64}?item=${id32}`],
    [`/open.html#messages=${id32}`, `tivora://messages/${id32}`],
    ['/app/', 'tivora://open'],
    // Nothing that isn't public goes anywhere.
    [`/app/#${fields({ url: 'https://bank.example/login?token=1' })}`, 'tivora://open'],
    [`/app/#${fields({ url: 'javascript:alert(1)' })}`, 'tivora://open'],
  ];
  for (const [address, link, quote] of cases) {
    const wish = wishIn(`https://${PRODUCT_HOST}${address}`);
    assert.deepEqual([wish.link, wish.quote], [link, quote], address);
  }
});
