// Somebody's profile: who they are at the left, what they tell at the right.
//   openProfile({ user })   openProfile({ username })   openProfile({ self: true })

import { html, nothing } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { sendingIn } from '../../../page/kit/sending.ts';
import { failed, loading } from '../../../page/kit/states.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { ProfileTarget } from '../../../shared/people/people-actions.ts';
import type { BlockedProfile, OpenProfile, ProfileRecord } from '../../../shared/people/profile.ts';
import { askPeople, canonicalTarget } from '../faces/ask-people.ts';
import { blockMember, readFriendship, whenRelationsChange } from '../faces/relations.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { onState } from '../ground/state.ts';
import { contentMenu } from '../sharing/content-menu.ts';
import { openUserReport } from '../sharing/report-form.ts';
import { pictureMenu, profilePerson } from './profile-person.ts';
import { createProfileTabs } from './profile-tabs.ts';

/** What a link to a profile points to in it. */
export interface ProfileFocus {
  /** A post, and perhaps a comment of it, with the place where the list of comments begins. */
  readonly item?: string | undefined;
  readonly comment?: string | undefined;
  readonly commentsOffset?: number | undefined;
  readonly media?: string | undefined;
}

function cover(profile: OpenProfile, gone: () => unknown) {
  const { cover: picture, username } = profile;
  const title = t('Titelbild von {name}', { name: username });
  return html`<div class="cover" data-share-id=${picture || nothing}>${
    picture
      ? html`<img src=${window.Tivora.mediaURL(picture)} alt=${title}>`
      : html`<p>${t('Deine Stimme. Dein Profil.')}</p>`
  }${pictureMenu(picture, title, profile, gone)}</div>`;
}

/** `preview` shows one's own profile as a stranger sees it. */
export function openProfile(target: ProfileTarget & ProfileFocus, preview = false): OpenDialog {
  let profile: ProfileRecord | undefined;
  let problem = '';
  let loads = 0;

  const sending = sendingIn(() => dialog);
  async function reload() {
    await load();
    return { ok: true };
  }
  const refresh = () => void load().catch((error) => sending.say(failureText(error), 'bad'));
  const unblock = ({ username }: BlockedProfile) =>
    sending.run(
      async () => {
        await blockMember(username, false);
        return reload();
      },
      { repeats: true },
    );
  const unavailable = (
    blocked: BlockedProfile,
  ) => html`<div class="view-state unavailable"><p>${t('Dieses Profil ist nicht verfügbar.')}</p>
    <button type="button" class="btn line" @click=${() => openUserReport(blocked.id)}>${t('Profil melden')}</button>
    ${blocked.blockedByMe ? html`<button type="button" class="btn line" @click=${() => unblock(blocked)}>${t('Blockierung aufheben')}</button>` : nothing}
    ${statusLine(sending.status)}</div>`;

  const dialog: OpenDialog = openDialog({
    heading: () => profile?.username ?? t('Profil'),
    className: 'profile',
    intro: () =>
      profile && profile.relationship !== 'blocked'
        ? contentMenu({ kind: 'user', id: profile.id, public: true, canReport: !profile.mine })
        : nothing,
    body() {
      if (problem)
        return html`${failed(t('Das Profil konnte nicht geladen werden.'), retry.now)}${statusLine({ text: problem, tone: 'bad' })}`;
      if (!profile) return loading(target.self ? t('Dein Profil wird vorbereitet …') : t('Profil wird geladen …'));
      if (profile.relationship === 'blocked') return unavailable(profile);
      const parts = {
        preview,
        sending,
        reload: load,
        refresh,
        close: dialog.close,
        showPreview: () => openProfile({ user: profile?.id ?? '' }, true),
      };
      return html`${cover(profile, load)}${profilePerson(profile, parts)}${tabs.draw(profile)}`;
    },
  });
  const tabs = createProfileTabs({
    preview,
    signal: dialog.signal,
    focus: target,
    element: () => dialog.element,
    redraw: dialog.redraw,
    again: refresh,
  });
  closeWithAccount(dialog);
  onState(dialog.redraw, dialog.signal);
  // One's own profile shows all friends, and dialogues above it may change them. In another one, its owner may be
  // blocked at their name.
  whenRelationsChange((other) => {
    if (!profile || sending.busy) return;
    const isAbout = other === profile.id || other === profile.username;
    if (isAbout || ('mine' in profile && profile.mine)) void load().catch(() => {});
  }, dialog.signal);

  const retry = tryAgain(load, dialog.signal);
  async function load(): Promise<void> {
    if (dialog.signal.aborted) return;
    const own = ++loads;
    const first = !profile;
    try {
      const { profile: latest } = await askPeople('profile-get', { ...canonicalTarget(target), preview });
      // The profile is being loaded once more by now, and that answer counts.
      if (own !== loads) return;
      profile = latest;
      problem = '';
      retry.stop();
    } catch (error) {
      if (!first) throw error;
      problem = failureText(error);
      retry.after(error);
      return dialog.redraw();
    }
    if (dialog.signal.aborted) return;
    if (profile.relationship === 'blocked') return dialog.redraw();
    // If this fails, the badge still leads to the notice.
    if (profile.relationship === 'friends') readFriendship(profile.id).catch(() => {});
    await tabs.reload(profile);
  }
  void load();
  return dialog;
}
