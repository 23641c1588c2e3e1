// Which function each action belongs to that levels may lock. What isn't here is never refused for a level, nor is what
// only changes or deletes one's own. Files are looked at as they come in (`layers/uploads.ts`), chats in `chat/listener.ts`.

import type { RatedKind } from '../../app/shared/layers/ratings.ts';
import type { FeatureId } from '../../app/shared/levels/features.ts';
import type { SERVER_ACTIONS, ServerActions } from '../../app/shared/server-actions.ts';
import type { Answers } from '../actions.ts';
import type { Ground } from '../endpoint.ts';
import { openSavedPages } from '../pages/saved-pages.ts';

type Gates = {
  readonly [Name in keyof ServerActions]?: (
    fields: ServerActions[Name]['in'],
    account: string | undefined,
  ) => FeatureId | undefined | false;
};

const RATED: Readonly<Record<RatedKind, FeatureId>> = {
  website: 'rate-pages',
  content: 'rate-posts',
  'profile-post': 'rate-posts',
  user: 'rate-people',
};

type GateGround = Pick<Ground, 'database' | 'pause' | 'roleOf' | 'written'>;

function gatesOf(ground: GateGround): Gates {
  const { database } = ground;
  const typeOf = database.prepare('SELECT type FROM conversations WHERE id = ?');
  const rated = database.prepare('SELECT 1 FROM layer_ratings WHERE kind = ? AND target = ? AND account = ?');
  const savedPages = openSavedPages(ground);
  const talk = (conversation: string) => (typeOf.get(conversation)?.type === 'group' ? 'groups' : 'private-chats');
  /** Moderators who answer as such may do so at any level. */
  const comment = ({ asModerator }: { readonly asModerator: boolean }, id = '') =>
    (!asModerator || ground.roleOf({ id }) === 'user') && 'comments';
  return {
    publish: () => 'posts',
    comment,
    'profile-comment': comment,
    'profile-post-save': ({ id }) => id === undefined && 'timeline',
    'profile-share': () => 'shares',
    friendship: ({ operation }) => ['request', 'accept'].includes(operation) && 'friends',
    'favorite-set': ({ value }) => value && 'favourites',
    edge: ({ kind, value }) => kind === 'bookmark' && value && 'favourites',
    'saved-pages-save'({ document }, account) {
      const before = new Set(savedPages.of(account ?? '').document.items.map(({ url }) => url));
      const items = Array.isArray(document.items) ? document.items : [];
      return items.some(({ url }) => !before.has(url)) && 'favourites';
    },
    'conversation-create': ({ type }) => (type === 'group' ? 'groups' : 'private-chats'),
    'conversation-manage': ({ operation }) => operation === 'invite' && 'groups',
    'message-send': ({ conversation }) => talk(conversation),
    'rating-set': ({ kind, target, values }, account) =>
      Object.keys(values).length > 0 && !rated.get(kind, target, account ?? '') && RATED[kind],
  };
}

type AllAnswers = Answers<ServerActions, typeof SERVER_ACTIONS>;

/** Gives the same answers, behind the gates. */
export function behindGates(ground: GateGround & Pick<Ground, 'levels'>, answers: AllAnswers): AllAnswers {
  const { access } = ground.levels;
  const gates = Object.entries(gatesOf(ground)) as [keyof ServerActions, (...given: unknown[]) => FeatureId | false][];
  const gated = gates.map(([name, gate]) => {
    const answer = answers[name] as AllAnswers['publish'];
    const run: typeof answer.run = (fields, caller) => {
      const feature = access.setting.now().values.enabled && gate(fields, caller.member?.id);
      if (feature) access.refuse(caller.member?.id, feature);
      return answer.run(fields, caller);
    };
    return [name, { ...answer, run }];
  });
  return { ...answers, ...Object.fromEntries(gated) };
}
