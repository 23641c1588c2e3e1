import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openBarePage } from '../../../tests/bare-page.ts';

test('whoever presses just as something else comes there writes on in no field that they have left, also around a frame', async (t) => {
  const { page, close } = await openBarePage(`
    import { drawNews } from './app/page/kit/blind-press.ts';
    const code = document.currentScript.textContent;
    document.body.innerHTML = '<textarea></textarea><p><button>Mira</button></p>';
    globalThis.bringNews = () => drawNews(() => (document.querySelector('p').innerHTML = '<button>Jonas</button>'));
    if (!globalThis.frameElement) {
      const frame = document.createElement('iframe');
      frame.onload = () => {
        const script = frame.contentDocument.createElement('script');
        script.textContent = code;
        frame.contentDocument.body.append(script);
      };
      document.body.append(frame);
    }`);
  t.after(close);
  const [frame = assert.fail()] = page.frames().slice(1);
  const written = async () => {
    await page.keyboard.type('!');
    return (await Promise.all([page, frame].map((each) => each.inputValue('textarea')))).join();
  };
  for (const [pressed, others] of [
    [page, frame],
    [frame, page],
  ] as const) {
    for (const field of [pressed, others]) {
      await field.focus('textarea');
      const before = await written();
      await pressed.hover('button');
      await pressed.evaluate('bringNews()');
      await page.mouse.down();
      await page.mouse.up();
      assert.equal(await written(), before);
    }
  }
});
