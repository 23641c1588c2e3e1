// The top of the window: everything that is open, and the pause.
import { html, nothing, type TemplateResult } from 'lit-html';
import { count, unreadWords } from '../../../page/kit/count.ts';
import { keepCursor } from '../../../page/kit/cursor.ts';
import { icon } from '../../../page/kit/icon.ts';
import { label, wordsOf } from '../../../page/kit/label.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { openAccount } from '../account/account-dialog.ts';
import { visibilityButton } from '../account/visibility.ts';
import { pluginButton } from '../browsers/plugin-button.ts';
import { newsOfPeople } from '../conversations/inbox-side.ts';
import type { Dock } from '../dock/dock.ts';
import type { Surface } from '../dock/dock-state.ts';
import { layoutActions } from '../dock/layout-actions.ts';
import { workspaceCall } from '../dock/workspace-call.ts';
import { DRAWER_BUTTONS, type Frame } from '../frame/frame.ts';
import { paneName } from '../frame/frame-names.ts';
import { viewButton } from '../frame/view-menu.ts';
import { request } from '../ground/bridge.ts';
import { drafts } from '../ground/drafts.ts';
import { openFeature } from '../ground/feature-button.ts';
import { appState } from '../ground/state.ts';
import { themeButton } from '../ground/theme.ts';
import { friendsButton } from '../people/online-friends.ts';
import { openOwnProfile } from '../people/open-profile.ts';
import { updateButton } from '../updates/update-button.ts';
import { inviteFriends } from './invite-friends.ts';

export function topBar(state: AppState, surface: Surface, frame: Frame, rows: TemplateResult): TemplateResult {
  const { paused } = state;
  const title = paused
    ? t('Webseiten-Chats und sichtbare Anwesenheit wieder fortsetzen')
    : t('Webseiten-Chats und Anwesenheit pausieren. Du wirst unsichtbar; Second-Layer-Beiträge bleiben erhalten.');
  return html`<header class="app-top">
    ${rows}
    <div class="readout">
      <div>${surface === 'main' ? pluginButton(state) : nothing}${surface === 'main' ? updateButton(state) : nothing}</div>
      <button type="button" id="pause" class="btn line" title=${title} aria-label=${title}
        @mousedown=${keepCursor} @click=${() => request('toggle-pause', !paused)}>${label(paused ? t('▶ Fortsetzen') : t('Ⅱ Pausieren'))}</button>
      ${frame.hideButton('top')}
    </div>
  </header>`;
}

/** In a narrow window the sides are drawers: this opens one, and tells what is new in there. */
function drawerButton(pane: 'left' | 'right', name: string, unread: number, frame: Frame): TemplateResult {
  const open = () => {
    frame.show(pane, true);
    frame.enterDrawer();
  };
  return html`<button type="button" id=${DRAWER_BUTTONS[pane]} class="btn drawer-button" title=${name}
    aria-label=${[name, unread ? unreadWords(unread) : ''].filter(Boolean).join(' · ')} @click=${open}>${icon(pane === 'left' ? 'view' : 'mail', 's')}<span class="t">${name}</span>
    ${unread ? html`<span class="unread" aria-hidden="true">${count(unread)}</span>` : ''}</button>`;
}
const pagesButton = ({ rooms }: AppState, frame: Frame) =>
  drawerButton(
    'left',
    paneName('left'),
    rooms.reduce((sum, room) => sum + room.unread, 0),
    frame,
  );
const talksButton = (state: AppState, frame: Frame) =>
  drawerButton('right', t('Unterhaltungen'), newsOfPeople(state), frame);

function registerButton(): TemplateResult {
  const text = t('✧ Jetzt registrieren');
  return html`<button type="button" id="workspace-register" class="btn surface-switch register-action"
    title=${t('Kostenloses Konto: Beiträge, Bewertungen, Freunde und persönliche Chats')} aria-label=${wordsOf(text)}
    @click=${() => openAccount('register')}>${label(text)}</button>`;
}

function inviteButton({ account }: AppState): TemplateResult {
  const text = wordsOf(t('✦ Freunde einladen'));
  return html`<button type="button" id="workspace-invite" class="btn icon surface-switch invite-action" title=${text} aria-label=${text}
    @click=${() => inviteFriends(Boolean(account))}>${icon('invite')}</button>`;
}

const favouritesButton = (open?: () => unknown): TemplateResult =>
  html`<button type="button" id="workspace-favorites" class="btn" title=${t('Meine Webseiten & Favoriten')}
    aria-label=${wordsOf(t('☆ Favoriten'))} aria-haspopup="dialog" @click=${open}>${label(t('☆ Favoriten'))}</button>`;

function ownProfileButton(): TemplateResult {
  const text = t('◉ Mein Profil');
  return html`<button type="button" id="workspace-own-profile" class="btn" title=${t('Dein Profil ansehen und bearbeiten')}
    aria-label=${wordsOf(text)} @click=${openOwnProfile}>${icon('person', 's')}<span class="t">${wordsOf(text)}</span></button>`;
}

const helpButton = (): TemplateResult =>
  html`<button type="button" id="tivora-help-open" class="btn tivora-help-open" title="TVR-KI" aria-haspopup="dialog"
    @click=${openFeature('assistant')}>${icon('spark', 's')}<span class="t">TVR-KI</span></button>`;

function feedbackButton(): TemplateResult {
  const text = wordsOf(t('✦ Feedback melden'));
  return html`<button type="button" id="workspace-feedback" class="btn icon surface-switch" title=${text} aria-label=${text} aria-haspopup="dialog"
    @click=${openFeature('feedback', () => [appState()])}>${icon('feedback')}</button>`;
}

/** The tools above the sheet. A pane's own window has only the way back. */
export function toolBar(
  state: AppState,
  surface: Surface,
  frame: Frame,
  dock: Dock,
  redraw: () => void,
  favourites?: () => unknown,
): TemplateResult {
  const back = async () => {
    // The main window goes on with what was typed here.
    await drafts.flush();
    if (surface !== 'main') await workspaceCall({ detach: surface, enabled: false });
  };
  const tools = html`${pagesButton(state, frame)}${talksButton(state, frame)}<div class="set workspace-layout-actions" data-stop="row" role="toolbar" aria-label=${t('Arbeitsbereich gestalten')}>${layoutActions(state, dock)} ${viewButton(frame)}</div>
    <div class="set workspace-account-actions" data-stop="row" role="toolbar" aria-label=${t('Dein Konto')}><span id="workspace-primary-actions" class="contents workspace-primary-actions">${helpButton()}</span>${ownProfileButton()}${friendsButton(state)}${favouritesButton(favourites)}${visibilityButton(state)}${inviteButton(state)}${state.account ? nothing : registerButton()}${feedbackButton()}${themeButton(redraw)}</div>`;
  return html`<nav class="workspace-tools" aria-label=${t('Arbeitsbereich gestalten')}>${
    surface === 'main'
      ? tools
      : html`<button type="button" class="btn back" @click=${back}>${icon('dockin', 's')}${wordsOf(t('↙ In die App'))}</button>${surface === 'inbox' ? talksButton(state, frame) : nothing}`
  }</nav>`;
}
