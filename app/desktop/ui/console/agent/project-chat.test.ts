import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import type { AgentQuestion, AgentState } from '../../../../shared/console/agent-actions.ts';

const AT = Date.now() / 1000;
const FONTS: AgentQuestion = {
  id: 'fonts',
  question: 'Soll die Anleitung für den zweiten Browser Bilder aus Firefox oder aus Brave zeigen?',
  state: 'open',
  updated: AT - 540,
  choices: ['Firefox', 'Brave', 'Beide, untereinander'],
};
const WORD: AgentQuestion = {
  id: 'word',
  question: 'In der spanischen Fassung fehlt ein Wort für „Second Layer“. Übersetzen oder stehen lassen?',
  state: 'open',
  updated: AT - 1560,
};
const done = (id: string, state: AgentQuestion['state'], question: string, answer?: string): AgentQuestion => ({
  id,
  question,
  state,
  updated: AT - 86_400,
  ...(answer && { answer }),
});
const state = (...questions: AgentQuestion[]): AgentState => ({
  questions,
  at: AT,
  now: AT,
  fresh: true,
  snapshot: { state: 'waiting', activity: 'Anleitung für den zweiten Browser', updatedAt: AT - 540 },
  ssh: { checkedAt: AT, connected: true, fresh: true, staleAfterSeconds: 180 },
});

test('the owner answers the agent, and no news touch what they type', async (t) => {
  let now: object = { ok: false, status: 503, error: 'Der Server startet gerade.' };
  const console = await openConsole({
    page: 'projectchat',
    answers: {
      'admin-agent-state': () => now,
      'admin-agent-answer': ({ answer }: { answer: string }) => {
        if (!answer) return { ok: false, status: 400, error: 'Bitte gib eine Antwort ein.' };
        now = state({ ...WORD, state: 'answered', answer });
        return {};
      },
      'project-chat': { ok: false, error: 'Projektchat nicht verfügbar.' },
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  const text = (words: string) => page.locator('.content', { hasText: words }).waitFor();
  await text('Abruf unterbrochen: Der Server startet gerade.');
  await text('Rückfragen werden geladen …');

  now = state(
    FONTS,
    WORD,
    done('sign-out', 'answered', 'Darf die Kontoseite beim Abmelden auf die Nachfrage verzichten?', 'Ja.'),
    done(
      'letters',
      'received',
      'Soll ich die kyrillischen Zeichen weglassen?',
      'Nein, wir haben Mitglieder, deren Namen sie brauchen.',
    ),
    done('sunday', 'closed', 'Wann soll die Wartung am Sonntag beginnen?'),
  );
  await text('2 offene Rückfragen · bitte beantworten.');
  const [fonts, word] = [page.getByLabel(FONTS.question), page.getByLabel(WORD.question)];
  await word.fill('Stehen lassen');
  await page.getByRole('button', { name: 'Beide, untereinander' }).click();
  await fonts.pressSequentially('. ');
  await inspect(console, 'project-chat');

  // A typed answer stays through news and through a failure.
  now = { ok: false, status: 503, error: 'Kurz weg.' };
  await text('Abruf unterbrochen: Kurz weg.');
  now = state({ ...FONTS, state: 'answered', answer: 'Beide' }, WORD);
  await text('1 offene Rückfrage · bitte beantworten.');
  assert.equal(await word.inputValue(), 'Stehen lassen');
  assert.equal(await fonts.count(), 0);
  assert.equal(await page.locator('.transport-note, .observability-transport-note').count(), 0);

  // Anyone who looks something up on another page finds their answer as they left it.
  await page.evaluate(() => (location.hash = 'security-password'));
  await page.getByRole('heading', { name: 'Dein Kontopasswort' }).waitFor();
  await page.evaluate(() => (location.hash = 'projectchat'));
  assert.equal(await word.inputValue(), 'Stehen lassen');

  await word.fill('');
  const send = page.getByRole('button', { name: 'Antwort im Projekt hinterlegen' });
  await send.click();
  await page.getByText('Bitte gib eine Antwort ein.').waitFor();
  await word.fill('  Stehen lassen\n');
  await send.click();
  await text('Letzte 25 Fragen und deine gespeicherten Antworten.');
  const answers = asked.filter(([action]) => action === 'admin-agent-answer').map(([, fields]) => fields);
  assert.deepEqual(answers, [
    { id: 'word', answer: '' },
    { id: 'word', answer: '  Stehen lassen\n' },
  ]);

  await page.getByRole('button', { name: 'Projektchat öffnen', exact: true }).click();
  await page.getByText('Projektchat nicht verfügbar.').waitFor();
  await until(() => asked.some(([action]) => action === 'project-chat'));
});

test('the second click of a double click sends no half-written answer to the next question', async (t) => {
  let now = state(FONTS, WORD);
  const { page, asked, close } = await openConsole({
    page: 'projectchat',
    answers: {
      'admin-agent-state': () => now,
      'admin-agent-answer': () => {
        now = state(WORD);
        return {};
      },
    },
  });
  t.after(close);
  await page.getByLabel(FONTS.question).fill('Firefox');
  await page.getByLabel(WORD.question).fill('Stehen');
  const send = page.getByRole('button', { name: 'Antwort im Projekt hinterlegen' });
  await send.first().click();
  await page.getByLabel(FONTS.question).waitFor({ state: 'detached' });
  await send.click({ clickCount: 2, trial: true });
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  // A second answer, sent by the double click, would arrive before this question does.
  await page.getByRole('button', { name: 'Projektchat öffnen', exact: true }).click();
  await until(() => asked.some(([action]) => action === 'project-chat'));
  assert.equal(asked.filter(([action]) => action === 'admin-agent-answer').length, 1);
});

test('nobody but the owner reads the project chat', async (t) => {
  const console = await openConsole({ page: 'projectchat', role: 'admin' });
  t.after(console.close);
  await console.page.getByText('Dieser Projektbereich ist dem Inhaber vorbehalten.').waitFor();
  assert.deepEqual(console.asked, []);
});
