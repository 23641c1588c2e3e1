// "tivora:" links from the command line, a second start, the system or a notification.

import { parseTarget } from '../../shared/addresses/share-target.ts';
import { type NotificationTarget, parseNotificationLink } from '../../shared/notices/notification-link.ts';
import type { App } from './app.ts';

const MOST_WAITING = 32;

export interface Links {
  /** True when the link is one of ours: handled, or kept until the page is ready. */
  activate(link: string): boolean;
  /** Handles everything that waited for the page, in the order in which it came. */
  replay(): void;
}

export interface LinkTargets {
  isReady(): boolean;
  openNotification(target: NotificationTarget): void;
  openShared(link: string): boolean;
}

export function openLinks(app: App): Links {
  return createLinks({
    isReady: () => app.readiness.ready,
    openNotification: (target) => app.notices.open(target),
    openShared: (link) => app.layers.acceptLink(link),
  });
}

export function createLinks(targets: LinkTargets): Links {
  let pendingLinks: string[] = [];
  const wait = (link: string) => {
    if (pendingLinks.length < MOST_WAITING) pendingLinks.push(link);
    return true;
  };
  const activate = (link: string): boolean => {
    const notification = parseNotificationLink(link);
    if (notification) {
      if (!targets.isReady()) return wait(link);
      targets.openNotification(notification);
      return true;
    }
    if (!parseTarget(link)) return false;
    return targets.isReady() ? targets.openShared(link) : wait(link);
  };
  return {
    activate,
    replay() {
      const links = pendingLinks;
      pendingLinks = [];
      for (const link of links) activate(link);
    },
  };
}
