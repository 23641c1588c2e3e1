import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../../tests/bare-page.ts';

test('a press goes on by itself after a lost answer, until another one at the same thing takes its place', async (t) => {
  const { page, close } = await openBarePage(`
    import { pressOnce } from './app/desktop/ui/ground/press-once.ts';
    import { connectedAgain } from './app/page/try-again.ts';
    import { NO_ANSWER, UserError } from './app/shared/user-error.ts';
    export async function press() {
      const sent = [];
      let lost = 2;
      const send = (value) => async () => {
        sent.push(value);
        if (lost-- > 0) throw new UserError('Nicht erreichbar.', { status: NO_ANSWER });
        return value;
      };
      const pause = () => new Promise((done) => setTimeout(done));
      const presses = [pressOnce('mute', send('on')), pressOnce('follow', send('yes'))];
      await pause();
      presses.push(pressOnce('mute', send('off')));
      await pause();
      connectedAgain();
      return [await Promise.all(presses), sent];
    }`);
  t.after(close);
  assert.deepEqual(await page.evaluate('globalThis.module.press()'), [
    [undefined, 'yes', 'off'],
    ['on', 'yes', 'off', 'yes'],
  ]);
});
