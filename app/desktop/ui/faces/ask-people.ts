// Asks the product server about people. What is asked twice within a moment is asked once.
import type { AppState } from '../../../shared/app-state.ts';
import type { PeopleActions, ProfileTarget } from '../../../shared/people/people-actions.ts';
import type { ServerActions } from '../../../shared/server-actions.ts';
import { askServer } from '../ground/ask-server.ts';
import { appState, onState, readerOf } from '../ground/state.ts';
import { createProfileRequests } from './profile-requests.ts';

type Actions = PeopleActions & Pick<ServerActions, 'block' | 'conversation-create' | 'xp-save'>;

/** So long after a change of account its own profile is fetched in advance: it is the one that people open most. */
const PREFETCH_DELAY = 800;

/** Another account, server or way of reading sees other profiles; so does everybody after a change. */
export const profilesFor = (state: AppState): string => [readerOf(state), state.layers?.profileRevision ?? 0].join('|');

const identity = () => {
  const state = appState();
  return state ? profilesFor(state) : '';
};

const { request, forget } = createProfileRequests({
  ask: (action, fields) =>
    askServer(action as keyof ServerActions, fields as never) as Promise<Record<string, unknown>>,
  identity,
});

export const askPeople = <Name extends keyof Actions>(
  action: Name,
  fields: Actions[Name]['in'],
): Promise<Actions[Name]['out']> => request(action, fields);

/** Read anew: another device may have changed it a moment ago. */
export function askOwnProfile(): Promise<Actions['profile-get']['out']> {
  forget();
  return askPeople('profile-get', { self: true, preview: false });
}

/** Makes one and the same question of all that ask about this person. */
export const canonicalTarget = ({ self, user, username }: ProfileTarget): ProfileTarget =>
  self ? { self } : user ? { user } : { username: username ?? '' };

/** Opening one's own profile shows it at once; after a change, nobody's is shown as it was. */
export function keepProfilesReady(): void {
  // These changes are made elsewhere on the page, and each shows in a profile: a new favourite earns points, for one.
  for (const change of ['tivora-rating-saved', 'tivora-block-changed', 'tivora-favorites-changed']) {
    window.addEventListener(change, forget);
  }
  let reader = '';
  let unread = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  onState((state) => {
    const news = state.layers?.unread ?? 0;
    // A new notice may tell of a new friend, and leads to their profile.
    if (news !== unread) forget();
    unread = news;
    if (profilesFor(state) === reader) return;
    reader = profilesFor(state);
    clearTimeout(timer);
    if (!state.account) return;
    timer = setTimeout(() => askPeople('profile-get', { self: true, preview: false }).catch(() => {}), PREFETCH_DELAY);
  });
}
