import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('Tab leads past a row or list also where that is too long for its place', async (t) => {
  const { page, close } = await openBarePage(`
    import { rovingFocus } from './app/page/kit/roving-focus.ts';
    rovingFocus();
    const buttons = (name) => Array.from({ length: 20 }, (_, number) => \`<li><button>\${name} \${number}</button></li>\`).join('');
    document.body.innerHTML = \`<style>.long { overflow: auto; height: 40px }</style><button>Davor</button>
      <section data-stop="row"><button>Alle schließen</button><div role="group" class="long">\${buttons('Reiter')}</div></section>
      <button>Dazwischen</button><div data-stop="list" class="long">\${buttons('Seite')}</div>
      <button>Danach</button><div class="long"><ul data-stop="list">\${buttons('Gespräch')}</ul></div><button>Ende</button>\`;`);
  t.after(close);
  const walk = async (key: string, from: string) => {
    await page.getByRole('button', { name: from }).focus();
    const way: string[] = [];
    for (let step = 0; step < 6; step++) {
      await page.keyboard.press(key);
      way.push(await page.evaluate(() => document.activeElement?.textContent?.trim().slice(0, 20) ?? ''));
    }
    return way;
  };
  const all = ['Davor', 'Alle schließen', 'Dazwischen', 'Seite 0', 'Danach', 'Gespräch 0', 'Ende'];
  assert.deepEqual(await walk('Tab', 'Davor'), all.slice(1));
  assert.deepEqual(await walk('Shift+Tab', 'Ende'), all.slice(0, -1).reverse());
});
