// The website chats and the conversations in windows of their own: the same page, limited to its surface.
import type { ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import type { EventName, Events } from '../../shared/requests.ts';
import { UserError } from '../../shared/user-error.ts';
import type { WorkspaceRecord } from '../../shared/workspace/workspace.ts';
import { SMALLEST_WINDOW, windowBounds } from '../settings/window-bounds.ts';
import { afterAnswer } from '../windows/after-answer.ts';
import { onNewBounds } from '../windows/on-new-bounds.ts';
import { unawaited } from '../windows/unawaited.ts';

export type Surface = 'websites' | 'inbox';
export const SURFACES: readonly Surface[] = ['websites', 'inbox'];
export const isSurface = (value: unknown): value is Surface => SURFACES.includes(value as Surface);

const SIZE = { width: 1000, height: 760 };

export interface WorkspaceWindowParts {
  create(options: WindowOptions): Promise<ShellWindow>;
  workspace(): WorkspaceRecord;
  pathOf(surface: Surface): string;
  /** Bounds have changed. */
  onChange(): void;
  /** Docking back keeps what the window showed; a user who closes it closes its chats. */
  onClosed(surface: Surface, redock: boolean): void;
  onFocus(surface: Surface): void;
  onCreated(window: ShellWindow, surface: Surface): void;
}

export interface WorkspaceWindows {
  open(surface: Surface): Promise<ShellWindow>;
  get(surface: Surface): ShellWindow | undefined;
  key(window: ShellWindow): Surface | undefined;
  close(surface: Surface, redock?: boolean): void;
  /** All of them, also those that are hidden, minimised or behind others. */
  comeForward(): Promise<void>;
  send<Name extends EventName>(event: Name, value: (surface: Surface) => Events[Name]): void;
  /** All at once, and none of them counts as closed by its user. */
  destroy(): Promise<void>;
  /** They belong to the profile before: from now on nothing that they report counts, and soon they close. */
  giveUp(): void;
  /** The browser is gone, and its windows with it. */
  forget(): void;
}

export function createWorkspaceWindows(parts: WorkspaceWindowParts): WorkspaceWindows {
  const windows = new Map<Surface, ShellWindow>();
  let opening = new Map<Surface, Promise<ShellWindow>>();
  const redocking = new Set<Surface>();
  let ending = false;

  async function create(surface: Surface): Promise<ShellWindow> {
    const wanted = opening;
    const saved = parts.workspace().windows[surface];
    const window = await parts.create({
      path: parts.pathOf(surface),
      show: false,
      minSize: SMALLEST_WINDOW,
      place: (screens) => windowBounds(saved, screens, SIZE),
    });
    // Meanwhile nobody may want it any more.
    if (wanted !== opening) {
      await window.close();
      return window;
    }
    windows.set(surface, window);
    const isOurs = () => windows.get(surface) === window;
    parts.onCreated(window, surface);
    onNewBounds(window, (bounds) => {
      if (!isOurs()) return;
      parts.workspace().windows[surface] = bounds;
      parts.onChange();
    });
    window.on('focus', () => {
      if (isOurs()) parts.onFocus(surface);
    });
    window.on('closed', () => {
      if (!isOurs()) return;
      windows.delete(surface);
      if (ending) return;
      parts.onClosed(surface, redocking.delete(surface));
    });
    if (saved?.maximized) await window.maximise();
    await window.show();
    return window;
  }

  function forget(): void {
    windows.clear();
    redocking.clear();
    opening = new Map();
  }

  return {
    async open(surface) {
      if (!isSurface(surface)) throw new UserError('Unbekannte Ansicht.');
      const there = windows.get(surface);
      if (there) {
        await there.focus();
        return there;
      }
      const wanted = opening;
      const running = wanted.get(surface) ?? create(surface).finally(() => wanted.delete(surface));
      wanted.set(surface, running);
      return running;
    },
    get: (surface) => windows.get(surface),
    key: (window) => SURFACES.find((surface) => windows.get(surface) === window),
    close(surface, redock = false) {
      const window = windows.get(surface);
      if (!window) return;
      if (redock) redocking.add(surface);
      void window.close();
    },
    async comeForward() {
      for (const window of windows.values()) await window.focus();
    },
    send(event, value) {
      for (const [surface, window] of windows) window.send(event, value(surface));
    },
    async destroy() {
      // They stay known meanwhile: a page that closes still saves its drafts.
      ending = true;
      await Promise.all([...windows.values()].map((window) => window.close()));
    },
    giveUp() {
      const old = [...windows.values()];
      forget();
      afterAnswer(() => {
        for (const window of old) unawaited(window.close());
      });
    },
    forget,
  };
}
