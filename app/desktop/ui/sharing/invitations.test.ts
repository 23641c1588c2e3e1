import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { Invitation } from '../../../page/sharing/invitations.ts';

const account = { id: 'a'.repeat(32), username: 'Mira' };

test('an invitation is reviewed, sent again as it was after a failure, and told how it fared', async (t) => {
  const alone = await openPage(someState({ account } as never));
  t.after(alone.close);
  const { page, answers, asked } = alone;
  const replies = [{ ok: false, error: 'Server nicht erreichbar.' }, { ok: true }];
  answers.invite = (value: { status?: true }) =>
    value.status ? { ok: true, accepted: 2, pending: 0, skipped: 0, failed: 1 } : replies.shift();
  const dialog = page.getByRole('dialog', { name: 'Freunde einladen' });
  const press = (name: string) => dialog.getByRole('button', { name }).click();
  await page.getByRole('button', { name: 'Freunde einladen' }).click();

  await dialog.getByLabel('E-Mail-Adressen deiner Freunde').fill('bo@x.example, ada@x, cy@x.example');
  await press('Einladung prüfen');
  await dialog.getByText('Bitte 1 bis 250 gültige E-Mail-Adressen eingeben.').waitFor();
  assert.equal(await page.evaluate(() => getSelection()?.toString()), 'ada@x', 'the one that is wrong');
  const card = {
    name: 'a.vcf',
    mimeType: 'text/vcard',
    buffer: Buffer.from('EMAIL:Ada@x.example\nEMAIL:bo@x.example'),
  };
  await dialog.getByLabel('E-Mail-Adressen deiner Freunde').fill('');
  await dialog.locator('input[type=file]').setInputFiles(card);
  await press('Bis zu 250 sichtbare Kontakte wählen');
  await press('Auswahl übernehmen');
  await dialog.getByLabel('Die Empfänger haben').check();
  await press('Einladung prüfen');
  await dialog.getByText('Einzeln an: ada@x.example, bo@x.example').waitFor();
  await dialog.getByText('Das sind die Worte von Mira, nicht von Tivora.').waitFor();
  await press('Bearbeiten');
  await dialog.getByLabel('Deine Nachricht').fill('Schau mal: spiele.example');
  await press('Einladung prüfen');
  await dialog.getByText('Bitte schreib ohne Link').waitFor();
  assert.equal(await page.evaluate(() => getSelection()?.toString()), 'spiele.example');
  // A restart takes nothing that somebody has typed here.
  const drafts = () =>
    asked.flatMap(([name, value]) =>
      name === 'save-draft' ? [(value as { value: { text: string } | null }).value] : [],
    );
  await dialog.getByLabel('Deine Nachricht').fill('Kommt dazu!');
  await until(() => drafts().some((draft) => draft?.text === 'Kommt dazu!'));
  await press('Einladung prüfen');
  // The second click of a double click finds the button that sends them: nobody has read yet whom they invite.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  assert.ok(!asked.some(([name]) => name === 'invite'));
  await press('2 Einladungen senden');
  await dialog.getByText('Server nicht erreichbar.').waitFor();
  await press('2 Einladungen senden');
  await dialog.getByText('Deine Einladungen sind angenommen.').waitFor();
  await until(() =>
    drafts()
      .slice(-2)
      .every((draft) => draft === null),
  );
  const sent = asked.filter(([name]) => name === 'invite').map(([, value]) => value as { requestId: string });
  assert.equal(sent.length, 2);
  assert.deepEqual(sent[0], sent[1]);
  assert.match(sent[0]?.requestId ?? '', /^[0-9a-f]{32}$/);
  await press('Versandstatus prüfen');
  await dialog.getByText('1 nicht bestätigt. Bitte den Support kontaktieren.').waitFor();

  // The mail would name whoever is signed in by then.
  await alone.push(someState({ account: { ...account, id: 'b'.repeat(32), username: 'Jonas' } } as never));
  await dialog.waitFor({ state: 'detached' });
});

test('who uses the app in French sees, and sends, a French invitation', async (t) => {
  const rendererPrefs = { 'tivora-app-language-v1': 'fr' };
  const alone = await openPage(someState({ account, rendererPrefs } as never));
  t.after(alone.close);
  const { page, answers, asked } = alone;
  answers.invite = () => ({ ok: true });
  await page.getByRole('button', { name: 'Inviter des amis' }).click();
  await page.fill('[name=recipients]', 'ada@x.example');
  assert.match((await page.getAttribute('[name=message]', 'placeholder')) ?? '', /^Le web /);
  await page.check('[name=consent]');
  // By keyboard, one Enter leads to the next.
  await page.keyboard.press('Enter');
  await page.getByText('Ces mots sont de Mira, pas de Tivora.').waitFor();
  await page.locator('button:focus', { hasText: 'Envoyer 1 invitation' }).waitFor();
  await page.keyboard.press('Enter');
  await until(() => asked.some(([name, value]) => name === 'invite' && (value as Invitation).language === 'fr'));
});

test('Enter beside the link sends nothing, neither for guests nor for members', async (t) => {
  const alone = await openPage();
  t.after(alone.close);
  const { page, asked } = alone;
  const faults: Error[] = [];
  page.on('pageerror', (fault) => faults.push(fault));
  const address = page.url();
  for (const state of [someState(), someState({ account } as never)]) {
    await alone.push(state);
    await page.getByRole('button', { name: 'Freunde einladen' }).click();
    const link = page.getByLabel('Link zum Teilen');
    if (state.account) {
      await page.fill('[name=recipients]', 'ada@x.example');
      await page.check('[name=consent]');
      await page.getByRole('button', { name: 'Einladung prüfen' }).click();
      await page.getByRole('button', { name: '1 Einladung senden' }).waitFor();
    }
    await link.press('Enter');
    await page.getByRole('button', { name: 'Schließen' }).last().click();
    await link.waitFor({ state: 'detached' });
  }
  assert.deepEqual([faults, page.url(), asked.filter(([name]) => name === 'invite')], [[], address, []]);
});

test('a link goes to a service through the app, and one that never answers frees its button', async (t) => {
  const alone = await openPage();
  t.after(alone.close);
  const { page, answers, asked } = alone;
  await page.clock.install();
  answers['open-share-service'] = () => new Promise(() => {});
  const link = 'https://tivora.example/public-share.php?type=content&id=1';
  const share = (url: string) =>
    page.evaluate((address) => {
      const { TivoraInvitations } = globalThis as unknown as {
        TivoraInvitations: { share(a: string, b: string): void };
      };
      TivoraInvitations.share(address, 'Ein Titel');
    }, url);
  await assert.rejects(share('http://tivora.example/'), /öffentlichen HTTPS-Link/);
  await share(link);
  const dialog = page.getByRole('dialog', { name: 'Teilen' });
  await dialog.getByRole('link', { name: 'Telegram' }).click();
  await dialog.getByRole('link', { name: 'Telegram' }).click();
  await dialog.getByText('Öffne Telegram …').waitFor();
  await page.clock.runFor(8000);
  await dialog.getByText('Die Übergabe wurde noch nicht bestätigt.').waitFor();
  const opened = asked.filter(([name]) => name === 'open-share-service');
  assert.deepEqual(opened, [
    ['open-share-service', `https://t.me/share/url?url=${encodeURIComponent(link)}&text=Ein%20Titel`],
  ]);
  await dialog.getByRole('button', { name: 'Link kopieren' }).click();
  await dialog.getByText('Link kopiert.').waitFor();
});
