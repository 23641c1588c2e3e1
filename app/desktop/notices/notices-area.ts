// How the app speaks up: notifications, tones, and its place in the notification area.
import { fileURLToPath } from 'node:url';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { System } from '../../../platform/system/system.ts';
import { linkWithin } from '../../shared/addresses/share-target.ts';
import { resolve as resolveSound } from '../../shared/chat/chat-sounds.ts';
import { GLOBAL_ROOM } from '../../shared/chat/global-room.ts';
import type { NotificationTarget } from '../../shared/notices/notification-link.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import type { AppWindows } from '../windows/app-windows.ts';
import { unawaited } from '../windows/unawaited.ts';
import type { Workspace } from '../workspace/workspace-area.ts';
import { createCommunityNotice } from './community-notice.ts';
import { notificationRoute } from './notification-route.ts';
import { type NoticeText, raiseNotice } from './raise-notice.ts';
import { createTrayIcon, type TrayIcon } from './tray-icon.ts';

const ICON = fileURLToPath(new URL('../icons/icon.png', import.meta.url));
const TRAY_ICON = fileURLToPath(new URL('../icons/tray.png', import.meta.url));
const ICON_LIMIT = 100_000;

export interface NoticeParts {
  readonly config: AppSettings;
  readonly system: System;
  readonly t: Translator;
  readonly appWindows: AppWindows;
  readonly chat: Chat;
  readonly workspace: Workspace;
  isReady(): boolean;
  isQuitting(): boolean;
  openUpdates(): void;
  /** Opens a link to something in a Second Layer. */
  openLink(link: string): void;
  newVersion(): string | undefined;
  showAll(): void;
  /** Brings the main window forward with something in particular to show. */
  comeForward(): void;
  /** Brings the window with the website chats forward. */
  showChats(): void;
  push(): void;
  quit(): void;
}

export interface Notices {
  readonly tray: TrayIcon;
  /** Shows a notification that leads to `target`. Gives the way to take it back, or nothing if the desktop refused. */
  raise(text: NoticeText, target: NotificationTarget): Promise<(() => void) | undefined>;
  /** Somebody else wrote in the community chat. */
  communityMessage(): void;
  open(target: NotificationTarget): void;
  /** News in layers and conversations. Gives the way to take the notification back. */
  activity(body: string, target: NotificationTarget): () => void;
  playSound(kind: string, preview?: boolean, tone?: string): void;
}

export function createNotices(parts: NoticeParts): Notices {
  const { config, appWindows, chat, workspace } = parts;
  const { rooms, store } = chat;
  const showMain = () => unawaited(appWindows.show());

  /** A cue for a page that isn't there yet is dropped: nobody wants to hear it later. */
  function playSound(kind: string, preview = false, tone?: string): void {
    const sound = resolveSound(config, kind, tone);
    if (!parts.isReady() || !(preview || sound.enabled)) return;
    appWindows.send('sound', { id: sound.id, preview, kind: sound.kind });
  }

  const tray = createTrayIcon({
    ...parts,
    baseIcon: readRegularFile(TRAY_ICON, ICON_LIMIT),
    main: () => appWindows.main,
    isPaused: () => config.paused,
    chats: () => rooms.catalogue.size,
    unread: () => chat.unreadTotal(),
    showMain,
    openUnread() {
      // The rooms stand in the order in which they became unread. Some belong to a Second Layer, and are read there.
      const room = [...store.unread.keys()].find((id) => id === GLOBAL_ROOM || rooms.catalogue.has(id));
      if (room) {
        rooms.selectRoom(room);
        // The community chat brings its window forward by itself. The website chats may have one of their own, too.
        if (room !== GLOBAL_ROOM) parts.showChats();
      } else parts.comeForward();
      parts.push();
    },
    setPaused: (paused) => void chat.requests['toggle-pause'].run(paused, 'main'),
  });

  const open = (target: NotificationTarget) =>
    notificationRoute(target, {
      account: () => config.account?.id,
      showMain: parts.comeForward,
      setError: chat.setError,
      focusOperatorMessage: (id) => appWindows.send('operator-focus', { id }),
      openUpdates: parts.openUpdates,
      openCommunity: () => rooms.openGlobal(false),
      openConversation: (id) => workspace.openInbox(id, false),
      openNews: () => appWindows.send('layer-target', { type: 'news' }),
      openProfile: (id) => appWindows.send('layer-target', { type: 'profile', id }),
      openLayer: (...what) => parts.openLink(linkWithin(...what)),
    });

  const raise: Notices['raise'] = (text, target) =>
    raiseNotice({ system: parts.system, icon: ICON, open }, text, target);

  return {
    tray,
    playSound,
    open,
    raise,
    activity(body, target) {
      const shown = raise({ title: parts.t('Tivora · Neue Aktivität'), body: parts.t.any(body) }, target);
      return () => void shown.then((close) => close?.());
    },
    communityMessage: createCommunityNotice({
      system: parts.system,
      t: parts.t,
      icon: ICON,
      isPaused: () => config.paused,
      isReading: () => chat.isReading(GLOBAL_ROOM),
      playSound: () => playSound('global'),
      openCommunity: rooms.openGlobal,
    }),
  };
}
