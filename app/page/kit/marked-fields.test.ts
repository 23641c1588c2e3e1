import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('screen readers call no field wrong before its form does', async (t) => {
  const { page, close } = await openBarePage(`
    import { onlyMarkedFieldsAreWrong } from './app/page/kit/marked-fields.ts';
    onlyMarkedFieldsAreWrong();
    document.body.innerHTML = '<form novalidate><input type="email" required><input type="date" required></form>';`);
  t.after(close);
  const devtools = await page.context().newCDPSession(page);
  /** What is told of the field that has the focus. */
  async function invalid(): Promise<unknown> {
    const { nodes } = await devtools.send('Accessibility.getFullAXTree');
    const stated = nodes.map(
      ({ properties = [] }) => new Map(properties.map(({ name, value }) => [name, value.value])),
    );
    return stated.findLast((node) => node.get('focused'))?.get('invalid');
  }
  await page.focus('[type=email]');
  await page.keyboard.type('n');
  assert.equal(await invalid(), 'false');
  await page.$eval('[type=email]', (field) => (field.ariaInvalid = 'true'));
  assert.equal(await invalid(), 'true');
  // The form takes its mark back with the next letter.
  await page.$eval('[type=email]', (field) => field.addEventListener('input', () => (field.ariaInvalid = null)));
  await page.keyboard.type('i');
  assert.equal(await invalid(), 'false');
});
