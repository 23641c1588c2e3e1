// A question in a small window of its own, in front of the one that it is about, which takes no input meanwhile.
import { escaped } from '../../app/shared/escaped.ts';
import type { AppReply, AppRequest, Rect, Screen, Shell, ShellWindow } from './shell.ts';

export interface Box {
  readonly title: string;
  readonly text: string;
  readonly detail?: string;
  /** The first one stands out. The last one is the way out: it counts when the window is closed. */
  readonly buttons: readonly string[];
  /** The last button has the focus in place of the first: pressing Enter too soon changes nothing. */
  readonly careful?: boolean;
}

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

export function boxPage({ title, text, detail, buttons, careful }: Box): string {
  const choices = buttons.map((label, index) => `<button data-choice="${index}">${escaped(label)}</button>`).join('');
  return `<!doctype html><meta charset="utf-8"><title>${escaped(title)}</title><style>${STYLE}</style>
<section role="alertdialog" aria-labelledby="text" aria-describedby="detail">
<h1 id="text">${escaped(text)}</h1>${detail ? `<p id="detail">${escaped(detail)}</p>` : ''}<div>${choices}</div>
</section>
<script>
document.querySelector('button:${careful ? 'last' : 'first'}-child').focus({ focusVisible: ${careful === true} });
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

const centred = (screen: Screen | undefined, over: ShellWindow | undefined): Partial<Rect> => {
  const { x, y, width, height } = over?.bounds.normal ?? screen?.work ?? { x: 0, y: 0, ...SIZE };
  return { x: Math.round(x + (width - SIZE.width) / 2), y: Math.round(y + (height - SIZE.height) / 3), ...SIZE };
};

export interface Questions {
  /** Answers for the pages of questions, and only for them. */
  serve(request: Pick<AppRequest, 'url'>): AppReply | undefined;
  /** Gives the number of the chosen button. */
  ask(over: ShellWindow | undefined, box: Box): Promise<number>;
}

export function createQuestions(shell: Pick<Shell, 'handle' | 'on' | 'open' | 'screens'>): Questions {
  const pages = new Map<string, string>();
  const openQuestions = new Map<ShellWindow, (choice: unknown) => void>();
  let lastNumber = 0;
  shell.handle('choose', ({ window }, choice) => openQuestions.get(window)?.(choice));
  // Texts are of any length, and no button may lie outside the window.
  shell.handle('fit', async ({ window }, height) => {
    if (typeof height !== 'number' || !openQuestions.has(window)) return;
    const [screen] = await shell.screens();
    await window.setBounds({ height: Math.min(height, screen?.work.height ?? 600) });
  });
  return {
    serve({ url }) {
      const body = pages.get(url.pathname);
      return body === undefined ? undefined : { body, headers: { 'Content-Type': 'text/html; charset=utf-8' } };
    },
    async ask(over, box) {
      const path = `/question/${++lastNumber}`;
      const wayOut = box.buttons.length - 1;
      const { promise: buttonChosen, resolve } = Promise.withResolvers<number>();
      const answer = (choice: unknown) => resolve(typeof choice === 'number' ? choice : wayOut);
      const listeners = [shell.on('gone', () => resolve(wayOut)), over?.on('closed', () => resolve(wayOut))];
      pages.set(path, boxPage(box));
      // A window that closes in this moment has answered with that.
      await over?.takeInput(false).catch(() => {});
      let window: ShellWindow | undefined;
      try {
        window = await shell.open({
          path,
          place: ([screen]) => centred(screen, over),
          minSize: SIZE,
          ...(over ? { over } : {}),
        });
        openQuestions.set(window, answer);
        window.on('closed', () => resolve(wayOut));
        return await buttonChosen;
      } finally {
        for (const end of listeners) end?.();
        pages.delete(path);
        if (window) openQuestions.delete(window);
        await window?.close().catch(() => {});
        if (over && !over.closed) {
          await over.takeInput(true).catch(() => {});
          await over.focus().catch(() => {});
        }
      }
    },
  };
}
