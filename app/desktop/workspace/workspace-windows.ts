// The website chats and the conversations in windows of their own: the same page, limited to its surface.
import { UserError } from '../../shared/user-error.ts';
import type { Surface } from '../../shared/workspace/workspace-requests.ts';
import { SMALLEST_WINDOW } from '../settings/window-bounds.ts';
import { createKeyedWindows, type KeyedWindowParts, type KeyedWindows } from '../windows/keyed-windows.ts';

export const SURFACES: readonly Surface[] = ['websites', 'inbox'];
export const isSurface = (value: unknown): value is Surface => SURFACES.includes(value as Surface);

export type WorkspaceWindows = KeyedWindows<Surface>;

export function createWorkspaceWindows(parts: Omit<KeyedWindowParts<Surface>, 'size' | 'smallest'>): WorkspaceWindows {
  const windows = createKeyedWindows<Surface>({
    ...parts,
    size: { width: 1000, height: 760 },
    smallest: SMALLEST_WINDOW,
  });
  return {
    ...windows,
    async open(surface, inSight) {
      if (!isSurface(surface)) throw new UserError('Unbekannte Ansicht.');
      return windows.open(surface, inSight);
    },
  };
}
