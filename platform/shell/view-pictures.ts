// What the website looks like, as pictures: quick ones while it moves, and an exact one when it stands still.
import type { Message } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';

/** Text keeps traces of the compression until then. */
const STILL = 200;

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Pictures {
  /** In the screen's own pixels. Without a size nobody looks, and none is made. */
  show(size: Size | undefined): void;
  heard(frame: Message): void;
  end(): void;
}

export function createPictures(page: Command, draw: (data: string, type: string) => Promise<unknown>): Pictures {
  let shown: Size | undefined;
  /** The last one that counted. */
  let last = '';
  let taking = false;
  let timer: NodeJS.Timeout | undefined;
  let next: { readonly data: string; readonly type: string } | undefined;
  let drawing = false;

  /** While one is being drawn, only the newest of the others is kept. */
  async function put(data: string, type: string): Promise<void> {
    next = { data, type };
    if (drawing) return;
    drawing = true;
    while (next) {
      const { data, type } = next;
      next = undefined;
      await draw(data, type).catch(() => {});
    }
    drawing = false;
  }

  async function takeExact(): Promise<void> {
    taking = true;
    try {
      const { data } = await page('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true });
      if (shown) await put(data, 'image/png');
    } catch {
      // The page went: there is another one soon.
    } finally {
      taking = false;
    }
  }

  return {
    show(size) {
      if (size?.width === shown?.width && size?.height === shown?.height) return;
      shown = size;
      last = '';
      clearTimeout(timer);
      page('Page.stopScreencast').catch(() => {});
      if (!size) return;
      const limits = { maxWidth: size.width, maxHeight: size.height };
      page('Page.startScreencast', { format: 'jpeg', quality: 80, ...limits }).catch(() => {});
    },
    heard({ data, sessionId }) {
      page('Page.screencastFrameAck', { sessionId }).catch(() => {});
      // Taking the exact one makes the browser send two more: they would cover it, and ask for the next, for ever.
      if (!shown || taking || data === last) return;
      last = data;
      void put(data, 'image/jpeg');
      clearTimeout(timer);
      timer = setTimeout(() => void takeExact(), STILL);
    },
    end() {
      shown = undefined;
      clearTimeout(timer);
    },
  };
}
