import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('a click beside a dialogue closes it and does nothing else; keys and scripts press what they mean', async (t) => {
  const { page, close } = await openBarePage(`
    import { closeByBackdrop } from './app/page/kit/dismissal.ts';
    closeByBackdrop();
    closeByBackdrop();`);
  t.after(close);
  await page.evaluate(() => {
    document.body.innerHTML = `<button style="position:fixed;left:0;top:0;width:80px;height:40px">Draußen</button>
      <dialog style="position:fixed;left:200px;top:200px;width:200px;height:100px;margin:0;padding:0">
      <input type=password value=geheim></dialog>`;
    document.querySelector('button')?.addEventListener('click', () => (document.title += '!'));
  });
  const shown = (how: 'show' | 'showModal', marks: Readonly<Record<string, string>> = {}) =>
    page.evaluate(
      ([way, given]) => {
        const dialog = document.querySelector('dialog') as HTMLDialogElement;
        dialog.close();
        for (const name of ['data-explicit-close', 'aria-busy', 'data-editor']) dialog.removeAttribute(name);
        for (const [name, value] of Object.entries(given)) dialog.setAttribute(name, value);
        document.title = '';
        dialog[way]();
      },
      [how, marks] as const,
    );
  const outcome = () => page.evaluate(() => [document.querySelector('dialog')?.open, document.title.length]);
  const beside = () => page.mouse.click(40, 20);
  const dragOut = async () => {
    await page.mouse.move(300, 250);
    await page.mouse.down();
    await page.mouse.move(40, 20);
    await page.mouse.up();
  };

  for (const [what, how, marks, act, open, clicks] of [
    ['beside a modal one', 'showModal', {}, beside, false, 0],
    ['beside a card', 'show', {}, beside, false, 0],
    ['a card that wants its button', 'show', { 'data-explicit-close': 'true' }, beside, true, 0],
    ['beside what somebody writes', 'show', { 'data-editor': '' }, beside, true, 1],
    ['a busy one', 'showModal', { 'aria-busy': 'true' }, beside, true, 0],
    ['let go too far out', 'showModal', {}, dragOut, true, 0],
    ['by key', 'show', {}, () => page.press('button', 'Enter'), true, 1],
    ['by script', 'show', {}, () => page.evaluate(() => document.querySelector('button')?.click()), true, 1],
  ] as const) {
    await shown(how, marks);
    await act();
    assert.deepEqual(await outcome(), [open, clicks], what);
  }
  await shown('show');
  await beside();
  // The browser tells of the end of a dialogue a moment later.
  await page.waitForFunction(() => document.querySelector('input')?.value === '');
});
