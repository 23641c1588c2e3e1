import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';

const BREAD = 'https://backtag.example/brot';
const HOME = 'https://backtag.example/';

const first = someState();
const copy = {
  document: {
    folders: [{ id: 'folder-1', name: 'Rezepte' }],
    items: [
      { url: BREAD, title: 'Brot', folder: 'folder-1', manual: true },
      { url: HOME, title: 'Backtag', folder: 'folder-1', manual: true },
    ],
  },
  layout: { order: [], collapsed: {} },
};

let alone: AlonePage;
before(async () => {
  alone = await openPage(first);
  alone.answers['saved-copy'] = () => ({ ok: true, copy: JSON.stringify(copy) });
  await alone.page.reload();
  await alone.page.waitForSelector('html[data-ready]');
});
after(() => alone.close());

const savedDocument = () => {
  const [, value] = alone.asked.findLast(([name]) => name === 'keep-saved-copy') ?? [];
  return JSON.parse((value as { copy: string } | undefined)?.copy ?? '{}').document ?? copy.document;
};
const folderOf = (address: string) =>
  savedDocument().items.find(({ url }: { readonly url: string }) => url === address)?.folder as string;
const call = async (name: string, ...given: unknown[]) => {
  // Anyone who has just come has an empty list until it is read.
  await alone.page.waitForFunction(() => {
    const { TivoraSavedPages: pages } = globalThis as unknown as {
      TivoraSavedPages: { snapshot(): { items: readonly unknown[] } };
    };
    return pages.snapshot().items.length > 0;
  });
  await alone.page.evaluate(
    ([what, values]) => {
      const pages = (globalThis as unknown as Record<string, Record<string, (...all: unknown[]) => unknown>>)
        .TivoraSavedPages;
      void pages?.[what]?.(...values);
    },
    [name, given] as const,
  );
};
const options = async () => {
  await alone.page.hover(`[data-page="${BREAD}"]`);
  await alone.page.click(`.room[data-page="${BREAD}"] [aria-haspopup=menu]`);
};

test('a row’s menu marks its page and moves it, but not for another account', async () => {
  const { page } = alone;
  await options();
  await page.click('text="In Ordner verschieben …"');
  assert.deepEqual(await page.locator('[role=menuitem]').allInnerTexts(), [
    'Nach „Favoriten“ verschieben',
    'Nach „Manuell hinzugefügt“ verschieben',
  ]);
  await page.keyboard.press('Enter');
  await until(() => folderOf(BREAD) === 'favorites');
  await options();
  await page.click('text="Favorit entfernen"');
  await until(() => folderOf(BREAD) === 'manual');

  await options();
  await alone.push(someState({ profileKey: 'another' }));
  await page.click('text="Manuelle Webseite entfernen"');
  await page.waitForSelector('#toast:has-text("Das Konto wurde gewechselt.")');
  await alone.push(first);
});

test('the dialogue finds the very page, moves it and stays with it, and says what went wrong', async () => {
  const { page, answers } = alone;
  await call('movePicker', 'http://www.backtag.example');
  await page.waitForSelector(`.saved-pages [data-page="${HOME}"] select:focus`);
  await page.selectOption(`.saved-pages [data-page="${HOME}"] select`, 'favorites');
  await page.waitForSelector(`.saved-pages section[aria-label=Favoriten] [data-page="${HOME}"] select:focus`);
  await until(() => folderOf(HOME) === 'favorites');

  await page.fill('.saved-pages [name=folder]', 'REZEPTE');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.saved-pages [role=alert]:has-text("eindeutigen Ordnernamen")');
  await page.fill('.saved-pages [name=folder]', 'Garten');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.saved-pages h3:text-is("Garten")');
  assert.equal(await page.locator('.saved-pages .err').count(), 1);
  // The folder is there a moment before it is stored.
  await until(async () => (await page.innerText('.saved-pages .err')) === '');

  answers['open-page'] = () => ({ ok: false });
  await page.click(`.saved-pages [data-page="${HOME}"] >> text=Öffnen`);
  await page.waitForSelector('.saved-pages [role=alert]:has-text("Die Webseite konnte nicht geöffnet werden.")');
  // The second click of a double click comes to this row, because the page above has just gone.
  await page.hover(`.saved-pages [data-page="${BREAD}"] >> text=Entfernen`);
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.click(`.saved-pages [data-page="${HOME}"] >> text=Entfernen`);
  await page.waitForSelector(`.saved-pages [data-page="${HOME}"]`, { state: 'detached' });
  await until(() => savedDocument().removed?.length > 0);
  assert.deepEqual(savedDocument().removed, [HOME]);

  await alone.push(someState({ profileKey: 'another' }));
  await page.waitForSelector('.saved-pages', { state: 'detached' });
});

test('two pages are removed one after the other while the first is still being saved; a refused one comes back', async () => {
  const { page, answers } = alone;
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  await call('open');
  const rows = page.locator('.saved-pages li');
  await rows.nth(1).waitFor();
  const [saving, refusing] = [Promise.withResolvers<object>(), Promise.withResolvers<object>()];
  const replies = [saving, refusing];
  answers['keep-saved-copy'] = () => replies.shift()?.promise ?? { ok: true };
  const { x, y, width, height } = (await rows.first().getByText('Entfernen').boundingBox()) ?? assert.fail();
  // The next row comes up under the pointer; a press that is too quick for it doesn't count.
  for (const left of [1, 0]) {
    await until(async () => {
      await page.mouse.click(x + width / 2, y + height / 2);
      return (await rows.count()) === left;
    });
  }
  saving.resolve({ ok: true });
  refusing.resolve({ ok: false });
  await page.waitForSelector('.saved-pages [role=alert]:has-text("konnte nicht gespeichert werden")');
  assert.deepEqual(await rows.evaluateAll((all) => all.map((row) => row.getAttribute('data-page'))), [HOME]);
  delete answers['keep-saved-copy'];
  await page.keyboard.press('Escape');
});

test('a long list is drawn as far as somebody has come, and to the page whose folder is to be chosen', async () => {
  const { page, answers } = alone;
  const items = Array.from({ length: 300 }, (_, place) => ({ ...copy.document.items[0], url: `${HOME}${place}` }));
  answers['saved-copy'] = () => ({
    ok: true,
    copy: JSON.stringify({ ...copy, document: { ...copy.document, items } }),
  });
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  const rows = page.locator('.saved-pages li');
  await call('movePicker', `${HOME}250`);
  await page.waitForSelector(`.saved-pages [data-page="${HOME}250"] select:focus`);
  await page.keyboard.press('Escape');
  await page.waitForSelector('.saved-pages', { state: 'detached' });

  await call('open');
  await rows.first().waitFor();
  assert.ok((await rows.count()) < 200);
  await until(async () => {
    await rows.last().scrollIntoViewIfNeeded();
    return (await rows.count()) === 300;
  });
  await page.keyboard.press('Escape');
});
