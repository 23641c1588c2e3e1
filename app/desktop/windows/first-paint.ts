// The first paint: before a window's scripts run, it has its own colours already, its hidden parts are hidden, and the
// others have their sizes.
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { isRecord } from '../../shared/is-record.ts';
import { createFrameLayout, PANES } from '../../shared/workspace/frame-layout.ts';
import { readSettings } from '../settings/settings-store.ts';

/** Tells the background of a window before there is a document, and before the settings are opened. */
export function likesDark(dataDir: string): boolean {
  try {
    const { rendererPrefs } = readSettings(join(dataDir, 'settings.json'));
    return isRecord(rendererPrefs) && rendererPrefs['color-theme'] === 'dark';
  } catch {
    // The start itself tells what is wrong with the settings.
    return false;
  }
}

type Look = Readonly<Record<string, string>>;

export interface FirstPaint {
  readonly document: string;
  /** What the document's own policy has to allow. */
  readonly styles: string;
}

/** Nobody knows yet how large the window's page will be: the scripts fit the sizes into it. */
const ROOMY = { width: 2000, height: 1200 };

export function firstPaint(markup: string, surface: string | null, look: Look): FirstPaint {
  const shownSurface = /^(?:websites|inbox)$/.exec(surface ?? '')?.[0] ?? 'main';
  const store = { getItem: (key: string) => look[key] ?? null, setItem: async () => {} };
  const layout = createFrameLayout(store, () => ROOMY);
  const sizes = `:root{${PANES.map((pane) => `--frame-${pane}:${layout.size(pane)}px`).join(';')}}`;
  // Only the main window has a menu that brings them back.
  const hidden = PANES.filter((pane) => shownSurface === 'main' && layout.isHidden(pane)).map(
    (pane) => ` hide-${pane}`,
  );
  return {
    document: markup
      .replace('data-theme="light"', `data-theme="${look['color-theme'] === 'dark' ? 'dark' : 'light'}"`)
      .replace('</head>', `<style>${sizes}</style>$&`)
      .replace('<body class="window"', `<body class="window${hidden.join('')}" data-window-surface="${shownSurface}"`),
    styles: `'sha256-${createHash('sha256').update(sizes).digest('base64')}'`,
  };
}
