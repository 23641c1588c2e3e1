// Somebody who works by keyboard alone, and hears where they are:
//   const { focused } = await workByKeyboard(page);     await focused()  →  'button Abbrechen'
import type { CDPSession, Page } from 'playwright-core';
import { until } from './waiting.ts';

type Frames = { readonly frame: { readonly id: string }; readonly childFrames?: readonly Frames[] };
const idsIn = ({ frame, childFrames = [] }: Frames): string[] => [frame.id, ...childFrames.flatMap(idsIn)];

/** The focus as a screen reader tells it, also within frames, and in what the page's scripts can't see. */
async function focusedIn(devtools: CDPSession): Promise<string> {
  const { frameTree } = await devtools.send('Page.getFrameTree');
  let found = '';
  for (const frameId of idsIn(frameTree)) {
    const { nodes } = await devtools.send('Accessibility.getFullAXTree', { frameId }).catch(() => ({ nodes: [] }));
    const isFocused = ({ properties = [] }: (typeof nodes)[number]) =>
      properties.some(({ name, value }) => name === 'focused' && value.value === true);
    const node = nodes.findLast((each) => isFocused(each) && !['RootWebArea', 'Iframe'].includes(each.role?.value));
    if (node) found = `${node.role?.value} ${node.name?.value ?? ''}`.trim();
  }
  return found;
}

export async function workByKeyboard(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  const focused = () => focusedIn(devtools);
  return {
    focused,
    /** Waits until the focus is there by itself. */
    arrives: (at: string | RegExp) =>
      until(async () => (await focused()).match(at) !== null).catch(async () => {
        throw new Error(`It never came to ${at}, and is at ${await focused()}`);
      }),
    /** Walks there, and tells how far it was. */
    async tabTo(at: string | RegExp, key = 'Tab'): Promise<number> {
      for (let steps = 1; steps <= 60; steps++) {
        await page.keyboard.press(key);
        if ((await focused()).match(at)) return steps;
      }
      throw new Error(`No way leads to ${at}; at the end: ${await focused()}`);
    },
  };
}
