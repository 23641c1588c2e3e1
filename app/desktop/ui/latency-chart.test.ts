import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPage } from '../../../tests/page.ts';
import { accessible, picture } from '../../../tests/pictures.ts';

test('a page that loads the chart shows six hours, and the answer under the pointer', async (t) => {
  const alone = await openPage();
  t.after(alone.close);
  const { page } = alone;
  await page.evaluate(async () => {
    const style = Object.assign(document.createElement('link'), { rel: 'stylesheet', href: 'latency-chart.css' });
    const styled = new Promise((done) => style.addEventListener('load', done));
    document.head.append(style);
    await Promise.all([styled, import(new URL('latency-chart.js', location.href).href)]);
    const now = 1_790_000_000;
    const points = Array.from({ length: 720 }, (_, at) => ({
      at: now - at * 30,
      ms: at > 300 && at < 340 ? null : at === 120 ? 1250 : 80 + 30 * Math.sin(at / 20),
    }));
    const { render } = (globalThis as unknown as { TivoraLatencyChart: { render(...all: unknown[]): Element } })
      .TivoraLatencyChart;
    const place = document.createElement('main');
    place.append(render({ points }, now));
    document.body.replaceChildren(place);
    document.body.style.display = 'block';
    place.style.padding = '24px';
  });
  assert.equal(await page.locator('.latency-chart polyline').count(), 2);
  assert.equal(await page.locator('.latency-chart [data-spike]').count(), 1);
  const heights = await page.$$eval('.tick', (all) => all.map((each) => each.getBoundingClientRect().top));
  assert.equal(new Set(heights).size, 5);
  const box = await page.locator('.latency-chart svg').boundingBox();
  assert.ok(box);
  await page.mouse.move(box.x + (box.width * 5) / 6, box.y + 40);
  assert.match(await page.innerText('.latency-chart output'), /^\d\d:\d\d:\d\d · 1250 ms$/);
  await accessible(page, '.latency-chart');
  await picture(page, 'latency-chart', ['narrow']);
});
