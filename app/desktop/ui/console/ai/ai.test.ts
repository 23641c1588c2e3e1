import assert from 'node:assert/strict';
import { test } from 'node:test';
import { AI_OVERVIEW } from '../../../../../tests/ai-overview.ts';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';

const open = (content: Partial<ConsoleContent> = {}) =>
  openConsole({ page: 'ai', ...content, answers: { 'admin-ai': { ...AI_OVERVIEW }, ...content.answers } });

test('the page shows what each function may use, has used, and what waits', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page } = console;
  await page.getByText('Die Spracheingabe hat noch keinen').waitFor();
  await inspect(console, 'ai');
  const words = await page.locator('.sheet').innerText();
  for (const expected of [/Woche · 87.7 % verfügbar/, /Monat · Kontingent nicht verfügbar/, /Credits: 12,5/]) {
    assert.match(words, expected);
  }
});
