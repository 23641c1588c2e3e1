import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../../../tests/bare-page.ts';

interface Server {
  settings: Record<string, unknown>;
  /** What the server refuses next. */
  refuses: string | undefined;
  /** What others have saved, and the page hasn't asked for yet. */
  news: Record<string, unknown>;
  readonly saved: object[];
  draw(): void;
}

test('what is typed into a form outlives all that is loaded and saved, and never undoes what others changed', async (t) => {
  const { page, close } = await openBarePage(`
    import { render } from 'lit-html';
    import { fields, valuesIn } from './app/desktop/ui/console/blocks/fields.ts';
    import { inlineForm } from './app/desktop/ui/console/blocks/inline-form.ts';
    import { UserError } from './app/shared/user-error.ts';
    const SPECS = {
      title: { label: 'Titel', type: 'text' },
      language: { label: 'Sprache', type: 'list', options: { de: 'Deutsch', en: 'Englisch', fr: 'Französisch' } },
      found: { label: 'Sichtbar', type: 'boolean' },
      key: { label: 'Schlüssel', type: 'secret' },
      from: { label: 'Ab', type: 'number', display: 'time' },
    };
    globalThis.crypto.randomUUID ??= () => '0-0';
    const refresh = async () => {
      Object.assign(state.settings, state.news);
      draw();
      return true;
    };
    export const saved = [];
    export const state = { settings: { revision: 1, title: 'Alt', language: 'de', found: false, from: 425 }, news: {} };
    const place = document.body.appendChild(document.createElement('main'));
    export const draw = () => render(form({ ...state.settings }), place);
    const form = inlineForm({ signal: new AbortController().signal, redraw: draw, refresh, failed() {}, trying: () => () => {} }, {
      fields: (now) => fields(SPECS, now),
      async submit(data, { revision }) {
        if (state.refuses) throw UserError.of(state.refuses, { status: 409 });
        if (revision < state.news.revision) throw UserError.of('Zu alt.', { status: 409 });
        saved.push({ revision, ...valuesIn(SPECS, data) });
        state.settings = { ...state.settings, ...valuesIn(SPECS, data), revision: revision + 1 };
      },
      saved: 'Gespeichert.',
    });
    draw();`);
  t.after(close);
  const server = (change: Partial<Server>) =>
    page.evaluate((given) => {
      const { state, draw } = (globalThis as unknown as { module: { state: Server; draw(): void } }).module;
      Object.assign(state, given, { settings: { ...state.settings, ...given.settings } });
      draw();
    }, change);
  const saved = () => page.evaluate(() => (globalThis as unknown as { module: Server }).module.saved.at(-1));
  const shown = () =>
    page.evaluate(() => {
      const value = (name: string) => document.querySelector<HTMLInputElement>(`[name=${name}]`);
      const unsaved = document.querySelector('form')?.dataset.unsaved === 'true';
      return [value('title')?.value, value('language')?.value, value('found')?.checked, unsaved];
    });
  const save = () => page.getByRole('button', { name: 'Speichern' }).click();

  // Untouched fields follow the server, and touched ones keep what was typed.
  await page.fill('[name=title]', 'Neu');
  await page.fill('[name=key]', 'geheim');
  await server({ settings: { language: 'en', found: true, revision: 2 } });
  assert.deepEqual(await shown(), ['Neu', 'en', true, true]);
  await page.selectOption('[name=language]', 'fr');
  await server({ settings: { found: false } });
  assert.deepEqual(await shown(), ['Neu', 'fr', false, true]);

  await server({ refuses: 'Inzwischen geändert.' });
  await save();
  await page.getByText('Inzwischen geändert. Oder speichere noch einmal').waitFor();
  assert.deepEqual(await shown(), ['Neu', 'fr', false, true]);
  assert.equal(await page.inputValue('[name=key]'), '', 'a secret outlived its try');
  await server({ refuses: undefined });
  await save();
  await page.getByText('Gespeichert.').waitFor();
  assert.deepEqual(await saved(), { revision: 2, title: 'Neu', language: 'fr', found: false, from: 425 });
  await server({ settings: { title: 'Von anderen' } });
  assert.deepEqual(await shown(), ['Von anderen', 'fr', false, false]);

  // While somebody types, nothing new is asked for: the refusal brings it, and the second try counts.
  await page.fill('[name=title]', 'Zweiter Versuch');
  await server({ news: { revision: 9, language: 'de' } });
  await save();
  await page.getByText('Zu alt.').waitFor();
  assert.deepEqual(await shown(), ['Zweiter Versuch', 'de', false, true]);
  await save();
  await page.getByText('Gespeichert.').waitFor();
  assert.deepEqual(await saved(), { revision: 9, title: 'Zweiter Versuch', language: 'de', found: false, from: 425 });
  await server({ news: {} });

  // Two people want to change the same field: whoever comes second is told, once.
  await page.fill('[name=title]', 'Meins');
  await server({ settings: { title: 'Deins' } });
  await save();
  await page.getByText('Inzwischen wurde geändert: Titel.').waitFor();
  assert.equal((await saved())?.['title' as never], 'Zweiter Versuch');
  await page.getByRole('button', { name: 'Aktuellen Stand laden' }).click();
  assert.deepEqual(await shown(), ['Deins', 'de', false, false]);
});
