// What the owner does on the console's development page:
//   await publishAll(review); await isPublished(review);
import assert from 'node:assert/strict';
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { LIST, takeList, writeList } from '../product-server/publishing/file-list.ts';
import { until } from './waiting.ts';

/** The account page has another heading, as a build leaves it. */
export function buildHeading(heading: string, web: string, candidate: string, add = () => {}): void {
  takeList(candidate);
  // The list comes last: with the one of these pages, half a state would count as a whole one.
  cpSync(web, candidate, { recursive: true, filter: (path) => basename(path) !== LIST });
  const script = join(candidate, 'konto.js');
  writeFileSync(script, readFileSync(script, 'utf8').replaceAll('Dein Konto', heading));
  add();
  writeList(candidate);
}

export async function publishAll(review: Page): Promise<void> {
  for (const group of ['Design', 'Funktionen & Technik']) {
    const box = review.getByLabel(`${group} · gesamte Gruppe freigeben`);
    if (await box.isDisabled()) continue;
    await until(async () => {
      // One is saved at a time: until that is over, the box rests.
      if (!(await box.isEnabled())) return false;
      if (await box.isChecked()) return true;
      // News that come at this moment take no press: whoever sees no tick presses once more.
      await box.click();
      return false;
    });
  }
  await review.getByRole('button', { name: /^Version .* veröffentlichen$/ }).click();
}

export async function isPublished(review: Page): Promise<void> {
  await review.getByText(/^Version .* ist veröffentlicht!$/).waitFor();
  // Left alone, the message goes by itself, maybe before the page has read the new state.
  await review.getByRole('button', { name: 'Erfolgsmeldung schließen' }).click();
  await review.getByText('0 offene Änderungen').waitFor();
  assert.equal(await review.locator('.celebration').count(), 0, 'it is said once');
}
