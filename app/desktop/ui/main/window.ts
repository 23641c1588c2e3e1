// The whole window, drawn from the latest snapshot.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { CursorWish } from '../../../page/kit/cursor.ts';
import { label } from '../../../page/kit/label.ts';
import { rovingFocus } from '../../../page/kit/roving-focus.ts';
import { showTooltips } from '../../../page/kit/tooltips.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { takeInstallerChoice } from '../browsers/setup-dialog.ts';
import { createConversationTabs } from '../chat/conversation-tabs.ts';
import { type Conversations, createConversations } from '../conversations/conversations.ts';
import { createDashboard, type Dashboard, legalLinks } from '../dashboard/dashboard.ts';
import { createDock, type Dock } from '../dock/dock.ts';
import type { Surface } from '../dock/dock-state.ts';
import { talk } from '../dock/inbox-pane.ts';
import { createFrame, type Frame } from '../frame/frame.ts';
import { onAddressKey } from '../ground/address-keys.ts';
import { errorBanner, pauseBanner } from '../ground/banners.ts';
import { listen } from '../ground/bridge.ts';
import { useAddressBar } from '../ground/current-bar.ts';
import { openRepair, openUpdates, showSavedDrafts } from '../ground/dialogues.ts';
import type { Preferences } from '../ground/preferences.ts';
import { appState, onState } from '../ground/state.ts';
import { showTheme } from '../ground/theme.ts';
import { type BrowserList, createBrowserList } from '../pages/browser-list.ts';
import { followBrowser, stayOnPress } from '../pages/follow-browser.ts';
import type { OpenedPages } from '../pages/open-saved-pages.ts';
import { openPairing, updatePairing } from '../pages/pairing-dialog.ts';
import { createSavedPagesApi, type SavedPagesApi } from '../pages/saved-pages-api.ts';
import { followFriends } from '../people/online-friends.ts';
import { openGuide } from '../support/open-guide.ts';
import { showRestartBanner } from '../updates/restart-banner.ts';
import { createAddressBar } from '../website/address-bar.ts';
import { addressForm, writeAddress } from '../website/address-view.ts';
import { selectByPane } from './select-by-pane.ts';
import { sidebar } from './sidebar.ts';
import { showOpenTabs, tabRows } from './tab-rows.ts';
import { toolBar, topBar } from './top-bar.ts';

export interface MainWindow {
  readonly dock: Dock;
  readonly frame: Frame;
  readonly dashboard: Dashboard;
  readonly talks: Conversations;
  /** Only the main window lists pages. */
  readonly list?: BrowserList | undefined;
  readonly savedPages?: SavedPagesApi | undefined;
}

/** The titles tell the windows apart in the task bar, and for people who only hear them. */
const titles = ({ capabilities }: AppState): Readonly<Record<Surface, string>> => ({
  main: `${capabilities.platform === 'web' ? 'Web' : 'App'} Tivora · ${t('Gespräche zu jeder Seite')}`,
  websites: `Tivora · ${t('Webseiten-Chats')}`,
  inbox: `Tivora · ${t('Persönlich & Gruppen')}`,
});

/** Shows or hides the numbers. A low window begins without them: its room belongs to the messages. */
function unfoldNumbers({ currentTarget }: Event): void {
  const shown = document.body.classList.toggle('with-numbers');
  (currentTarget as HTMLButtonElement).ariaExpanded = String(shown);
}

export function openWindow(preferences: Preferences, surface: Surface, saved?: OpenedPages): MainWindow {
  selectByPane();
  const frame = createFrame(preferences, surface === 'main');
  const talks = createConversations({
    surface,
    preferences,
    tabs: () => conversations,
    reveal() {
      frame.closeDrawer();
      dock.restore('inbox');
    },
    revealList() {
      frame.show('right', true);
      frame.enterDrawer();
    },
    redraw: draw,
  });
  const dock = createDock(surface, preferences, draw, talks);
  const address = surface === 'main' ? createAddressBar(dock, dock.site, draw) : undefined;
  if (address) {
    useAddressBar(address);
    onAddressKey(writeAddress);
    listen('write-address', writeAddress);
  } else onAddressKey();
  const showChosenPage = (wish: CursorWish) => {
    frame.closeDrawer();
    for (const kind of ['layer', 'websites'] as const) dock.restore(kind);
    dock.reader.asked('page', wish);
  };
  const savedPagesApi = saved && createSavedPagesApi(saved, showChosenPage);
  const list =
    savedPagesApi &&
    createBrowserList({
      dock,
      pages: savedPagesApi.pages,
      changes: savedPagesApi.changes,
      markTab: ({ url, title }) => saved.favourites.favoriteFromTab({ url, title }),
      redraw: draw,
      chosen: showChosenPage,
    });
  const dashboard = createDashboard((stats) => list?.setStats(stats));
  const conversations = createConversationTabs(preferences, appState()?.account?.id, draw, talks);

  function draw(): void {
    const state = appState();
    if (!state) return;
    render(page(state), document.body);
    dock.settle();
    showOpenTabs();
  }

  function page(state: AppState): TemplateResult {
    return html`${list ? sidebar(state, frame, list, draw) : nothing} ${topBar(state, surface, frame, tabRows(state, dock, conversations))}
      ${toolBar(state, surface, frame, dock, draw, savedPagesApi?.open)}
      ${address ? addressForm(address) : ''}
      <main class="sheet">
        ${dock.draw(state)}
        <aside id="personal-chats" class="personal" aria-label=${t('Persönlich & Gruppen')} @pointerdown=${talk}>
          ${talks.side.draw(state, { hide: frame.hideButton('right'), openCommunity: dock.openCommunity })}
        </aside>
      </main>
      <section id="community-dashboard" class="dashboard" aria-label=${t('Community & Statistik')}>
        <div id="community-numbers" class="numbers" role="group" aria-label=${t('Zahlen und Listen')}></div>
        <footer class="foot">
          <span><span id="community-freshness"></span>${frame.hideButton('bottom')}</span>
          <button type="button" class="numbers-button" aria-expanded="false" aria-controls="community-numbers"
            @click=${unfoldNumbers}>${t('Zahlen und Listen')}</button>
          <button type="button" id="recovered-drafts" title=${t('Gesicherte Entwürfe anzeigen')}
            @click=${showSavedDrafts}>${t('Entwürfe')}</button>
          ${legalLinks()}
          <button type="button" id="open-guide" @click=${openGuide}>${label(t('So funktioniert’s ↗'))}</button>
        </footer>
      </section>
      ${errorBanner(state)}${pauseBanner(state)}
      <section class="contents" aria-label=${t('Bereiche ein- oder ausblenden')}>${frame.handles()}</section>
      <dialog id="settings-dialog" class="dialog settings" aria-label=${t('Einstellungen')}></dialog>
      <dialog id="pair-dialog" class="dialog pairing" aria-label=${t('Bring deine Tabs mit.')}></dialog>
      <dialog id="browser-setup-dialog" class="dialog browser-setup" aria-label=${t('Browser einrichten')}></dialog>
      <dialog id="add-dialog" class="dialog" aria-label=${t('Welche Webseite?')}></dialog>
      <dialog id="account-dialog" class="dialog" aria-label=${t('Dein Konto')}></dialog>
      <dialog id="updates-dialog" class="dialog" aria-label=${t('Tivora aktualisieren')}></dialog>`;
  }

  let before: AppState | undefined;
  const take = (state: AppState) => {
    document.title = titles(state)[surface];
    showTheme(state);
    // The community chat has its tab here even while it stands in a window of its own, like every conversation.
    const open = state.workspace.globalOpen;
    conversations.community({ ...state.globalChat, open }, state.account?.id);
    talks.update(state);
    dock.update(state);
    address?.update(state);
    draw();
    updatePairing(before, state);
    if (surface === 'main') {
      dashboard.update(state);
      takeInstallerChoice(state, openPairing);
    }
    before = state;
  };
  const first = appState();
  if (first) take(first);
  frame.apply();
  showTooltips();
  rovingFocus();
  onState(take);
  showRestartBanner();
  listen('open-updates', openUpdates);
  listen('open-repair', openRepair);
  // The window that has only conversations stays as it is, whatever the browser shows.
  if (surface !== 'inbox') stayOnPress();
  if (surface === 'main') {
    followBrowser(() => list?.showOpen());
    followFriends(draw);
  }
  return { dock, frame, dashboard, talks, list, savedPages: savedPagesApi };
}
