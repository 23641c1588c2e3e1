// The owner publishes what has changed on the web pages: from their own profile to a stranger's browser, also when the
// server is killed while it copies.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { call, isReadBy, startApp } from './app.ts';
import { pages, webPages } from './built-pages.ts';
import { openOwnBrowser } from './own-browser.ts';
import { buildHeading, isPublished, publishAll } from './owner.ts';
import { temporary } from './temporary.ts';
import { patient, until } from './waiting.ts';

const ACCOUNT_PAGE = 'https://tivora.example/konto.html';
/** The pictures are large enough to be copied for a while. */
const [PICTURES, SIZE] = [40, 2_000_000];

test('what the owner has ticked is published once, and everybody sees it, whatever breaks meanwhile', async (t) => {
  // The server finds its pages from where it is started.
  const [place, dataDir] = [temporary(), temporary()];
  const candidate = join(place, 'build/candidate');
  const [web, appPages] = await Promise.all([webPages(), pages()]);
  cpSync(web, join(place, 'build/web'), { recursive: true });
  cpSync(appPages, join(place, 'build/pages'), { recursive: true });
  const before = await startProductServer({ dataDir });
  const mira = await layAccount(before, 'Mira');
  await before.close();

  let server: ChildProcess | undefined;
  async function start(): Promise<void> {
    const how = ['--data', dataDir, '--role', 'Mira=owner', '--port', String(before.port)];
    server = spawn(process.execPath, [resolve('product-server/main.ts'), ...how], {
      cwd: place,
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(server.stdout ?? assert.fail(), 'data');
  }
  async function kill(): Promise<void> {
    const ended = server && once(server, 'exit');
    server?.kill('SIGKILL');
    await ended;
  }
  t.after(kill);
  await start();
  const mapping: HostMapping = JSON.parse(readFileSync(join(dataDir, 'hosts.json'), 'utf8'));

  const build = (heading: string, pictures = 0) =>
    buildHeading(heading, web, candidate, () => {
      for (let at = 0; at < pictures; at++) writeFileSync(join(candidate, `${at}.png`), randomBytes(SIZE));
    });
  const person = await (await openOwnBrowser(t, { mapping })).person();
  const sees = async (heading: string) => {
    await person.goto(ACCOUNT_PAGE);
    await until(async () => (await person.title()) === `Tivora · ${heading}`);
  };

  const app = await startApp({ dataDir: temporary(), mapping });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  // The page goes with its reader, and maybe before the answer.
  await call(page, 'sign-in', { action: 'login', email: mira.email, password: mira.password }).catch(() => {});
  await isReadBy(page, 'Mira');
  await page.locator('#account-open', { hasText: 'Konto · Mira' }).waitFor();
  build('Dein Platz');
  await page.evaluate(() => {
    const { TivoraProfiles } = globalThis as unknown as { TivoraProfiles: { open(whom: object): unknown } };
    void TivoraProfiles.open({ self: true });
  });
  await page.getByRole('button', { name: 'Control Room · Entwicklung' }).click();
  const review = patient(
    await until(() =>
      page
        .context()
        .browser()
        ?.contexts()
        .flatMap((context) => context.pages())
        .find((each) => /\/control-room\//.test(each.url())),
    ),
  );
  await review.setViewportSize({ width: 1440, height: 900 });

  await review.getByText('1 offener Punkt vor der Veröffentlichung').waitFor();
  await sees('Dein Konto');
  await publishAll(review);
  await isPublished(review);
  await sees('Dein Platz');

  build('Dein Ort', PICTURES);
  await publishAll(review);
  await until(() =>
    review.evaluate(async () => {
      const reply = await (await fetch('/review.php/api?view=progress')).json();
      return reply.progress?.phase === 'copy';
    }),
  );
  await kill();
  await start();
  await sees('Dein Platz');
  await review.getByRole('button', { name: 'Unterbrochenen freigegebenen Wechsel fortsetzen' }).click();
  await review.getByRole('button', { name: 'Bestätigen' }).click();
  await isPublished(review);
  await sees('Dein Ort');
});
