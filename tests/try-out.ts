// The owner looks at the next account page as on a phone, and registers there:
//   await tryOut(review, { email, code: () => mailedCode(server, email) })      `review` shows the development page
import type { Page } from 'playwright-core';

export async function tryOut(
  review: Page,
  { email, code }: { readonly email: string; code(): Promise<string> },
): Promise<void> {
  await review.getByRole('button', { name: 'Kontoseite ansehen' }).first().click();
  const phone = review.frameLocator('dialog iframe');
  await phone.locator('#account-register-tab').click();
  for (const [field, text] of Object.entries({
    'account-username': 'Probe',
    'account-email': email,
    'account-password': 'Probe mag Tee',
    'account-confirm-password': 'Probe mag Tee',
    'account-reg-birthDate': '1990-05-23',
    'account-reg-firstName': 'Paul',
    'account-reg-lastName': 'Probe',
  })) {
    await phone.locator(`#${field}`).fill(text);
  }
  await review.keyboard.press('Enter');
  await phone.locator('#account-code:focus').waitFor();
  await review.keyboard.type(await code());
  await phone.getByText('Paul Probe').waitFor();
  await review.getByRole('button', { name: 'Schließen' }).click();
}
