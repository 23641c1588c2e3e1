// Somebody wrote to everybody: a notification for users who aren't reading, a tone for those who haven't paused.
import type { System } from '../../../platform/system/system.ts';
import { throttle } from '../../../platform/time/throttle.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { notificationOptions } from './notification-options.ts';

/** In milliseconds. Each notification starts a program, and all of them say the same. */
const NOTIFICATION_INTERVAL = 2000;

export interface CommunityNoticeParts {
  readonly system: Pick<System, 'platform' | 'notify'>;
  readonly icon: string;
  readonly t: Translator;
  isPaused(): boolean;
  isReading(): boolean;
  playSound(): void;
  /** Opens the chat as the user would or, when `automatic`, only where it disturbs nothing. */
  openCommunity(automatic: boolean): void;
}

export function createCommunityNotice(parts: CommunityNoticeParts): () => void {
  const { t } = parts;
  let close = () => {};
  let latest = 0;

  async function show(): Promise<void> {
    const noticeNumber = ++latest;
    close();
    close = () => {};
    const text = { title: t('Tivora · Alle Chats'), body: t('Neue Nachricht im gemeinsamen Community-Chat.') };
    const options = notificationOptions({ ...text, icon: parts.icon }, { type: 'global' }, parts.system.platform);
    const taken = await parts.system
      .notify({ ...options, onClick: () => parts.openCommunity(false) })
      .catch(() => undefined);
    // One notification for the chat is enough, whatever order the desktop answers in.
    if (noticeNumber === latest) close = taken ?? close;
    else taken?.();
  }

  const raise = throttle(
    () => {
      // A moment later the user may have come to read.
      if (!parts.isPaused() && !parts.isReading()) void show();
    },
    () => NOTIFICATION_INTERVAL,
  );

  return () => {
    if (parts.isPaused()) return;
    if (!parts.isReading()) raise();
    parts.playSound();
    parts.openCommunity(true);
  };
}
