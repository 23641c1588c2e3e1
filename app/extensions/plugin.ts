// Everything that the extension does beyond telling the app of its tabs: hints on pages, the web app, and quotes.
import type { SanitizedTab } from '../shared/addresses/tab-sanitizer.ts';
import type { FromApp, TabFocus, UntrustedMessage } from '../shared/browsers/extension-messages.ts';
import type { BrowserApi, Changes, Sender } from './browser-api.ts';
import type { Build } from './builds.ts';
import type { Environment } from './environment.ts';
import type { HiddenTabs } from './hidden-tabs.ts';
import { createHints } from './hints/hints.ts';
import type { Owner } from './hints/policies.ts';
import type { I18n } from './i18n.ts';
import type { Identity } from './identity.ts';
import type { Link } from './link.ts';
import { createOpenPages } from './open-pages.ts';
import type { Protocol } from './protocol.ts';
import { createQuoteMenu } from './quotes/quote-menu.ts';
import { createSwitches } from './switches.ts';
import type { Tabs } from './tabs.ts';
import { createAskApp } from './web-app/ask-app.ts';
import { createPageRequests } from './web-app/page-requests.ts';
import { createRepair } from './web-app/repair.ts';
import { createWebTabs } from './web-app/web-tabs.ts';
import type { WorkerRequest } from './worker-requests.ts';

export interface PluginParts {
  readonly api: BrowserApi;
  readonly build: Build;
  readonly link: Link;
  readonly hidden: HiddenTabs;
  readonly identity: Identity;
  readonly i18n: I18n;
  readonly protocol: Protocol;
  readonly tabs: Tabs;
  resume(): Promise<void>;
}

type Of<Type extends string, Message> = Extract<Message, { readonly type: Type }>;
type FromPopup = Of<
  'site-activity' | 'open-target' | 'open-web-app' | 'plugin-package',
  UntrustedMessage<WorkerRequest>
>;

/** What the connection to the app, and the tabs, know of these features. */
export interface Plugin {
  /** Comes when it is known what the user allows. */
  ready(): Promise<void>;
  /** The web app may see this browser. */
  webAllowed(): boolean;
  /** A page of the web app wants to hear of the tabs, whether the app is there or not. */
  snapshotReady(): boolean;
  publish(tabs: readonly SanitizedTab[], focus: TabFocus | null): Promise<void>;
  /** Something happened in the browser. */
  schedule(): void;
  setPolicy(owner: Owner, allowed: unknown): Promise<void>;
  /** Tells the app whether a page of the web app wants to see the other browsers. */
  hubSubscribe(): void;
  hubMessage(message: Of<'browser-hub' | 'web-login-result' | 'web-control-result', UntrustedMessage<FromApp>>): void;
  targetResult(message: Of<'open-target-result', UntrustedMessage<FromApp>>): void;
  /** Ends all that the web app sees. */
  disconnect(): Promise<void>;
}

const HINTS_ALARM = 'site-activity';

export function createPlugin(parts: PluginParts, environment: Environment) {
  const { api, build, link, hidden, i18n, protocol, tabs } = parts;
  const switches = createSwitches(api, build);
  const { ask, answered } = createAskApp(link, environment);
  const pages = createWebTabs({ ...parts, switches, gone: (page) => void setPolicy(page, null) });
  const hints = createHints({ ...parts, switches, clean: tabs.clean, called: pages.alert }, environment);
  const { publicTab, setPolicy } = hints;
  const open = createOpenPages({ api, build, i18n, protocol, ask, clean: tabs.clean, publicTab }, environment);
  const quotes = createQuoteMenu({ api, i18n, switches, hidden, known: link.settings.promise, open });
  const repair = createRepair(api, protocol, switches);
  const pageRequests = createPageRequests({ ...parts, switches, pages, ask, setPolicy }, environment);

  async function disconnect(): Promise<void> {
    const gone = await pages.disconnect();
    hints.startOver();
    for (const page of gone) await setPolicy(page, null);
  }

  async function react(changes: Changes): Promise<void> {
    const became = (on: boolean, ...keys: readonly string[]) =>
      keys.some((key) => changes[key] && (changes[key].newValue === true) === on);
    const ready = switches.changed(changes);
    if (became(false, 'enabled', 'webEnabled')) await disconnect();
    await ready;
    if (became(true, 'grantSetupComplete', 'enabled', 'webEnabled')) void repair();
    tabs.schedule();
    quotes.update();
    await hints.switched();
  }

  api.storage.onChanged.addListener((changes, area) => {
    if (area !== 'local') return;
    if (changes.hiddenTabIds) hints.changed();
    if (switches.concerns(changes)) void react(changes);
  });
  api.permissions.onRemoved.addListener(() => void react({}));
  api.permissions.onAdded.addListener(({ origins = [] }) => {
    if (origins.length > 0) void repair();
    void react({});
  });
  api.tabs.onUpdated.addListener((id, { url }) => {
    if (url === undefined || protocol.officialURL(url)) return;
    pages.leave(id);
    void setPolicy(id, null);
  });
  api.tabs.onRemoved.addListener((id) => {
    pages.leave(id);
    void setPolicy(id, null);
  });
  api.runtime.onInstalled.addListener(({ reason }) => {
    if (reason === 'install') void open.guide();
    void repair();
  });
  api.runtime.onUpdateAvailable.addListener(() => api.runtime.reload());
  api.alarms.create(HINTS_ALARM, { periodInMinutes: 0.5 });
  api.alarms.onAlarm.addListener(({ name }) => {
    if (name === HINTS_ALARM) void hints.check();
  });
  void repair();

  const plugin: Plugin = {
    ready: switches.ready,
    webAllowed: () => switches.now().web,
    snapshotReady: pages.isListening,
    publish: pages.publish,
    schedule: hints.schedule,
    setPolicy,
    hubSubscribe: () => pages.subscribe(),
    hubMessage(message) {
      if (message.type === 'browser-hub') pages.hear(message.browsers);
      else if (message.type === 'web-login-result' || message.type === 'web-control-result') answered(message);
    },
    targetResult: answered,
    disconnect,
  };

  return {
    plugin,
    /** Does what the popup wants. */
    async answer(request: FromPopup): Promise<object | undefined> {
      switch (request.type) {
        case 'site-activity':
          return hints.siteActivity();
        case 'open-target': {
          const { view, section } = request;
          if (view !== 'layer' && view !== 'chat') return undefined;
          return open.target(view, section).catch(() => protocol.failure('invalid-request'));
        }
        case 'open-web-app':
          // Somebody who opens the web app from the popup wants to see their tabs in it.
          if (!build.asksFirst) await api.storage.local.set({ webEnabled: true });
          await open.webApp();
          return { ok: true };
        case 'plugin-package': {
          // What a store installed, it alone brings up to date.
          const isFromStore = api.runtime.getManifest().update_url !== undefined;
          if (isFromStore) return { ...protocol.failure('store-managed'), error: i18n.t('storeManagedUpdates') };
          return (await ask({ type: 'plugin-package', platform: build.platform })) ?? { ok: false };
        }
      }
    },
    /** Does what a page of the web app wants; nothing for any other sender. */
    async answerPage(sender: Sender, fields: Readonly<Record<string, unknown>>): Promise<object | undefined> {
      const page = pageRequests.pageOf(sender);
      return page === undefined ? undefined : pageRequests.answer(page, fields);
    },
  };
}
