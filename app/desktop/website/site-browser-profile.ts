// The view presents itself as a browser on a desk: sites then don't send their pages for small screens.
import type { Viewport, WebView } from '../../../platform/shell/view.ts';

export const MIN_DESKTOP_WIDTH = 1280;
const MOST = 32_768;

const PLATFORMS: Readonly<Record<string, string>> = {
  win32: 'Windows NT 10.0; Win64; x64',
  darwin: 'Macintosh; Intel Mac OS X 10_15_7',
};

/** Takes the version as the engine tells it, also with its name in front. */
export function desktopUserAgent(engine: string, system: string = process.platform): string | undefined {
  const version = engine.split('/').at(-1) ?? '';
  if (!/^\d+(?:\.\d+){1,3}$/.test(version)) return undefined;
  const platform = PLATFORMS[system] ?? 'X11; Linux x86_64';
  return `Mozilla/5.0 (${platform}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version} Safari/537.36`;
}

/** In a narrow place, a page is laid out for a wide one and drawn smaller. */
export function desktopViewport(width: number, height: number): Viewport | undefined {
  if (!Number.isFinite(width) || !Number.isFinite(height) || width <= 0 || height <= 0) return undefined;
  const logical = Math.max(MIN_DESKTOP_WIDTH, Math.ceil(width));
  const scale = width / logical;
  return { width: logical, height: Math.min(MOST, Math.ceil(height / scale)), scale };
}

/** Drawn smaller than this, a page's letters would be smaller than the chat's beside it. */
const READABLE = 0.9;
/** No page is made for less. */
const MIN_WIDTH = 320;

/**
 * What is drawn of a page has to be readable: where there is no room for a desk, the page is laid out for less.
 * Anyone who enlarges our window with `zoom` enlarges websites, too.
 */
export function siteViewport(width: number, height: number, zoom: number): Viewport | undefined {
  const room = width / zoom;
  const wide = desktopViewport(room, height / zoom);
  if (!wide || wide.scale >= READABLE) return wide && { ...wide, scale: wide.scale * zoom };
  const logical = Math.max(MIN_WIDTH, Math.round(room / READABLE));
  // The scale comes from the rounded width, or a strip would stay empty at the right of the page.
  const scale = width / logical;
  return { width: logical, height: Math.min(MOST, Math.ceil(height / scale)), scale };
}

export async function applyDesktopViewport(
  view: Pick<WebView, 'emulate'>,
  { width, height }: { readonly width: number; readonly height: number },
  zoom = 1,
): Promise<boolean> {
  const viewport = siteViewport(width, height, zoom);
  return viewport ? view.emulate(viewport).catch(() => false) : false;
}
