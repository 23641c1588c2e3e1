import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('what somebody has just taken back stays away, also where an earlier look at the list ends only then', async (t) => {
  const { page, close } = await openBarePage(`
    import { html } from 'lit-html';
    import { createPagedList } from './app/page/kit/paged-list.ts';
    const answers = [];
    const list = createPagedList({
      load: () => new Promise((done) => answers.push((items) => done({ items, more: false }))),
      key: (item) => item, row: (item) => item, nothing: () => html\`\`, redraw() {},
      signal: new AbortController().signal,
    });
    Object.assign(window, { list, answers });`);
  t.after(close);
  const shown = await page.evaluate(async () => {
    const { list, answers } = globalThis as unknown as {
      list: { reload(): unknown; refresh(): unknown; shown: { items: string[] } };
      answers: ((items: string[]) => void)[];
    };
    const first = list.reload();
    answers[0]?.(['eins', 'zwei']);
    await first;
    const looks = [list.refresh(), list.refresh()];
    answers[1]?.(['eins', 'zwei']);
    await looks[0];
    answers[2]?.(['eins']);
    return [await looks[1], list.shown.items];
  });
  assert.deepEqual(shown, [true, ['eins']]);
});
