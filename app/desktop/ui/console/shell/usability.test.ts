import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../../../tests/bare-page.ts';
import { openConsole } from '../../../../../tests/console.ts';
import { accessError } from './access-error.ts';

test('failures that a sign-in mends are told from those that nothing mends', () => {
  const security = 'https://www.ostrilo.example/control-room/#security';
  for (const [failure, expected] of [
    [{ ok: false, status: 428 }, [true, false]],
    [{ error: `Bestätige den Authenticator: ${security}` }, [true, false]],
    [{ error: `Mehr dazu: ${security}-info, Authenticator` }, [true, false]],
    [{ error: `Mehr dazu: ${security}` }, [false, false]],
    [{ code: 401 }, [false, true]],
    [new Error('Bitte erneut anmelden'), [false, true]],
    [new Error('Deine Anmeldung ist abgelaufen.'), [false, true]],
    [{ status: 403 }, [false, false]],
  ] as const) {
    const { secondFactor, login } = accessError(failure);
    assert.deepEqual([secondFactor, login], expected, JSON.stringify(failure));
  }
});

test('side bar, links and the bar of an outside program serve the reader', async (t) => {
  const answers = { 'admin-users': { items: [], more: false }, 'admin-guests': { items: [], more: false } };
  const { page, close } = await openConsole({ page: 'users', answers });
  t.after(close);
  const heading = () => page.textContent('.heading h1');
  await page.getByText('Keine passenden Konten gefunden.').waitFor();

  const handle = page.getByRole('separator');
  const width = async () => [
    await handle.getAttribute('aria-valuenow'),
    (await page.locator('.side').boundingBox())?.width,
  ];
  const stored = () => page.evaluate(() => localStorage.getItem('tivora-control-sidebar-width'));
  for (const [key, expected] of [
    ['ArrowRight', 220],
    ['Shift+ArrowLeft', 188],
    ['End', 360],
  ] as const) {
    await handle.press(key);
    assert.deepEqual(await width(), [String(expected), expected]);
  }
  await page.setViewportSize({ width: 730, height: 900 });
  await page.waitForFunction(() => document.querySelector('.grip')?.ariaValueNow === '350');
  assert.equal(await stored(), '360');
  await page.setViewportSize({ width: 1540, height: 900 });
  await handle.press('Home');
  assert.equal(await stored(), '208');

  // A link to a page of the console changes the page, wherever it stands; with a key held, or elsewhere, it is a link.
  for (const [markup, press, title] of [
    ['href="#guests"', {}, 'Gäste'],
    ['href="https://www.ostrilo.example/control-room/#users"', {}, 'Nutzerverwaltung'],
    ['href="https://www.ostrilo.example/elsewhere#guests" onclick="event.preventDefault()"', {}, 'Nutzerverwaltung'],
    ['href="#guests" target="_blank" onclick="setTimeout(() => {}); return false"', {}, 'Nutzerverwaltung'],
    ['data-control-page="guests" href="https://x.example/"', {}, 'Gäste'],
  ] as const) {
    await page.evaluate((given) => {
      document.querySelector('#link')?.remove();
      document.querySelector('.foot')?.insertAdjacentHTML('beforeend', `<a id="link" ${given}>Dorthin</a>`);
    }, markup);
    await page.click('#link', press);
    assert.equal(await heading(), title, markup);
  }
  // A link within the page goes with it: the next key isn't to end up in the header's search.
  await page.evaluate(() => {
    document.querySelector('.content')?.insertAdjacentHTML('beforeend', '<a id="inside" href="#users">Dorthin</a>');
  });
  await page.press('#inside', 'Enter');
  await page.getByText('Keine passenden Konten gefunden.').waitFor();
  assert.equal(await page.evaluate(() => document.activeElement?.textContent), 'Nutzerverwaltung');

  await page.evaluate(() => {
    const bar = document.createElement('div');
    bar.id = 'tivora-desktop-status';
    bar.innerHTML = '<strong>ONLINE</strong><span><button style="color:red">Offlinezugang</button></span>';
    document.body.append(bar);
  });
  const menu = page.locator('.top #tivora-desktop-status');
  await menu.locator('summary').click();
  await menu.getByRole('button', { name: 'Offlinezugang' }).waitFor();
  await page.evaluate(() => {
    const label = document.querySelector('#tivora-desktop-status strong');
    if (label) label.textContent = 'OFFLINE · Stand von heute';
  });
  await menu.getByText('Menü · Offline').waitFor();
  await page.keyboard.press('Escape');
  assert.equal(await menu.locator('details').getAttribute('open'), null);
});

test('outside programs find the console’s parts by their names, and draw an area in a place of their own', async (t) => {
  const { page, close } = await openBarePage(`
    import { publishAreas } from './app/desktop/ui/console/publish.ts';
    import { open } from './app/desktop/ui/console/accounts/guests.ts';
    export const there = publishAreas({ guests: async () => ({ open }) }, { 'TivoraTest.render': ['guests'] });`);
  t.after(close);
  const found = await page.evaluate(async () => {
    const here = globalThis as unknown as Record<string, Record<string, never>>;
    await here.module?.there;
    const names = [
      'TivoraAdminUsability',
      'TivoraAdminObservability',
      'TivoraAdminDisplaySettings',
      'TivoraControlVersion',
      'TivoraAdminCharts',
      'TivoraAdminLive',
      'TivoraAdminHelp',
    ];
    const place = document.body.appendChild(document.createElement('main'));
    const guest = { id: 'g-1', name: 'Wanderfalke', seen: 0, blocked: false, online: true, restrictionPeer: '' };
    const request = async () => ({ items: [guest], more: false });
    const render = here.TivoraTest?.render as unknown as (
      place: Element,
      kit: object,
    ) => { refresh(force: boolean): unknown; dispose(): void };
    const controller = render(place, { request, role: 'moderator' });
    await controller.refresh(true);
    controller.dispose();
    return [
      names.map((name) => Object.keys(here[name] ?? {}).length),
      place.querySelector('tbody')?.textContent,
      await controller.refresh(true),
    ];
  });
  assert.deepEqual(found, [[8, 13, 2, 4, 4, 5, 2], 'Wanderfalkeg-1—OnlineNur Ansicht', false]);
});
