// The message files, and the types that make a text without translations a compile error.
// A new file of messages is added here and nowhere else.

import runtime from './messages.json' with { type: 'json' };
import accountForms from './messages-account-forms.json' with { type: 'json' };
import accountPage from './messages-account-page.json' with { type: 'json' };
import accountRequests from './messages-account-requests.json' with { type: 'json' };
import addressBar from './messages-address-bar.json' with { type: 'json' };
import board from './messages-board.json' with { type: 'json' };
import browserSetup from './messages-browser-setup.json' with { type: 'json' };
import contentActions from './messages-content-actions.json' with { type: 'json' };
import controls from './messages-controls.json' with { type: 'json' };
import conversations from './messages-conversations.json' with { type: 'json' };
import dialogues from './messages-dialogues.json' with { type: 'json' };
import extraDialogs from './messages-extra-dialogs.json' with { type: 'json' };
import extraXp from './messages-extra-xp.json' with { type: 'json' };
import feedback from './messages-feedback.json' with { type: 'json' };
import files from './messages-files.json' with { type: 'json' };
import friends from './messages-friends.json' with { type: 'json' };
import guestPluginEntry from './messages-guest-plugin-entry.json' with { type: 'json' };
import guide from './messages-guide.json' with { type: 'json' };
import interfaceReview from './messages-interface-review.json' with { type: 'json' };
import invitations from './messages-invitations.json' with { type: 'json' };
import membership from './messages-membership.json' with { type: 'json' };
import moderation from './messages-moderation.json' with { type: 'json' };
import nativeDialogues from './messages-native-dialogues.json' with { type: 'json' };
import pageFolders from './messages-page-folders.json' with { type: 'json' };
import peopleServer from './messages-people-server.json' with { type: 'json' };
import productServer from './messages-product-server.json' with { type: 'json' };
import profileFeedback from './messages-profile-feedback.json' with { type: 'json' };
import profiles from './messages-profiles.json' with { type: 'json' };
import ratings from './messages-ratings.json' with { type: 'json' };
import recovery from './messages-recovery.json' with { type: 'json' };
import repair from './messages-repair.json' with { type: 'json' };
import savedPages from './messages-saved-pages.json' with { type: 'json' };
import secondLayer from './messages-second-layer.json' with { type: 'json' };
import serviceMessages from './messages-service-messages.json' with { type: 'json' };
import sharedDialogues from './messages-shared-dialogues.json' with { type: 'json' };
import shell from './messages-shell.json' with { type: 'json' };
import siteView from './messages-site-view.json' with { type: 'json' };
import surfaces from './messages-surfaces.json' with { type: 'json' };
import tabControls from './messages-tab-controls.json' with { type: 'json' };
import tours from './messages-tours.json' with { type: 'json' };
import updates from './messages-updates.json' with { type: 'json' };
import usageStatistics from './messages-usage-statistics.json' with { type: 'json' };
import writing from './messages-writing.json' with { type: 'json' };

export const sources = {
  accountForms,
  accountPage,
  accountRequests,
  addressBar,
  board,
  browserSetup,
  contentActions,
  controls,
  conversations,
  dialogues,
  extraDialogs,
  extraXp,
  feedback,
  files,
  friends,
  guestPluginEntry,
  guide,
  interfaceReview,
  invitations,
  membership,
  moderation,
  nativeDialogues,
  pageFolders,
  peopleServer,
  productServer,
  profileFeedback,
  profiles,
  ratings,
  recovery,
  repair,
  savedPages,
  secondLayer,
  serviceMessages,
  sharedDialogues,
  shell,
  siteView,
  surfaces,
  tabControls,
  tours,
  updates,
  usageStatistics,
  writing,
  runtime,
};

type Sources = typeof sources;

/** Every German text that the catalogue translates. */
export type Text = { [File in keyof Sources]: keyof Sources[File] & string }[keyof Sources];

/** The names in a text's `{placeholders}`. */
export type Placeholders<T extends string> = T extends `${string}{${infer Name}}${infer Rest}`
  ? Name | Placeholders<Rest>
  : never;

/** The texts without placeholders. */
export type PlainText = { [T in Text]: [Placeholders<T>] extends [never] ? T : never }[Text];

/** What a translation call takes after the text: nothing, or a value for each placeholder. */
export type Values<T extends string> = [Placeholders<T>] extends [never]
  ? []
  : [values: Readonly<Record<Placeholders<T>, string | number>>];
