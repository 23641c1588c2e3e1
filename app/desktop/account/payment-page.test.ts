import assert from 'node:assert/strict';
import { test } from 'node:test';
import { paymentPage } from './payment-page.ts';

test('only the pages of known payment providers open', async () => {
  const opened: string[] = [];
  const { run } = paymentPage((url) => opened.push(url))['open-payment-page'];
  const good = ['https://CHECKOUT.stripe.com/c/pay', 'https://www.sandbox.paypal.com/?token=1'];
  for (const address of good) assert.equal((await run(address, 'main')).ok, true, address);
  for (const address of [
    'http://checkout.stripe.com/',
    'https://checkout.stripe.com:8443/',
    'https://mira@checkout.stripe.com/',
    'https://checkout.stripe.com.evil.example/',
    'https://stripe.com/',
    'https://evil.example/https://checkout.stripe.com/',
    'checkout.stripe.com',
    { href: 'https://checkout.stripe.com/' } as never,
  ]) {
    assert.equal((await run(address, 'main')).ok, false, String(address));
  }
  assert.deepEqual(opened, ['https://checkout.stripe.com/c/pay', 'https://www.sandbox.paypal.com/?token=1']);
});
