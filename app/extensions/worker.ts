// The extension's worker. The browser stops it when it is idle and starts it again for any event, from the top:
// whatever must last is in storage, and every listener is there before the first wait.
import type { UntrustedMessage } from '../shared/browsers/extension-messages.ts';
import { isRecord } from '../shared/is-record.ts';
import type { BrowserApi, Sender } from './browser-api.ts';
import { buildOf } from './builds.ts';
import { createConnection } from './connection.ts';
import { type Environment, realEnvironment } from './environment.ts';
import { createHiddenTabs } from './hidden-tabs.ts';
import { createI18n } from './i18n.ts';
import { createIdentity } from './identity.ts';
import { newLink } from './link.ts';
import { createPlugin } from './plugin.ts';
import { createProtocol } from './protocol.ts';
import { createStatus } from './status.ts';
import { createTabs } from './tabs.ts';
import type { WorkerRequest } from './worker-requests.ts';

/** Versions that shared tabs before there was a first choice to make. */
const BEFORE_FIRST_CHOICE = /^0\.(?:(?:\d|[12]\d|3[0-7])\.\d+|38\.(?:\d|1[0-4]))(?:\.|$)/;

export function createWorker(api: BrowserApi, address: string, environment: Environment = realEnvironment) {
  const build = buildOf(api);
  const link = newLink();
  const i18n = createI18n(api);
  const protocol = createProtocol(i18n.t);
  const identity = createIdentity(api);
  const hidden = createHiddenTabs(api);
  const { write: status, correct } = createStatus(api, i18n, link);
  const shared = { api, build, link, hidden, identity, protocol, status, plugin: () => features.plugin };
  const tabs = createTabs(shared, environment);
  const connection = createConnection({ ...shared, address, tabs }, environment);
  const features = createPlugin({ ...shared, i18n, tabs, resume: connection.resume }, environment);

  api.alarms.create('reconnect', { periodInMinutes: 0.5 });
  api.alarms.onAlarm.addListener(() => connection.check());

  api.storage.onChanged.addListener((changes, area) => {
    if (area !== 'local') return;
    if (changes.followEnabled) {
      link.followEnabled = changes.followEnabled.newValue !== false;
      tabs.outdated();
    }
    if (changes.browserLabel || changes.detectedBrowser) void identity.identify().then(tabs.snapshot);
    if (build.restartedBy.some((key) => changes[key])) connection.restart();
  });

  api.runtime.onStartup.addListener(() => {
    void hidden.forget().finally(connection.restart);
  });

  api.runtime.onInstalled.addListener(({ reason, previousVersion = '' }) => {
    if (!build.asksFirst || reason !== 'update' || !BEFORE_FIRST_CHOICE.test(previousVersion)) return;
    void api.storage.local.get(['grantSetupComplete']).then(async ({ grantSetupComplete }) => {
      if (grantSetupComplete === undefined) await api.storage.local.set({ grantSetupComplete: true });
    });
  });

  /** Answers our own pages alone. */
  async function answer(message: UntrustedMessage<WorkerRequest>, sender: Sender): Promise<object | undefined> {
    switch (message.type) {
      case 'wake':
        // The popup shows what storage says, so that has to be true first.
        await Promise.all([corrected, link.settings.promise]);
        await connection.resume();
        return { ok: true };
      case 'pair':
        connection.restart();
        return { ok: true };
      case 'brave':
        if (sender.tab) return { ok: false };
        await api.storage.local.set({ detectedBrowser: 'Brave' });
        return { ok: true };
      case 'visibility':
        await link.settings.promise;
        return { ok: await tabs.setVisibility(message.tabId, message.visible) };
      case 'site-activity':
      case 'open-target':
      case 'open-web-app':
      case 'plugin-package':
        return features.answer(message);
      default:
        return protocol.failure('invalid-request');
    }
  }

  api.runtime.onMessage.addListener((message, sender, reply) => {
    if (sender.id !== api.runtime.id || !isRecord(message)) return undefined;
    const isOwnPage = sender.url?.startsWith(api.runtime.getURL('')) ?? false;
    const isWebApp = message.type === 'web-app';
    if (!isOwnPage && !isWebApp) return undefined;
    if (!protocol.compatible(message.protocolVersion)) {
      reply({ ...protocol.failure('unsupported-protocol'), available: false });
    } else if (isWebApp) features.answerPage(sender, message).then(reply, () => reply(undefined));
    else answer(message as UntrustedMessage<WorkerRequest>, sender).then(reply, () => reply({ ok: false }));
    return true;
  });

  const corrected = correct().catch(() => undefined);
  void connection.connect();
  return { resume: connection.resume, protocol, plugin: features.plugin };
}
