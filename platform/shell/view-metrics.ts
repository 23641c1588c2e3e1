// How large the website's browser draws its page.
import type { Message } from './devtools-pipe.ts';
import type { Viewport } from './view.ts';
import type { Size } from './view-pictures.ts';

export interface PageMetrics {
  /** How large the page is in the window, against the size for which it is laid out. */
  readonly scale: number;
  /** What `Emulation.setVisibleSize` takes. */
  readonly visible: Size;
  /** What `Emulation.setDeviceMetricsOverride` takes. */
  readonly device: Message;
  /** How large the browser draws the page, against the same size. It counts the mouse's place like that. */
  readonly enlargement: number;
}

/**
 * `screenScale` belongs to the screen on which our window is, `browserScale` to the one for which the browser was started.
 *
 * The browser takes an exact picture at the page's own sharpness. Drawn like that all the time, the page doesn't change for
 * it, and its moving pictures have the same size.
 */
export function pageMetrics(
  { width, height, scale }: Viewport,
  screenScale: number,
  browserScale: number,
): PageMetrics {
  const enlargement = (scale * screenScale) / browserScale;
  // Rounds exactly as the browser does: with one pixel more, each exact picture would change the page, and so ask for
  // the next one.
  const drawnLength = (length: number) => Math.floor(Math.fround(length * Math.fround(enlargement)));
  return {
    scale,
    enlargement,
    visible: { width: drawnLength(width), height: drawnLength(height) },
    device: {
      width,
      height,
      screenWidth: width,
      screenHeight: height,
      deviceScaleFactor: scale * screenScale,
      scale: enlargement,
      dontSetVisibleSize: true,
      mobile: false,
    },
  };
}
