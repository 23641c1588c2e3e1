// Which friends are online, and where: a button in the tool bar that counts them, and their list.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { icon } from '../../../page/kit/icon.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { live } from '../../../page/live.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { OnlineFriend, PeopleActions } from '../../../shared/people/people-actions.ts';
import { askPeople } from '../faces/ask-people.ts';
import { face } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { whereabouts } from '../faces/presence.ts';
import { wayToTalk } from '../faces/private-talk.ts';
import { whenRelationsChange } from '../faces/relations.ts';
import { openFriends } from '../ground/dialogues.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState, onState } from '../ground/state.ts';
import { stillWaiting } from '../ground/still-waiting.ts';
import { openLayerPage } from '../pages/open-layer-page.ts';

const POLL_INTERVAL = 15_000;
const NOBODY: PeopleActions['friends-online']['out'] = { items: [], more: false };

let onlineFriends = NOBODY;
let unknown = false;
let changed = () => {};
let dialog: OpenDialog | undefined;

const whoseFriends = ({ account, config }: AppState) => `${account?.id ?? 'guest'}:${config.serverUrl}`;

function show(found: typeof onlineFriends, failed = false): void {
  onlineFriends = found;
  unknown = failed;
  changed();
  dialog?.redraw();
}

const poll = live({
  load: () => askPeople('friends-online', {}),
  owner() {
    const state = appState();
    return state && whoseFriends(state);
  },
  draw: (found) => show(found),
  failed: () => show(NOBODY, true),
});

function look(): void {
  if (!poll.busy && !document.hidden && appState()?.account) void poll.refresh();
}

/** To be called in the main window only, so that just one window asks. */
export function followFriends(redraw: () => void): void {
  changed = redraw;
  let owner = '';
  const take = (state: AppState) => {
    if (whoseFriends(state) === owner) return;
    owner = whoseFriends(state);
    onlineFriends = NOBODY;
    unknown = false;
    dialog?.close();
    look();
  };
  const now = appState();
  if (now) take(now);
  onState(take);
  setInterval(look, POLL_INTERVAL);
  window.addEventListener('focus', look);
  window.addEventListener('tivora-block-changed', look);
  whenRelationsChange(look);
}

async function goTo({ place, url, title }: OnlineFriend['activity'][number]): Promise<void> {
  dialog?.close();
  if (place !== 'chat') return void (await openLayerPage({ url, title }));
  const waits = stillWaiting();
  const added = await requestOrTell('add-page', url);
  // A slow page waits behind its tab once its reader has turned elsewhere: the chat that they see isn't this one.
  if (added && !('behind' in added) && waits()) await requestOrTell('chat-scope', 'page');
}

function openOnline(): void {
  const sending = sendingIn(() => opened);
  const write = (username: string) => sending.run(wayToTalk(username), { repeats: true });
  const places = { layer: t('Second Layer'), chat: t('Chat'), website: t('Webseite') };
  function row(friend: OnlineFriend): TemplateResult {
    const { id, username, presence, activity } = friend;
    const who = markedMember(id, friend);
    return html`<li>${face(who, username)}
      <div class="grow">${nameLink(who, username)}<small>${whereabouts(presence)}</small>
        ${activity.map((at) => html`<button type="button" class="link cut" dir="auto" title=${at.url} @click=${() => goTo(at)}>${places[at.place]} · ${at.title}</button>`)}</div>
      <button type="button" class="btn small line" aria-disabled=${sending.busy} @click=${() => write(username)}>${t('Nachricht')}</button></li>`;
  }

  const opened: OpenDialog = openDialog({
    heading: t('Freunde online'),
    className: 'participants friends-online',
    intro: () =>
      html`<p class="note" role="status">${
        unknown
          ? t('Online-Status gerade nicht verfügbar.')
          : t('Live · Sichtbarkeit und Blockierungen werden berücksichtigt.')
      }</p>`,
    body: () => html`<ul>${repeat(onlineFriends.items, ({ id }) => id, row)}</ul>
      ${onlineFriends.items.length || unknown ? nothing : html`<p>${t('Gerade sind keine deiner Freunde sichtbar online.')}</p>`}
      ${onlineFriends.more ? html`<p class="note">${t('Die ersten 100 sichtbaren Freunde. Alle Freunde findest du unter „Freunde & Anfragen“.')}</p>` : nothing}`,
    foot({ close }) {
      const all = () => {
        close();
        void openFriends();
      };
      return html`<button type="button" class="btn line" @click=${all}>${t('Freunde & Anfragen')}</button>
        <button type="button" class="btn quiet out" @click=${close}>${t('Schließen')}</button>${statusLine(sending.status)}`;
    },
  });
  dialog = opened;
  opened.signal.addEventListener('abort', () => (dialog = undefined));
  look();
}

export function friendsButton({ account }: AppState): TemplateResult | typeof nothing {
  if (!account) return nothing;
  const count = `${onlineFriends.items.length}${onlineFriends.more ? '+' : ''}`;
  const text = unknown ? t('Freunde · Status offen') : t('Freunde · {count} online', { count });
  return html`<button type="button" id="workspace-friends" class="btn" aria-label=${text}
    title=${t('Sichtbare Freunde online · alle 15 Sekunden aktualisiert')} @click=${openOnline}>${icon('group', 's')}<span class="t">${text}</span></button>`;
}
