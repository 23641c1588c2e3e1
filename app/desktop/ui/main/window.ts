// The whole window, drawn from the latest snapshot.
import { html, render, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { type ChatView, createChatView } from '../chat/chat-view.ts';
import { shownChat } from '../chat/scope-texts.ts';
import { showSavedDrafts } from '../drafts/saved-drafts.ts';
import { createFrame, type Frame } from '../frame/frame.ts';
import { t } from '../i18n/runtime.ts';
import { placed } from '../kit/place.ts';
import { showTheme } from '../kit/theme.ts';
import { showTooltips } from '../kit/tooltips.ts';
import type { Preferences } from '../preferences.ts';
import { appState, onState } from '../state.ts';
import { notices } from './notices.ts';
import { sidebar } from './sidebar.ts';
import { toolBar, topBar } from './top-bar.ts';
import { welcome } from './welcome.ts';

export interface MainWindow {
  readonly chat: ChatView;
  readonly frame: Frame;
}

export function openWindow(preferences: Preferences): MainWindow {
  const frame = createFrame(preferences);
  const chat = createChatView(draw);

  function draw(): void {
    const state = appState();
    if (!state) return;
    chat.take(state);
    render(page(state), document.body);
    chat.settle();
  }

  function page(state: AppState): TemplateResult {
    const shown = shownChat(state);
    return html`${sidebar(state, frame)} ${topBar(state, frame)} ${toolBar(frame, draw)}
      <form id="page-address-form" class="address" hidden></form>
      <main class="sheet">
        <div class="dock one">
          <section class="dock-pane ${shown ? 'placed' : ''}" ${placed(shown?.room.host ?? '')} data-pane="websites">
            <header class="dock-toolbar"><span class="dock-grip"><span class="cut">${t('Webseiten-Chat')}</span></span></header>
            ${notices(state)} ${shown ? chat.draw(state, shown) : welcome(state.paused)}
          </section>
        </div>
        <div id="chat-divider" hidden></div>
        <section id="private-conversation" hidden></section>
        <aside id="personal-chats" class="personal" aria-label=${t('Persönlich & Gruppen')}>
          <header class="ruled">
            <div class="grow">
              <span class="eyebrow">${t('Deine Unterhaltungen')}</span>
              <h1>${t('Persönlich & Gruppen')}</h1>
            </div>
            <span class="ends">${frame.hideButton('right')}</span>
          </header>
        </aside>
      </main>
      <section id="community-dashboard" class="dashboard" aria-label=${t('Community & Statistik')}>
        <div class="numbers"></div>
        <footer class="foot">
          <span>${frame.hideButton('bottom')}</span>
          <button type="button" id="recovered-drafts" title=${t('Gesicherte Entwürfe anzeigen')}
            @click=${showSavedDrafts}>${t('Entwürfe')}</button>
        </footer>
      </section>
      <section class="contents" aria-label=${t('Bereiche ein- oder ausblenden')}>${frame.handles()}</section>
      <dialog id="settings-dialog" class="dialog settings" aria-label=${t('Einstellungen')}></dialog>
      <dialog id="add-dialog" class="dialog" aria-label=${t('Welche Webseite?')}></dialog>
      ${LATER_DIALOGS.map((id) => html`<dialog id=${id}></dialog>`)}`;
  }

  const take = (state: AppState) => {
    document.title = `${state.capabilities.platform === 'web' ? 'Web' : 'App'} Tivora · ${t('Gespräche zu jeder Seite')}`;
    showTheme(state);
    draw();
  };
  const first = appState();
  if (first) take(first);
  frame.apply();
  const side = document.querySelector<HTMLElement>('.sidebar');
  if (side) showTooltips(side);
  onState(take);
  return { chat, frame };
}

const LATER_DIALOGS = ['pair-dialog', 'browser-setup-dialog', 'updates-dialog', 'account-dialog'];
