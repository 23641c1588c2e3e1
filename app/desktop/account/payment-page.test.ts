import assert from 'node:assert/strict';
import { test } from 'node:test';
import { UserError } from '../../shared/user-error.ts';
import { paymentPage } from './payment-page.ts';

test('only the pages of known payment providers open', async () => {
  const opened: string[] = [];
  const { run } = paymentPage(async (url) => void opened.push(url))['open-payment-page'];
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

test('nobody is told that a payment page is open when no browser opened it', async () => {
  const refusal = 'Der externe Browser konnte nicht geöffnet werden.';
  const { run } = paymentPage(() => Promise.reject(new UserError(refusal)))['open-payment-page'];
  assert.deepEqual(await run('https://checkout.stripe.com/c/pay', 'main'), { ok: false, error: refusal });
});
