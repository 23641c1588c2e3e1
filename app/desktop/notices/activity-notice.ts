// One notice for what is new in layers and conversations: the latest takes the place of the one before.
import type { System } from '../../../platform/system/system.ts';
import type { NotificationTarget } from '../../shared/notices/notification-link.ts';
import { notificationOptions } from './notification-options.ts';

export interface ActivityNoticeParts {
  readonly system: Pick<System, 'platform' | 'notify'>;
  readonly icon: string;
  open(target: NotificationTarget): void;
}

/** Gives the way to take it back, also while the desktop is still about to show it. */
export function showActivity(
  parts: ActivityNoticeParts,
  text: { readonly title: string; readonly body: string },
  target: NotificationTarget,
): () => void {
  const { system, icon } = parts;
  const options = notificationOptions({ ...text, icon }, target, system.platform);
  const shown = system.notify({ ...options, onClick: () => parts.open(target) }).catch(() => undefined);
  return () => void shown.then((close) => close?.());
}
