import type { App } from '../startup/app.ts';
import { createNotices, type Notices } from './notices-area.ts';

export function openNotices(app: App): Notices {
  const { chat, config, appWindows, isQuitting, push, quit, system, t, updates, workspace } = app;
  const notices = createNotices({
    config,
    system,
    t,
    appWindows,
    chat,
    workspace,
    isReady: () => app.readiness.ready,
    isQuitting,
    openUpdates: updates.openView,
    openLink: (link) => void app.layers.acceptLink(link),
    newVersion: updates.newVersion,
    showAll: app.front.all,
    comeForward: app.front.main,
    showChats: app.front.chats,
    push,
    quit,
  });
  app.shutdown.add('tray', notices.tray.destroy);
  return notices;
}
