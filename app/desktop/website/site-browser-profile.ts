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

/** In percent: smaller nobody can read it. Where less room is left, a page is laid out for the width that it has. */
const READABLE = 60;

/** Who enlarges our window with `zoom` wants to read websites larger, too. */
export function siteViewport(width: number, height: number, zoom: number): Viewport | undefined {
  const scale = (READABLE * Math.max(1, zoom)) / 100;
  if (!(width > 0 && height > 0) || width >= MIN_DESKTOP_WIDTH * scale) return desktopViewport(width, height);
  return { width: Math.ceil(width / scale), height: Math.min(MOST, Math.ceil(height / scale)), scale };
}

export async function applyDesktopViewport(
  view: Pick<WebView, 'emulate'>,
  { width, height }: { readonly width: number; readonly height: number },
  zoom = 1,
): Promise<boolean> {
  const viewport = siteViewport(width, height, zoom);
  return viewport ? view.emulate(viewport).catch(() => false) : false;
}
