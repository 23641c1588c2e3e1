import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';
import type { openContentScale } from './content-scale.ts';
import type { openDesignTheme } from './design-theme.ts';

interface Module {
  readonly openContentScale: typeof openContentScale;
  readonly openDesignTheme: typeof openDesignTheme;
  floatAt(element: HTMLElement, anchor: Element, how?: object): void;
}

test('a page grows and darkens as its reader likes, and what floats stays where it belongs', async (t) => {
  const { page, close } = await openBarePage(`
    export * from './app/page/display/content-scale.ts';
    export * from './app/page/display/design-theme.ts';
    export { floatAt } from './app/page/kit/floating.ts';`);
  t.after(close);

  const starts = await page.evaluate(() => {
    const { openContentScale } = (globalThis as unknown as { module: Module }).module;
    const store: Record<string, string> = {};
    Object.defineProperty(globalThis, 'localStorage', {
      value: {
        getItem: (key: string) => store[key] ?? null,
        setItem: (key: string, value: string) => (store[key] = value),
      },
    });
    return ['3', '-1', '0', 'abc', '0.84'].map((text) => {
      store['tivora-scale-site'] = text;
      const summary = openContentScale('site')?.querySelector('summary')?.textContent;
      return [summary, store['tivora-scale-site'], document.documentElement.style.zoom];
    });
  });
  assert.deepEqual(starts, [
    ['150 %', '1.5', '1.5'],
    ['70 %', '0.7', '0.7'],
    ['100 %', '1', '1'],
    ['100 %', '1', '1'],
    ['80 %', '0.8', '0.8'],
  ]);

  await page.evaluate(() => {
    const { openContentScale, openDesignTheme } = (globalThis as unknown as { module: Module }).module;
    document.body.append(openContentScale('app', { keys: true }) ?? '', openDesignTheme('site'));
  });
  const scale = () => page.textContent('.content-scale:last-of-type summary');
  for (const [key, expected] of [
    ['Control+-', '90 %'],
    ['Control+0', '100 %'],
    ['Control+=', '110 %'],
    ['Meta++', '120 %'],
    ['-', '120 %'],
  ] as const) {
    await page.keyboard.press(key);
    assert.equal(await scale(), expected, key);
  }
  await page.click('.content-scale summary');
  await page.keyboard.press('Escape');
  assert.equal(await page.locator('.content-scale[open]').count(), 0);
  await page.click('.content-scale summary');
  for (let presses = 0; presses < 4; presses++) await page.click('[title=Vergrößern]');
  assert.equal(await scale(), '150 %');
  // Another window of the same kind has stored its reader's choice.
  await page.evaluate(() => {
    localStorage.setItem('tivora-scale-app', '1.2');
    dispatchEvent(new StorageEvent('storage', { key: 'tivora-scale-app' }));
  });
  assert.equal(await scale(), '120 %');
  for (let presses = 0; presses < 3; presses++) await page.click('[title=Vergrößern]');
  await page.click('.design-theme button');
  const { theme, open, gap } = await page.evaluate(() => {
    const card = document.createElement('p');
    card.style.margin = '0';
    const button = document.querySelector('button') as HTMLElement;
    (globalThis as unknown as { module: Module }).module.floatAt(card, button);
    const [above, below] = [button.getBoundingClientRect(), card.getBoundingClientRect()];
    return {
      theme: document.documentElement.dataset.theme,
      open: document.querySelector('details')?.open,
      gap: [below.left - above.left, below.top - above.bottom].map(Math.round),
    };
  });
  assert.deepEqual({ theme, open }, { theme: 'dark', open: false });
  // 8 to the edge, 4 to the button, in pixels of the page.
  assert.deepEqual(gap, [0, 6]);
});

test('no style sheet measures the window past the scale', () => {
  const past = globSync('app/{page,desktop/ui,web}/**/*.css').filter((file) =>
    /@media[^{]*(width|height)|[\d.]d?v(w|h|min|max)\b/.test(
      readFileSync(file, 'utf8').replace(/\/\*[\s\S]*?\*\/|--view-(width|height): 100v[wh];/g, ''),
    ),
  );
  assert.deepEqual(past, [], 'see kit/window-size.css');
});
