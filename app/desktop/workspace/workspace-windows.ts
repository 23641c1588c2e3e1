// The website chats and the conversations in windows of their own: the same page, limited to its surface.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { UserError } from '../../shared/user-error.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import type { Surface } from '../../shared/workspace/workspace-requests.ts';
import { SMALLEST_WINDOW } from '../settings/window-bounds.ts';
import { createKeyedWindows, type KeyedWindowParts, type KeyedWindows } from '../windows/keyed-windows.ts';

export const SURFACES: readonly Surface[] = ['websites', 'inbox'];
export const isSurface = (value: unknown): value is Surface => SURFACES.includes(value as Surface);

export interface WorkspaceWindows extends KeyedWindows<Surface> {
  /** Shows something in this window, once its page is there. */
  lead(surface: Surface, target: LayerTarget): Promise<void>;
}

export function createWorkspaceWindows(parts: Omit<KeyedWindowParts<Surface>, 'size' | 'smallest'>): WorkspaceWindows {
  const loaded = new WeakSet<ShellWindow>();
  const windows = createKeyedWindows<Surface>({
    ...parts,
    onCreated(window, surface) {
      window.on('ready', () => loaded.add(window));
      parts.onCreated(window, surface);
    },
    size: { width: 1000, height: 760 },
    smallest: SMALLEST_WINDOW,
  });
  return {
    ...windows,
    async open(surface, inSight) {
      if (!isSurface(surface)) throw new UserError('Unbekannte Ansicht.');
      return windows.open(surface, inSight);
    },
    async lead(surface, target) {
      const window = windows.get(surface) ?? (await windows.open(surface));
      if (!loaded.has(window)) await new Promise<void>((done) => window.on('ready', done));
      window.send('layer-target', target);
    },
  };
}
