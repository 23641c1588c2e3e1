// "Freunde & Anfragen": who asked, whom one asked, and who said yes.
import { html, type TemplateResult } from 'lit-html';
import { drawNews } from '../../../page/kit/blind-press.ts';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText, tellFailure } from '../../../page/kit/failure.ts';
import { createLeavingRows } from '../../../page/kit/leaving-rows.ts';
import { createPagedList } from '../../../page/kit/paged-list.ts';
import { createSending } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t } from '../../../page/texts.ts';
import { NAME_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import type { Friendship, FriendshipOperation } from '../../../shared/people/people-actions.ts';
import { createSerialQueue } from '../../../shared/serial-queue.ts';
import { isUnanswered } from '../../../shared/user-error.ts';
import { askPeople } from '../faces/ask-people.ts';
import { face } from '../faces/avatars.ts';
import { markedMember, nameLink } from '../faces/name-link.ts';
import { wayToTalk } from '../faces/private-talk.ts';
import { befriend, whenRelationsChange } from '../faces/relations.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { openProfile } from '../ground/dialogues.ts';
import { pressOnce } from '../ground/press-once.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState, onState } from '../ground/state.ts';

/** Somebody who was answered gets a new row elsewhere, so that the keyboard goes on at the next one. */
const keyOf = ({ id, relationship }: Friendship) => `${relationship} ${id}`;

/** A refusal that is about somebody in the list, and not about the name in the field above. */
function refused(error: unknown) {
  if (isUnanswered(error)) throw error;
  return { ok: false, error: failureText(error), field: null };
}

const statusOf = (relationship: Friendship['relationship']) =>
  ({
    incoming: t('Möchte mit dir befreundet sein'),
    outgoing: t('Anfrage versendet'),
    friends: t('Befreundet'),
  })[relationship];

export function openFriends(): void {
  if (!requireAccount()) return;
  const ended = new AbortController();
  let dialog: OpenDialog | undefined;
  /** Another request may just have come under the pointer, as they come and go. */
  const redraw = () => drawNews(() => dialog?.redraw());

  const list = createPagedList<Friendship>({
    load: (offset) => askPeople('friendships', { offset }),
    key: keyOf,
    isHidden: (friend) => leaving.has(keyOf(friend)),
    row,
    nothing: () => html`<p class="note">${t('Öffne ein Profil, um die erste Freundschaft anzufragen.')}</p>`,
    further: () => t('Weitere laden'),
    depends: () => sending.busy,
    redraw,
    signal: ended.signal,
  });
  const sending = createSending({
    element: () => dialog?.element as HTMLDialogElement,
    redraw,
    end: () => ended.signal,
  });

  const leaving = createLeavingRows(redraw);
  const inTurn = createSerialQueue();
  /** How many answers are on their way. */
  let answering = 0;
  /** Answers a request. The next one may be answered before this one is done. */
  async function answer(friend: Friendship, operation: FriendshipOperation): Promise<void> {
    answering++;
    sending.say('');
    await leaving
      .remove(keyOf(friend), () =>
        inTurn(async () => {
          await pressOnce(`friendship ${friend.id}`, () => befriend(friend.id, operation));
          // Whoever was answered stands elsewhere in the list now, maybe far down.
          if (!(await list.refresh())) await list.reload();
        }),
      )
      .catch(async (error) => {
        // Anyone who has closed the list believes it done.
        if (ended.signal.aborted) return tellFailure(error);
        // The other one may have been quicker, and the list has to show that.
        await list.refresh();
        sending.say(failureText(error), 'bad');
      });
    answering--;
  }

  function row(friend: Friendship): TemplateResult {
    const { id, username, relationship } = friend;
    const member = markedMember(id, friend);
    const write = () => {
      const talk = wayToTalk(username);
      return sending.run(() => talk().catch(refused), { repeats: true });
    };
    const button = (look: string, words: string, operation: FriendshipOperation) =>
      html`<button type="button" class="btn small ${look}" @click=${() => answer(friend, operation)}>${words}</button>`;
    const acts = {
      incoming: () => html`${button('soft', t('Annehmen'), 'accept')}${button('quiet', t('Ablehnen'), 'decline')}`,
      outgoing: () => button('quiet', t('Zurückziehen'), 'cancel'),
      friends: () =>
        html`<button type="button" class="btn small line" aria-disabled=${sending.busy} @click=${write}>${t('Nachricht')}</button>`,
    };
    return html`<div class="friend">${face(member, username)}
      <div>${nameLink(member, username)}<small>${statusOf(relationship)}</small></div>
      <div class="acts">${acts[relationship]()}</div></div>`;
  }

  function find(event: SubmitEvent): void {
    event.preventDefault();
    const username = String(new FormData(event.target as HTMLFormElement).get('username')).trim();
    if (username) void openProfile({ username });
  }

  dialog = openDialog({
    heading: t('Freunde & Anfragen'),
    className: 'friends',
    submit: find,
    body: () => html`<div class="seek"><input class="input" name="username" maxlength=${NAME_LENGTH} autocomplete="off"
        placeholder=${t('Benutzername')} aria-label=${t('Benutzername suchen')}>
        <button class="btn line big">${t('Profil finden')}</button></div>
      ${statusLine(sending.status)}${list.draw()}`,
  });
  dialog.signal.addEventListener('abort', () => ended.abort(), { once: true });
  async function follow(): Promise<void> {
    if (!sending.busy && !answering) await list.refresh();
  }
  // A friendship may change in a profile that was opened from here.
  whenRelationsChange(() => void follow(), ended.signal);
  let unread = appState()?.layers.unread;
  onState(({ layers }) => {
    // Somebody may have asked, or said yes.
    if (layers.unread !== unread) void follow();
    unread = layers.unread;
  }, ended.signal);
  closeWithAccount(dialog);
  void list.reload();
}
