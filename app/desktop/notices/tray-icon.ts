// The app's place in the notification area: what is new, and a menu for the most needed.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { System, TrayMenuItem } from '../../../platform/system/system.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { createUnreadIndicator } from './unread-icon.ts';

export interface TrayParts {
  readonly system: Pick<System, 'tray'>;
  readonly t: Translator;
  readonly baseIcon: Uint8Array;
  isQuitting(): boolean;
  main(): ShellWindow | undefined;
  isPaused(): boolean;
  chats(): number;
  unread(): number;
  /** The display version of an update that is known. */
  newVersion(): string | undefined;
  /** Every window of the app comes forward. */
  showAll(): void;
  showMain(): void;
  openUpdates(): void;
  openUnread(): void;
  setPaused(paused: boolean): void;
  quit(): void;
}

export interface TrayIcon {
  /** Only with an icon that can be clicked may the last window be hidden. */
  readonly standing: boolean;
  update(): void;
  /** Shows a notification at the icon. False when there is no icon. */
  balloon(text: { readonly title: string; readonly body: string }): boolean;
  destroy(): void;
}

export function createTrayIcon(parts: TrayParts): TrayIcon {
  const { t } = parts;
  const tray = parts.system.tray({
    icon: parts.baseIcon,
    tooltip: 'Tivora',
    onClick: parts.showAll,
    onDoubleClick: parts.showAll,
    onBalloonClick: parts.openUpdates,
  });
  const indicate = tray && createUnreadIndicator({ tray, window: parts.main, baseIcon: parts.baseIcon, t });

  function menu(unread: number): TrayMenuItem[] {
    const version = parts.newVersion();
    const paused = parts.isPaused();
    return [
      { label: t('Tivora öffnen'), run: parts.showMain },
      {
        label: version ? t('Update auf {version} öffnen', { version }) : t('Nach Updates suchen'),
        run: parts.openUpdates,
      },
      {
        label: unread === 1 ? t('1 ungelesene Nachricht') : t('{count} ungelesene Nachrichten', { count: unread }),
        enabled: unread > 0,
        run: parts.openUnread,
      },
      { label: paused ? t('Chats fortsetzen') : t('Alle Chats pausieren'), run: () => parts.setPaused(!paused) },
      {},
      { label: t('Beenden'), run: parts.quit },
    ];
  }

  return {
    get standing() {
      return tray?.standing === true;
    },
    update() {
      if (!tray || !indicate || parts.isQuitting()) return;
      const unread = parts.unread();
      indicate(unread);
      const open = parts.chats();
      const chats = parts.isPaused() ? t('pausiert') : open === 1 ? t('1 Chat') : t('{count} Chats', { count: open });
      const news = unread > 0 ? ` · ${t('{count} ungelesen', { count: unread })}` : '';
      tray.setTooltip(`Tivora · ${chats}${news}`);
      tray.setMenu(menu(unread));
    },
    balloon: (text) => !parts.isQuitting() && tray?.balloon(text) === true,
    destroy: () => tray?.destroy(),
  };
}
