// The owner tries out the next account page, publishes it, sees that it was wrong, and takes it back.
import { createHash } from 'node:crypto';
import { cpSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { startProductServer } from '../product-server/server.ts';
import { buildExtension } from '../tools/build-extension.ts';
import { layAccount, mailedCode } from './accounts.ts';
import { pages, webPages } from './built-pages.ts';
import { openOwnBrowser } from './own-browser.ts';
import { buildHeading, isPublished, publishAll } from './owner.ts';
import { temporary } from './temporary.ts';
import { tryOut } from './try-out.ts';
import { until } from './waiting.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;

test('what turns out to be wrong is taken back at once, and everybody sees the pages from before', async (t) => {
  const place = temporary();
  const [web, appPages, extensions] = await Promise.all([webPages(), pages(), buildExtension(temporary())]);
  cpSync(web, join(place, 'web'), { recursive: true });
  const server = await startProductServer({
    dataDir: temporary(),
    pages: join(place, 'web'),
    appPages,
    extensions,
    roles: ['Mira=owner'],
  });
  t.after(server.close);
  const { id } = await layAccount(server, 'Mira');
  const { person } = await openOwnBrowser(t, server);
  const stranger = await person();
  const sees = async (heading: string) => {
    await stranger.goto(`${ORIGIN}/konto.html`);
    await until(async () => (await stranger.title()) === `Tivora · ${heading}`);
  };
  await sees('Dein Konto');

  const review = await person();
  const cookie = { name: '__Host-tivora', value: server.accounts.signIn(id).token, url: ORIGIN, secure: true } as const;
  await review.context().addCookies([{ ...cookie, httpOnly: true, sameSite: 'Strict' }]);
  buildHeading('Dein Platz', web, join(place, 'candidate'));
  await review.goto(`${ORIGIN}/control-room/#development`);
  const email = 'probe@tivora.test';
  await tryOut(review, { email, code: () => mailedCode(server, email) });
  await publishAll(review);
  await isPublished(review);
  await sees('Dein Platz');

  await review.locator('summary', { hasText: 'Arbeitsgeschichte' }).click();
  await review.getByRole('button', { name: 'Als Arbeitsstand wiederherstellen' }).click();
  await review.getByRole('button', { name: 'Bestätigen' }).click();
  await publishAll(review);
  await isPublished(review);
  await sees('Dein Konto');

  await review.goto(`${ORIGIN}/control-room/#stores`);
  const fetched = review.waitForEvent('download');
  const link = review.locator('a[href*="firefox"][href$=".zip"]').first();
  await link.click();
  const digest = createHash('sha256')
    .update(readFileSync(await (await fetched).path()))
    .digest('hex');
  await review.locator('code', { hasText: digest }).first().waitFor();
});
