// What the endpoint answers about people.
import { array, boolean, check, exactOptional, maxLength, object, picklist, pipe, string } from 'valibot';
import { SHARE_KINDS } from '../../app/shared/addresses/share-target.ts';
import type { PEOPLE_ACTIONS, PeopleActions } from '../../app/shared/people/people-actions.ts';
import { POST_LENGTH, PROFILE_COMMENT_LENGTH } from '../../app/shared/people/profile.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Answers } from '../actions.ts';
import type { ConversationRights } from '../conversations/rights.ts';
import type { Ground } from '../endpoint.ts';
import { audience, id, offset } from '../schemas.ts';
import type { FindShared } from '../sharing/public-items.ts';
import { createProfileComments } from './comments.ts';
import { createFriends } from './friends.ts';
import { profileSchema } from './profile-schema.ts';
import { createReadProfile } from './read-profile.ts';
import { createSaveProfile } from './save-profile.ts';
import { createTimeline } from './timeline.ts';

const list = { user: id, offset, preview: exactOptional(boolean()) };
const postText = pipe(string(), maxLength(POST_LENGTH, 'Bitte höchstens 5.000 Zeichen eingeben.' satisfies Text));
const commentText = pipe(
  string(),
  check(
    (text) => text.trim() !== '' && text.length <= PROFILE_COMMENT_LENGTH,
    'Bitte 1 bis 2.000 Zeichen eingeben.' satisfies Text,
  ),
);

export function peopleAnswers(
  ground: Ground,
  talks: Pick<ConversationRights, 'canMessage'>,
  findShared: FindShared,
): Answers<PeopleActions, typeof PEOPLE_ACTIONS> {
  const viewing = createReadProfile(ground, findShared, talks);
  const timeline = createTimeline(ground, findShared);
  const comments = createProfileComments(ground, ground.people.rights);
  const friends = createFriends(ground);
  const saving = createSaveProfile(ground);

  return {
    'profile-get': {
      takes: object({
        self: exactOptional(boolean()),
        user: exactOptional(string()),
        username: exactOptional(string()),
        preview: exactOptional(boolean()),
      }),
      run: async (wanted, { member }) => ({ profile: await viewing.profile(wanted, member) }),
    },
    'profile-posts': {
      takes: object({ ...list, media: exactOptional(picklist(['image', 'video', ''])), item: exactOptional(string()) }),
      run: (wanted, { member }) => viewing.posts(wanted, member),
    },
    'profile-friends': {
      takes: object({ ...list, media: exactOptional(string()) }),
      run: (wanted, { member }) => viewing.friends(wanted, member),
    },
    'profile-contributions': {
      takes: object(list),
      run: (wanted, { member }) => viewing.contributions(wanted, member),
    },
    'profile-save': {
      takes: object({ profile: profileSchema, since: exactOptional(string()) }),
      run({ profile, since }, { member }) {
        saving.save(profile, member, since);
        return {};
      },
    },
    'profile-post-save': {
      takes: object({
        id: exactOptional(id),
        body: postText,
        audience,
        files: pipe(array(id), maxLength(100)),
        requestId: exactOptional(id),
        since: exactOptional(string()),
      }),
      run: (post, { member }) => ({ id: timeline.save(post, member) }),
    },
    'profile-post-delete': {
      takes: object({ id }),
      run({ id }, { member }) {
        const what = { kind: 'profile-post', id, by: member.id, role: 'author' } as const;
        ground.copies.remove(what, () => timeline.remove(id, member));
        return {};
      },
    },
    'profile-share': {
      takes: object({ kind: picklist(SHARE_KINDS), target: string(), body: postText, audience, requestId: id }),
      run: (item, { member }) => ({ id: timeline.share(item, member) }),
    },
    'profile-comments': {
      takes: object({ post: id, offset, preview: exactOptional(boolean()) }),
      run: ({ post, offset, preview }, { member }) => comments.of(post, offset, member?.id, preview),
    },
    'profile-comment': {
      takes: object({ post: id, body: commentText, asModerator: boolean(), requestId: exactOptional(id) }),
      run: (comment, { member }) => ({ id: comments.add(comment, member) }),
    },
    'profile-comment-edit': {
      takes: object({ id, body: commentText, since: exactOptional(string()) }),
      run({ id, body, since }, { member }) {
        comments.change(id, body, member, since);
        return {};
      },
    },
    'profile-comment-delete': {
      takes: object({ id }),
      run({ id }, { member }) {
        const what = { kind: 'profile-comment', id, by: member.id, role: 'author' } as const;
        ground.copies.remove(what, () => comments.remove(id, member));
        return {};
      },
    },
    friendships: { takes: object({ offset }), run: ({ offset }, { member }) => friends.list(member, offset) },
    friendship: {
      takes: object({ user: id, operation: picklist(['request', 'accept', 'decline', 'cancel', 'remove']) }),
      run(wanted, { member }) {
        friends.change(member, wanted);
        return {};
      },
    },
    'friends-online': { takes: object({}), run: (_, { member }) => friends.online(member) },
    'release-mail-get': {
      takes: object({}),
      run: (_, { member }) => ({ enabled: ground.people.releaseMail.wants(member.id) }),
    },
    'release-mail-set': {
      takes: object({ enabled: boolean() }),
      run({ enabled }, { member, language }) {
        if (enabled) ground.people.releaseMail.order(member.id, language);
        else ground.people.releaseMail.stop(member.id);
        return {};
      },
    },
  };
}
