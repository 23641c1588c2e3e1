// The start from top to bottom, once everything that can fail before a window is there has stood the test.
import type { App } from './app.ts';
import { connect } from './connect.ts';
import { linksIn } from './start-options.ts';

export async function startAreas(app: App): Promise<void> {
  const { bundles, config, appWindows, entries, links, log, options, preview, settings } = app;
  // It notes whether the settings were read without the keyring, which may open at any moment.
  const { unlock } = app;
  app.account.start();
  app.layers.start();
  entries.startWithSystem(config.autoStart);
  entries.takeLinks();
  config.endedHidden = false;
  // A full disk must not keep the app from starting.
  app.save.quietly();

  let hidden = options.hidden && !settings.browserSetupPending;
  app.onSecondStart((args) => {
    if (args.includes('--quit-for-update')) return app.quit();
    // An update brings an app of its own: the old one must not be back before it.
    if (app.isQuitting()) return app.updates.state().update.status === 'installing';
    if (linksIn(args).filter(links.activate).length > 0) return;
    // A sign-in starts the app in its own time, maybe after its user has.
    if (args.includes('--hidden')) return;
    // The window may not be there yet.
    hidden = false;
    app.front.all();
  });
  // Without the rooms, the first snapshot would lack this device's pages, which would look newly added after it.
  app.chat.rooms.rebuild();
  await appWindows.open(!options.hidden);
  if (!preview) void bundles.refresh(app.fetch);
  for (const link of options.links) links.activate(link);
  if (!hidden) await appWindows.show();
  log('window-ready');
  // Only now: a window that came after the question would take the keyboard from it.
  void unlock();

  await connect(app);
  log('connections-started');
  app.updates.start();
}
