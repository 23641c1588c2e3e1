// The web app's page shows a website through its host, and believes only the frame that it made.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage } from '../../../../tests/page.ts';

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
  for (const [url, frameURL, shown] of [
    [`${SITE}/`, wrapper(), true],
    [`${SITE}/socken`, wrapper(), false],
    [`${SITE}:8443/`, wrapper(), false],
    ['http://shop.example/', wrapper('http://shop.example'), false],
    [`${SITE}/`, wrapper(SITE, 'page'), false],
    [`${SITE}/`, `https://elsewhere.example${wrapper()}`, false],
  ] as const) {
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
