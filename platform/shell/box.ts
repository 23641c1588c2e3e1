// A message box for when nothing else works: a browser of its own, and a page that is built here.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createShell } from './chromium.ts';
import type { Rect, Screen } from './shell.ts';

export interface Box {
  readonly title: string;
  readonly text: string;
  readonly detail?: string;
  /** The first one has the focus. */
  readonly buttons: readonly string[];
}

/** The number of the button; closing the window or Escape counts as the last one. Nothing where nobody can see it. */
export type ShowBox = (box: Box) => Promise<number | undefined>;

const STYLE = `
  :root { color-scheme: light dark; font: 14px/20px "Hanken Grotesk", "Segoe UI", system-ui, sans-serif; }
  body { margin: 0; padding: 26px 28px; color: light-dark(#082d50, #e4eef5); background: light-dark(#fff, #11202d); }
  h1 { font-size: 19px; line-height: 25px; font-weight: 600; margin: 0 0 8px; }
  p { margin: 0 0 8px; color: light-dark(#526d80, #98afbe); white-space: pre-line; }
  div { display: flex; flex-wrap: wrap; gap: 8px; margin-top: 22px; }
  button { font: inherit; font-weight: 500; height: 34px; padding: 0 14px; border-radius: 6px; cursor: pointer;
    color: inherit; background: none; border: 1px solid light-dark(#b4cbd8, #3a5161); }
  button:first-child { color: #fff; background: light-dark(#633783, #8a5bb4); border-color: transparent; }
  button:focus-visible { outline: 2px solid light-dark(#08747b, #5cc9cb); outline-offset: 1px; }`;

const SIZE = { width: 560, height: 160 };

const centred = (screen: Screen | undefined, { width, height }: typeof SIZE): Partial<Rect> => {
  const { x, y, width: w, height: h } = screen?.work ?? { x: 0, y: 0, width, height };
  return { x: x + (w - width) / 2, y: y + (h - height) / 3, width, height };
};

const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export function boxPage({ title, text, detail, buttons }: Box): string {
  const choices = buttons.map((label, index) => `<button data-choice="${index}">${escaped(label)}</button>`).join('');
  return `<!doctype html><meta charset="utf-8"><title>${escaped(title)}</title><style>${STYLE}</style>
<h1>${escaped(text)}</h1>${detail ? `<p>${escaped(detail)}</p>` : ''}<div>${choices}</div>
<script>
document.querySelector('button').focus();
const fit = () => {
  // A window is born with another size, and hears of its own a little later.
  if (innerHeight > outerHeight) addEventListener('resize', fit, { once: true });
  else shell.invoke('fit', outerHeight - innerHeight + document.body.offsetHeight);
};
fit();
document.addEventListener('click', (event) => {
  const choice = event.target.dataset.choice;
  if (choice) shell.invoke('choose', Number(choice));
});
document.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') shell.invoke('choose');
});
</script>`;
}

function print({ title, text, detail }: Box): undefined {
  console.error([title, text, detail].filter(Boolean).join('\n'));
}

export const createBox =
  (headless: boolean, start: typeof createShell = createShell): ShowBox =>
  async (box) => {
    if (headless) return print(box);
    const dataDir = mkdtempSync(join(tmpdir(), 'Tivora-Box-'));
    const page = boxPage(box);
    try {
      const shell = await start({
        dataDir,
        preload: '',
        serve: () => ({ body: page, headers: { 'Content-Type': 'text/html; charset=utf-8' } }),
      });
      try {
        return await new Promise<number>((resolve, reject) => {
          const last = box.buttons.length - 1;
          shell.handle('choose', (_, choice) => resolve(typeof choice === 'number' ? choice : last));
          shell.on('gone', () => resolve(last));
          // Texts are of any length, and no button may lie outside the window.
          shell.handle('fit', async ({ window }, height) => {
            const [screen] = await shell.screens();
            const most = screen?.work.height ?? 600;
            if (typeof height === 'number') await window.setBounds({ height: Math.min(height, most) });
          });
          shell
            .open({ path: '/box', place: ([screen]) => centred(screen, SIZE), minSize: SIZE })
            .then((window) => window.on('closed', () => resolve(last)), reject);
        });
      } finally {
        await shell.quit();
      }
    } catch {
      return print(box);
    } finally {
      rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
    }
  };
