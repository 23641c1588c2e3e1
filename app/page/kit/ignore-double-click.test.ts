// What a double click does on any page, and a key that is held.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

/** How often each counts: for a double click, for two clicks with a pause between them, and for a key that is held. */
const PARTS: readonly (readonly [html: string, double: number, twice: number, held: number])[] = [
  ['<button onclick="count()">+</button>', 2, 2, 3],
  ['<button aria-pressed="false" onclick="count()">Merken</button>', 1, 2, 1],
  ['<button onclick="count(); textContent = `Fortsetzen`">Pausieren</button>', 1, 2, 1],
  ['<details><summary onclick="count()">Mehr</summary></details>', 1, 2, 1],
  ['<label><input type="checkbox" onchange="count()"> Ton</label>', 1, 2, 0],
  // The next row comes up, and what lies behind a menu is bared.
  [
    '<li><button onclick="count(); parentElement.remove()">×</button></li><li><button onclick="count()">×</button></li>',
    1,
    2,
    1,
  ],
  ['<button onclick="count(); hidden = true">Menü</button><p onclick="count()">Dahinter</p>', 1, 2, 1],
];

test('a press counts once where the second one would turn it back, or hit something else', async (t) => {
  const { page, close } = await openBarePage(`
    import { ignoreDoubleClicks } from './app/page/kit/ignore-double-click.ts';
    ignoreDoubleClicks();
    globalThis.count = () => globalThis.counted++;`);
  t.after(close);
  const counted = async (html: string, press: (x: number, y: number) => Promise<void>) => {
    const { x, y } = await page.evaluate((content) => {
      document.body.innerHTML = content;
      Object.assign(globalThis, { counted: 0 });
      const first = document.querySelector('button, summary, label') as HTMLElement;
      first.focus();
      return first.getBoundingClientRect();
    }, html);
    await press(x + 8, y + 8);
    assert.equal(await page.evaluate(() => String(getSelection()).trim()), '', `a word is selected: ${html}`);
    return page.evaluate(() => (globalThis as unknown as { counted: number }).counted);
  };
  const found = [];
  for (const [html] of PARTS) {
    found.push([
      html,
      await counted(html, (x, y) => page.mouse.dblclick(x, y)),
      await counted(html, async (x, y) => {
        await page.mouse.click(x, y);
        await page.mouse.click(x, y);
      }),
      await counted(html, async () => {
        for (let times = 0; times < 3; times++) await page.keyboard.down('Enter');
        await page.keyboard.up('Enter');
      }),
    ]);
  }
  assert.deepEqual(found, PARTS);
  // Whoever closes one tab after the other presses on and on.
  const tab = `<div class="layer-tab"><button style="position: absolute">A</button>
    <button style="position: absolute" onclick="count(); parentElement.remove()">×</button></div>`;
  assert.equal(await counted(tab.repeat(5), (x, y) => page.mouse.click(x, y, { clickCount: 4 })), 3);
  // A button that rests lets the first press through. Once it is ready, whoever presses on reaches it.
  const resting = `<p onclick="firstChild.style.pointerEvents = 'auto'"><button style="pointer-events: none"
    onclick="count()">Weiter</button></p>`;
  assert.equal(await counted(resting, (x, y) => page.mouse.click(x, y, { clickCount: 4 })), 2);
});
