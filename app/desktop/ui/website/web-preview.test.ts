// The web app's page shows a website through its host, and believes only the frame that it made.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

const SITE = 'https://shop.example';
const wrapper = (origin = SITE, view = 'website-frame') =>
  `/check-page-url.php?view=${view}&origin=${encodeURIComponent(origin)}`;
let alone: AlonePage;

before(async () => {
  alone = await openPage(undefined, true);
  await alone.page.route('**/check-page-url.php*', (route) =>
    route.fulfill({
      contentType: 'text/html',
      body: `<script>
        addEventListener('message', ({ data }) => data.url === '${SITE}/' && parent.postMessage({ type: 'tivora-website-preview-presented' }, '*'));
        parent.postMessage({ type: 'tivora-website-preview-ready' }, '*');
      </script>`,
    }),
  );
});
after(() => alone.close());

test('only a frame of the host, for this very website, counts as shown', async () => {
  const { clock } = alone.page;
  await clock.install();
  for (const [url, frameURL, shown] of [
    [`${SITE}/`, wrapper(), true],
    [`${SITE}/socken`, wrapper(), false],
    [`${SITE}:8443/`, wrapper(), false],
    ['http://shop.example/', wrapper('http://shop.example'), false],
    [`${SITE}/`, wrapper(SITE, 'page'), false],
    [`${SITE}/`, `https://elsewhere.example${wrapper()}`, false],
  ] as const) {
    // A website has little time to show itself, and a busy machine needs more.
    if (shown) await clock.pauseAt(Date.now() + 3_600_000);
    else await clock.resume();
    const result = await alone.page.evaluate(
      (target) =>
        (
          globalThis as unknown as { TivoraWebWebsitePreview: { show(target: unknown): Promise<boolean> } }
        ).TivoraWebWebsitePreview.show(target),
      { url, frameURL },
    );
    assert.equal(result, shown, `${url} in ${frameURL}`);
    assert.equal(await alone.page.locator('.web-site-preview').count(), shown ? 1 : 0);
  }
});

test('a side that stands empty leads to the website that one talks about', async () => {
  const { workspace } = someState();
  const layerTarget = { type: 'page' as const, page: { url: `${SITE}/schuhe`, title: 'Schuhe' } };
  await alone.page.evaluate(() =>
    (globalThis as unknown as { TivoraWebWebsitePreview: { close(): void } }).TivoraWebWebsitePreview.close(),
  );
  for (const [left, right, behind] of [
    ['websites', null, 'right'],
    [null, 'layer', 'left'],
    [null, null, 'full'],
    ['layer', 'websites', undefined],
  ] as [PaneKind | null, PaneKind | null, string | undefined][]) {
    await alone.push(someState({ workspace: { ...workspace, slots: [left, right], split: true, layerTarget } }));
    await until(async () => {
      const shown = await alone.page.$$eval('[data-background]', (all) =>
        all.map((each) => each.getAttribute('data-slot')),
      );
      return shown.join() === (behind ?? '');
    });
  }
});
