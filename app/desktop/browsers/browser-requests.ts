// What the sidebar asks of its browsers: another order, a folded group, a tab hidden or shown.
import { FAVOURITES, MANUAL } from '../../shared/browsers/browser-groups.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { tabRuleKey } from '../settings/settings-profiles.ts';
import { type HandlersOf, Refusal } from '../windows/handlers.ts';
import type { Bridge } from './bridge.ts';
import { preferences } from './browser-catalog.ts';
import type { ConnectedBrowsers } from './connected-browsers.ts';

export interface BrowserRequestParts {
  readonly config: AppSettings;
  readonly browsers: ConnectedBrowsers;
  readonly chat: Pick<Chat, 'hidden' | 'rooms' | 'link'>;
  bridge(): Bridge | undefined;
  save(): void;
  push(): void;
}

type Value = Readonly<Record<string, unknown>>;

const MOST_ORDERED = 100;
const REFUSED = { ok: false } as const;
const GONE = 'Dieser Tab ist nicht mehr geöffnet.';
const PROTECTED = 'Geschützte Konto-, Mail- und Bankbereiche bleiben immer deaktiviert.';

export function createBrowserRequests(parts: BrowserRequestParts): HandlersOf<'browser-view' | 'tab-visibility'> {
  const { config, browsers, chat, save } = parts;
  const record = (value: unknown) => (isRecord(value) ? value : new Refusal(REFUSED));

  /** False when the value fits no group of this moment. */
  function changeView({ order, id, collapsed }: Value): boolean {
    const live = [FAVOURITES, ...browsers.groups.map((group) => group.id)];
    const view = preferences(config.browserView);
    if (Array.isArray(order)) {
      const isPermutation = order.length === live.length && live.every((each) => order.includes(each));
      if (!isPermutation) return false;
      // Browsers that aren't connected now keep their places, behind the others.
      const absent = view.order.filter((each) => !live.includes(each));
      view.order = [...order, ...absent].slice(0, MOST_ORDERED);
    } else if (typeof collapsed === 'boolean' && typeof id === 'string' && live.includes(id)) {
      if (collapsed) view.collapsed[id] = true;
      else delete view.collapsed[id];
    } else return false;
    config.browserView = view;
    return true;
  }

  function remember(browser: string, url: string, visible: boolean): void {
    const rule = tabRuleKey(browser, url);
    if (!rule) return;
    if (visible) delete config.tabRules[rule];
    else config.tabRules[rule] = false;
  }

  async function setVisibility({ browserId, tabId, visible }: Value) {
    const row = browsers.row(browserId, tabId);
    if (row?.privacyRestricted) return { ok: false, error: PROTECTED } as const;
    if (!row || typeof visible !== 'boolean') return { ok: false, error: GONE } as const;
    const browser = String(browserId);
    const apply = () => {
      save();
      chat.rooms.rebuild();
      chat.link.sync(true);
    };
    if (visible && row.permanentHidden) {
      chat.hidden().set(row.url, false);
      config.hiddenPages = chat.hidden().list();
    }
    remember(browser, row.url, visible);
    if (browser === MANUAL) {
      const page = chat.rooms.manualPages.get(String(row.id));
      if (page) page.visible = visible;
      config.manualPages = [...chat.rooms.manualPages.values()];
      apply();
      return { ok: true } as const;
    }
    browsers.choose(browser, row.id, visible);
    apply();
    // The tab behind such a row is private: its browser keeps it to itself, whatever the app shows of its site.
    if (row.publicHomeProjection) return { ok: true, browserSynced: false, publicHomeOnly: true } as const;
    const controls = browsers.groups.find(({ id }) => id === browser)?.controls === true;
    const bridge = controls ? parts.bridge() : undefined;
    const ask = bridge && (() => bridge.setTabVisibility(browser, row.id, visible));
    return { ok: true, browserSynced: ask ? await browsers.carryOut(browser, row.id, ask) : false } as const;
  }

  return {
    'browser-view': {
      check: record,
      run(value) {
        if (!changeView(value as Value)) return REFUSED;
        save();
        browsers.refresh();
        parts.push();
        return { ok: true };
      },
    },
    'tab-visibility': { check: record, run: (value) => setVisibility(value as Value) },
  };
}
