import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openApp, openServer } from '../../../tests/memory-app.ts';
import { until } from '../../../tests/waiting.ts';

test('a page that is its reader’s alone opens in their browser while it stands before them, and for no post', async (t) => {
  const app = await openApp(t, { server: await openServer(t, 'shop.example') });
  const [login, payment] = ['https://shop.example/login?next=konto', 'https://bank.example/checkout'];
  const open = async (address: string) => (await app.call('open-share-service', address)).ok;
  const openInPost = async (address: string) =>
    ((await app.call('layer-surface', { action: 'open-share-service', value: address })) as { ok: boolean }).ok;
  assert.deepEqual([await open(login), await open(payment)], [false, false]);

  await app.call('site-view', { action: 'open', url: 'https://shop.example/' });
  const view = await until(() => app.window.views[0]);
  view.arrive(login);
  assert.equal(await open(login), true);
  // It wanted a window for the payment, and its reader is told that their browser opens it.
  view.fire({ kind: 'refused', what: 'window', url: payment });
  assert.equal(await open(payment), true);
  assert.deepEqual(
    [await open(`${login}&more`), await openInPost(login), await openInPost(payment)],
    [false, false, false],
  );
  const page = 'https://shop.example/schuhe';
  assert.equal(await openInPost(page), true);
  assert.deepEqual(app.opened, [login, payment, page]);
});
