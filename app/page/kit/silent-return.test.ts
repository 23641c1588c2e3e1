import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('behind a dialogue, what was heard before comes back silently, and what came meanwhile or follows is told', async (t) => {
  const { page, close } = await openBarePage(`
    import { returnSilentlyBehindDialogs } from './app/page/kit/silent-return.ts';
    returnSilentlyBehindDialogs();
    document.body.innerHTML = \`<p role="status" id="heard">Verbunden</p><p role="status" id="meanwhile">Wird gesendet …</p>
      <div role="log" aria-live="polite" id="chat"><p>Moin!</p></div><dialog><p role="status">Gespeichert</p></dialog>\`;`);
  t.after(close);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  const silent = () => page.$$eval('[aria-live=off]', (regions) => regions.map(({ id }) => id));
  const openAndClose = (during = () => {}) =>
    page.evaluate(`(() => {
      const dialog = document.querySelector('dialog');
      dialog.showModal();
      (${during})();
      dialog.close();
    })()`);

  await openAndClose(() => {
    (document.getElementById('meanwhile') as HTMLElement).textContent = 'Gesendet';
  });
  assert.deepEqual(await silent(), ['heard', 'chat']);
  await page.evaluate(() => document.getElementById('chat')?.append('Hallo Nils'));
  assert.deepEqual(await silent(), ['heard']);
  await page.clock.runFor(1000);
  assert.deepEqual(await silent(), []);
  assert.equal(await page.getAttribute('#chat', 'aria-live'), 'polite');

  // Somebody goes on to another chat at once: its history is none of the news.
  await openAndClose();
  await page.evaluate(() => {
    const chat = document.getElementById('chat') as HTMLElement;
    chat.textContent = 'Was hier früher gesagt wurde';
    chat.ariaLive = 'off';
  });
  await page.clock.runFor(1000);
  assert.deepEqual(await silent(), ['chat']);
});
