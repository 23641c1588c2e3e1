// "tivora:" links from the command line, a second start, the system or a notification.

import { parseTarget } from '../../shared/addresses/share-target.ts';
import { type NotificationTarget, parseNotificationLink } from '../../shared/notices/notification-link.ts';
import type { App } from './app.ts';

const MOST_WAITING = 32;
/** How often links look whether a sign-in is over, in milliseconds. */
const PAUSE = 500;

export interface Links {
  /** True when the link is one of ours: handled, or kept until the page is ready. */
  activate(link: string): boolean;
  /** Handles everything that waited for the page, in the order in which it came. */
  replay(): void;
  /** To be called before the page goes with what shared links have led to: the next one opens that, if it still stands there. */
  openAgain(): void;
}

export interface LinkTargets {
  isReady(): boolean;
  openNotification(target: NotificationTarget): void;
  openShared(link: string): boolean;
  /** Somebody has turned to another page since the last shared link was opened. */
  hasTurned(): boolean;
}

export function openLinks(app: App): Links {
  /** What the last link has opened came before this turn. */
  let turn = 0;
  const links = createLinks({
    isReady() {
      const { main, isLeaving } = app.appWindows;
      return app.readiness.ready && main !== undefined && !isLeaving(main);
    },
    openNotification: (target) => app.notices.open(target),
    openShared(link) {
      const isOpened = app.layers.acceptLink(link);
      turn = app.turns.take();
      return isOpened;
    },
    hasTurned: () => app.layers.embedded.isLate(turn) || app.layers.embedded.hasLeft(),
  });
  function replay(): void {
    // Whoever opens their keyring to sign in by hand gets two new pages, and the first one goes at once.
    if (app.account.busy()) app.clock.after(PAUSE, replay);
    else links.replay();
  }
  return { ...links, replay };
}

export function createLinks(targets: LinkTargets): Links {
  let pendingLinks: string[] = [];
  let openedLinks: string[] = [];
  const activate = (link: string): boolean => {
    const notification = parseNotificationLink(link);
    if (!notification && !parseTarget(link)) return false;
    if (!targets.isReady()) {
      if (pendingLinks.length < MOST_WAITING) pendingLinks.push(link);
      return true;
    }
    if (notification) {
      targets.openNotification(notification);
      return true;
    }
    openedLinks = [...openedLinks, link].slice(-MOST_WAITING);
    return targets.openShared(link);
  };
  return {
    activate,
    replay() {
      const links = pendingLinks;
      pendingLinks = [];
      for (const link of links) activate(link);
    },
    openAgain() {
      if (!targets.hasTurned()) pendingLinks.unshift(...openedLinks);
      openedLinks = [];
    },
  };
}
