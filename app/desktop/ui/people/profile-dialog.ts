// Somebody's profile: who they are at the left, what they tell at the right.
//   openProfile({ user })   openProfile({ username })   openProfile({ self: true })
import { html } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../shared/page/kit/dialog.ts';
import { failed, loading } from '../../../shared/page/kit/states.ts';
import type { ProfileTarget } from '../../../shared/people/people-actions.ts';
import type { ProfileRecord } from '../../../shared/people/profile.ts';
import { t } from '../i18n/runtime.ts';
import { appState, onState } from '../state.ts';
import { askPeople } from './ask-people.ts';

/** What a link to a profile points to in it. */
export interface ProfileFocus {
  /** A post, and perhaps a comment of it, with the place where the list of comments begins. */
  readonly item?: string;
  readonly comment?: string;
  readonly commentsOffset?: number;
  readonly media?: string;
}

/** They speak of one reader, and close when another one comes. */
export function closeWithAccount({ signal, close }: OpenDialog): void {
  const account = appState()?.account?.id;
  onState((state) => state.account?.id !== account && close(), signal);
}

/** The same question for everybody who asks about this person. */
export const whom = ({ self, user, username }: ProfileTarget): ProfileTarget =>
  self ? { self } : user ? { user } : { username: username ?? '' };

/** `preview` shows one's own as a stranger sees it. */
export function openProfile(target: ProfileTarget & ProfileFocus, preview = false): OpenDialog {
  let profile: ProfileRecord | undefined;
  let problem = false;

  const dialog = openDialog({
    heading: () => profile?.username ?? t('Profil'),
    className: 'profile',
    body() {
      if (problem) return failed(t('Das Profil konnte nicht geladen werden.'), load);
      if (!profile) return loading(t('Profil wird geladen …'));
      if (profile.relationship === 'blocked') return html`<p>${t('Dieses Profil ist nicht verfügbar.')}</p>`;
      return html`<p dir="auto">${profile.fields.bio}</p>`;
    },
  });
  closeWithAccount(dialog);

  async function load(): Promise<void> {
    problem = false;
    try {
      profile = (await askPeople('profile-get', { ...whom(target), preview })).profile;
    } catch {
      problem = true;
    }
    dialog.redraw();
  }
  void load();
  return dialog;
}
