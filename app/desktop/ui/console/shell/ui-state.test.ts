import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../../../tests/bare-page.ts';
import type * as Drafts from './drafts.ts';
import type * as UiState from './ui-state.ts';

const fold = '<details><summary>Mehr</summary></details>';

test('a page that is drawn anew has its open folds and typed words again, and never a secret', async (t) => {
  const { page, close } = await openBarePage(`
    export * from './app/desktop/ui/console/shell/ui-state.ts';
    export * from './app/desktop/ui/console/shell/drafts.ts';`);
  t.after(close);
  const before = `${fold}${fold}<input value="alt"><input value="alt"><input name="myTOKEN"><input data-password-field="true" name="p">
    <input name="kind"><input name="same" value="vom Server"><input type="checkbox" name="c"><input autocomplete="one-time-code">
    <select name="s"><option>a<option>b</select><button id="go">Los</button>`;
  const after = before.replace('name="kind"', 'name="kind" type="number"').replace('"vom Server"', '"neu"');
  const outcome = await page.evaluate(
    ([first, second]) => {
      const { uiState, restoreUi, drafts, restoreDrafts } = (
        globalThis as unknown as { module: typeof UiState & typeof Drafts }
      ).module;
      const place = document.body.appendChild(document.createElement('main'));
      const fields = () => [...place.querySelectorAll<HTMLInputElement>('input, select')];
      const draw = (markup: string) => {
        place.innerHTML = markup;
      };
      const type = () => {
        const typed = ['', 'getippt', 'geheim', 'geheim', '7', undefined, undefined, '123456', 'b'];
        for (const [at, field] of fields().entries()) if (typed[at] !== undefined) field.value = typed[at];
        place.querySelectorAll('details')[1]?.toggleAttribute('open', true);
        place.querySelector('button')?.focus();
      };
      const shown = () => fields().map(({ value }) => value);
      draw(first);
      type();
      const state = uiState(place);
      const words = drafts(place);
      draw(second);
      restoreUi(place, state);
      const restored = [
        shown(),
        [...place.querySelectorAll('details')].map(({ open }) => open),
        document.activeElement?.id,
      ];
      draw(second);
      restoreDrafts(place, words);
      const drafted = shown();
      // Another button has taken the place of the one that had the focus.
      draw(second.replace('id="go"', 'id="stop"'));
      restoreUi(place, state);
      return { restored, drafted, focus: document.activeElement?.id };
    },
    [before, after] as const,
  );
  assert.deepEqual(outcome, {
    restored: [['', 'getippt', '', '', '', 'neu', 'on', '', 'b'], [false, true], 'go'],
    drafted: ['alt', 'getippt', '', '', '', 'vom Server', 'on', '', 'a'],
    focus: '',
  });
});
