// Reads a stored profile field by field. One that can't be used takes its default: a single wrong value, from
// a damaged disk or somebody's editor, must not keep the whole app from starting.
import { SIGN_IN_ENDS } from '../../shared/account/sign-in-end.ts';
import { isTone, preferences } from '../../shared/chat/chat-sounds.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { defaultWorkspace, type WorkspaceRecord } from '../../shared/workspace/workspace.ts';
import { cleanManualPages } from './clean-pages.ts';
import { defaults, type FavouriteRecord, type SettingsProfile } from './profile-fields.ts';

const kindOf = (value: unknown) => {
  if (value === null) return 'nothing';
  return Array.isArray(value) ? 'list' : typeof value;
};
const isText = (value: unknown): value is string => typeof value === 'string';

/** The stored fields that are of the same kind as their examples. Others are left out, as if they had never been. */
function likeExamples<Fields extends object>(stored: unknown, examples: Fields): Partial<Fields> {
  const fields = fieldsOf(stored);
  const fitting = Object.entries(examples).filter(([name, example]) => kindOf(fields[name]) === kindOf(example));
  return Object.fromEntries(fitting.map(([name]) => [name, fields[name]])) as Partial<Fields>;
}

/** Examples for the fields that only some layouts have. */
const OPTIONAL: Partial<WorkspaceRecord> = {
  split: true,
  layerTabs: [],
  layerWindows: [],
  lastConversation: '',
  lastInbox: 'global',
};

function usableWorkspace(stored: unknown): Partial<WorkspaceRecord> {
  const { layerTarget, lastLayerTarget, selected, selectedPage } = fieldsOf(stored);
  const workspace: Partial<WorkspaceRecord> = likeExamples(stored, { ...defaultWorkspace(), ...OPTIONAL });
  // These fields may be null as well.
  for (const [name, target] of Object.entries({ layerTarget, lastLayerTarget })) {
    if (target === null || isRecord(target)) Object.assign(workspace, { [name]: target });
  }
  for (const [name, room] of Object.entries({ selected, selectedPage })) {
    if (isText(room)) Object.assign(workspace, { [name]: room });
  }
  const { chatTabs, layerTabs, layerWindows } = workspace;
  if (chatTabs) workspace.chatTabs = chatTabs.filter((tab) => isRecord(tab) && isText(tab.room) && isText(tab.page));
  if (layerTabs) workspace.layerTabs = layerTabs.filter(isRecord);
  if (layerWindows) workspace.layerWindows = layerWindows.filter(isRecord);
  return workspace;
}

const isFavourite = (value: unknown): value is FavouriteRecord =>
  isRecord(value) && isText(value.id) && isText(value.url) && isText(value.title ?? '');

/** Missing fields stay missing: that tells the version which wrote the profile. */
export function usableProfile(stored: unknown): Partial<SettingsProfile> {
  const profile: Partial<SettingsProfile> = likeExamples(stored, defaults());
  const { chatIdentity, chatSounds, excluded, notificationSound, rendererPrefs } = profile;
  const { confirmedMessages, manualPages, signInEnd, workspace, workspaceFavorites } = profile;
  if (chatIdentity !== 'guest') delete profile.chatIdentity;
  if (!SIGN_IN_ENDS.includes(signInEnd)) delete profile.signInEnd;
  if (chatSounds) profile.chatSounds = preferences(chatSounds);
  if (excluded) profile.excluded = excluded.filter(isText);
  if (!isTone(notificationSound)) delete profile.notificationSound;
  if (rendererPrefs) {
    profile.rendererPrefs = Object.fromEntries(Object.entries(rendererPrefs).filter(([, value]) => isText(value)));
  }
  if (manualPages) profile.manualPages = cleanManualPages(manualPages);
  if (workspaceFavorites) profile.workspaceFavorites = workspaceFavorites.filter(isFavourite);
  if (confirmedMessages) profile.confirmedMessages = confirmedMessages.filter(isRecord);
  if (workspace) profile.workspace = usableWorkspace(workspace) as WorkspaceRecord;
  return profile;
}
