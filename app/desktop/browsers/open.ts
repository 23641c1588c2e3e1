import { join } from 'node:path';
import { copyFolder } from '../../../platform/files/copy.ts';
import { BRIDGE_PORT } from '../../shared/build-settings.ts';
import { resolveLanguage } from '../../shared/texts/language.ts';
import type { App } from '../startup/app.ts';
import { unawaited } from '../windows/unawaited.ts';
import { type Browsers, createBrowsers } from './browsers-area.ts';
import { register } from './native-registration.ts';

export function openBrowsers(app: App): Browsers {
  const { account, config, dataDir, log, options, preview, program, system } = app;
  // A browser that loads the extension unpacked finds it at the same place after every update of the app.
  const extensions = join(dataDir, 'Browser-Erweiterungen');
  copyFolder(program.extensions, extensions).catch(() => log('extension-copy-failed'));
  if (!preview) {
    try {
      register(program, dataDir, system.identities);
    } catch {
      // Browsers can still be paired by hand.
      log('browser-bootstrap-unavailable');
    }
  }
  const browsers = createBrowsers({
    config,
    dataDir,
    fetch: app.fetch,
    setupPending: app.settings.browserSetupPending,
    system,
    extensions,
    language: () => resolveLanguage(app.language.preferred(), app.systemLanguage),
    version: program.version,
    port: preview ? 0 : (options.bridgePort ?? BRIDGE_PORT),
    chat: app.chat,
    workspace: () => app.workspace,
    webLogin: account.webLogin,
    presenceVisible: () => app.layers.presenceVisible(),
    isQuitting: app.isQuitting,
    async isWriting() {
      const turn = app.turns.take();
      if (config.workspace.detached.websites === true && app.turns.isInUse('websites')) return true;
      // A website may take its time to answer, and somebody may begin to write meanwhile.
      return (await app.website.isWrittenInView()) || app.turns.hasWritten(turn);
    },
    show(pane) {
      if (pane === 'websites') return app.front.chats();
      app.appWindows.send('show-pane', pane);
      // Beside the Second Layer, the window may still go along to the page's chat.
      unawaited(app.appWindows.show());
    },
    save: app.save,
    push: app.push,
  });
  app.shutdown.add('browsers', browsers.stop);
  return browsers;
}
