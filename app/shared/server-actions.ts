// All that can be asked of the product server, at `layers.php`: a table for each subject, read by the app and by the
// server. A subject joins like this:
//
//   app/shared/people/people-actions.ts      its part of `ServerActions` and `SERVER_ACTIONS`
//     export interface PeopleActions { follow: { in: { id: string }; out: { followers: number } } }
//     export const PEOPLE_ACTIONS = { follow: { for: 'member' } } satisfies Traits<PeopleActions>;
//
//   product-server/people/people-answers.ts  joined in `server-actions.ts`: one that is missing doesn't compile
//     export const peopleAnswers = (ground: Ground): Answers<PeopleActions, typeof PEOPLE_ACTIONS> => ({
//       follow: { takes: object({ id }), run: ({ id }, { member }) => ({ followers: follow(member.id, id) }) },
//     });
//
// A subject's tables grow in steps (`all-migrations.ts`), and what belongs to an account goes with it
// (`accounts.whenRemoved`).
import type { Traits } from './action-traits.ts';
import { CONSOLE_ACTIONS, type ConsoleActions } from './console/console-actions.ts';
import { CONVERSATION_ACTIONS, type ConversationActions } from './conversations/conversation-actions.ts';
import { LAYER_ACTIONS, type LayerActions } from './layers/layer-actions.ts';
import { LEVEL_ACTIONS, type LevelActions } from './levels/level-actions.ts';
import { MODERATION_ACTIONS, type ModerationActions } from './moderation/moderation-actions.ts';
import { PAGES_ACTIONS, type PagesActions } from './pages/pages-actions.ts';
import { PEOPLE_ACTIONS, type PeopleActions } from './people/people-actions.ts';
import { SERVICE_MESSAGE_ACTIONS, type ServiceMessageActions } from './support/service-messages.ts';

export interface ServerActions
  extends LayerActions,
    ConversationActions,
    PagesActions,
    PeopleActions,
    LevelActions,
    ModerationActions,
    ServiceMessageActions,
    ConsoleActions {}

export const SERVER_ACTIONS = {
  ...LAYER_ACTIONS,
  ...CONVERSATION_ACTIONS,
  ...PAGES_ACTIONS,
  ...PEOPLE_ACTIONS,
  ...LEVEL_ACTIONS,
  ...MODERATION_ACTIONS,
  ...SERVICE_MESSAGE_ACTIONS,
  ...CONSOLE_ACTIONS,
} satisfies Traits<ServerActions>;
