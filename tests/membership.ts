// How somebody who is signed in becomes a verified member, in the app and on the pages of the payment provider.
import assert from 'node:assert/strict';
import type { RunningApp } from './app.ts';
import { openedByApp } from './own-browser.ts';

/** Presses the button on the provider's page, which alone confirms anything. */
async function confirm(dataDir: string, host: string, button: string): Promise<void> {
  const page = await openedByApp(dataDir, new RegExp(`^https://${host}/`));
  await page.getByRole('button', { name: button }).click();
  await page.getByText('Du kannst diese Seite schließen').waitFor();
}

export async function becomeMember({ page, dataDir }: Pick<RunningApp, 'page' | 'dataDir'>): Promise<void> {
  const button = (name: string) => page.getByRole('button', { name });
  const dialog = page.locator('.membership-dialog');
  const waitForText = (text: string) => dialog.getByText(text).first().waitFor();
  const refresh = () => button('Zahlungs- & Identitätsstand aktualisieren').click();

  await page.click('#account-open');
  await button('Verifizierte Mitgliedschaft').click();
  await button('Identität beim Anbieter bestätigen').click();
  await confirm(dataDir, 'verify.stripe.com', 'Identität bestätigen');
  await waitForText('Der Anbieter wurde geöffnet.');
  await refresh();
  await waitForText('Identität bestätigt');

  await button('Mit Stripe · 1,38 € / Monat').click();
  await page.getByRole('checkbox', { name: /^Ich (?:akzeptiere|bestelle)/ }).check();
  await button('Weiter zur sicheren Zahlung').click();
  await confirm(dataDir, 'checkout.stripe.com', 'Zahlung bestätigen');
  await refresh();
  await waitForText('Zahlung bestätigt');

  await dialog.locator('summary').click();
  await button('Beleg öffnen').click();
  const saving = page.waitForEvent('download');
  await button('Beleg speichern (HTML / druckbar)').click();
  assert.equal((await saving).suggestedFilename(), 'Tivora-TVR-TEST-000001.html');
  await page.keyboard.press('Escape');

  await button('Mitgliedschaft zum Laufzeitende kündigen').click();
  await button('Zum Laufzeitende kündigen').last().click();
  await waitForText('Gekündigt · bleibt bis zum bezahlten Ende aktiv');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
}
