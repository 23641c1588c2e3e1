// Pictures of the running app, and the check that nothing on a page keeps anybody out.
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync } from 'node:fs';
import type axe from 'axe-core';
import type { Frame, Page } from 'playwright-core';
import { isWholeRun } from './built-pages.ts';

/** The checker's code. The longer form that it exports takes twice as long to read. */
const CHECKER = readFileSync('node_modules/axe-core/axe.min.js', 'utf8');
const SCREENS = 'build/screens';
const SIZES = { wide: [1440, 900], medium: [1000, 800], narrow: [640, 900] } as const;

export async function picture(
  page: Page,
  name: string,
  sizes: readonly (keyof typeof SIZES)[] = ['wide'],
): Promise<void> {
  // Without pictures, only the size in which the page stays afterwards matters.
  for (const size of isWholeRun ? sizes.slice(-1) : sizes) {
    const [width, height] = SIZES[size];
    await page.setViewportSize({ width, height });
    await pictureOf(page, `${name}-${size}`);
  }
}

/** Takes a picture of the page as it is. A whole run takes none: nobody looks, and they cost a tenth of its time. */
export async function pictureOf(page: Page, name: string): Promise<void> {
  if (isWholeRun) return;
  mkdirSync(SCREENS, { recursive: true });
  await page.screenshot({ path: `${SCREENS}/${name}.png`, animations: 'disabled' });
}

/** Fails for barriers in the whole page with its frames, or in a part that has just opened. */
export async function accessible(page: Page, part = 'html'): Promise<void> {
  const frames = part === 'html' ? page.frames() : [page.mainFrame()];
  assert.deepEqual((await Promise.all(frames.map((frame) => barriers(frame, part)))).flat(), []);
}

async function barriers(frame: Frame, part: string): Promise<string[]> {
  // Parts that are still to come are hidden, and nothing in their place can be pressed.
  await frame.waitForSelector('.board.coming', { state: 'detached' });
  // The checker is loaded once into each frame, because reading it takes as long as the check itself.
  if (!(await frame.evaluate(() => 'axe' in globalThis))) await frame.evaluate(CHECKER);
  return frame.evaluate(async (shown) => {
    // In the middle of a change between two designs, colours have a contrast that nobody sees. Waiting for its end might
    // take for ever: what is folded away meanwhile never tells that it got there. What turns for ever, or moves as
    // somebody scrolls, has no end.
    const passing = () =>
      document
        .getAnimations()
        .filter(
          ({ timeline, effect, playState }) =>
            playState !== 'finished' &&
            timeline === document.timeline &&
            effect?.getComputedTiming().endTime !== Infinity,
        );
    // When one animation ends, those of elements that inherit from it may only begin.
    for (let moving = passing(); moving.length > 0; moving = passing()) for (const each of moving) each.finish();
    // An open menu belongs to its button, not to a part of the page.
    const region = { enabled: !document.querySelector('[role=menu]:popover-open') };
    // With a frame in it, the check would overlook that a dialogue covers the page.
    const place = { include: [[shown]], exclude: [['iframe']] };
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run(place, {
      rules: { region },
      resultTypes: ['violations'],
    });
    // The checker doesn't see that a sign with a misspelt name shows nothing.
    const signs = Array.from(document.querySelectorAll('use'), (use) => use.getAttribute('href') ?? '');
    return [
      ...violations.map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html.slice(0, 160)).join(' | ')}`),
      ...signs.filter((sign) => !document.querySelector(sign)).map((sign) => `not drawn: ${sign}`),
    ];
  }, part);
}

export async function addPage(page: Page, address: string): Promise<void> {
  await page.click('#add');
  await page.keyboard.type(address);
  await page.keyboard.press('Enter');
  await page.waitForSelector('#add-dialog:not([open])', { state: 'attached' });
}
