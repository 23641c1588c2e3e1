// A notification of the system that leads somewhere, also when the app has ended meanwhile.
import type { System } from '../../../platform/system/system.ts';
import type { NotificationTarget } from '../../shared/notices/notification-link.ts';
import { notificationOptions } from './notification-options.ts';

export interface RaiseNoticeParts {
  readonly system: Pick<System, 'platform' | 'notify'>;
  readonly icon: string;
  open(target: NotificationTarget): void;
}

export interface NoticeText {
  readonly title: string;
  readonly body: string;
}

/** Gives the way to take it back, or nothing when the desktop didn't take it. */
export function raiseNotice(
  { system, icon, open }: RaiseNoticeParts,
  text: NoticeText,
  target: NotificationTarget,
): Promise<(() => void) | undefined> {
  const options = notificationOptions({ ...text, icon }, target, system.platform);
  return system.notify({ ...options, onClick: () => open(target) }).catch(() => undefined);
}
