// The ways to the dialogues that load after the window, or when somebody opens the first of them: the window is there
// sooner without them, and no subject needs to know another one for its dialogue.
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { appState, ownerOf } from './state.ts';

type Dialogues = typeof import('../dialogues.ts');

function later<Given extends readonly unknown[], Result>(
  openerIn: (dialogues: Dialogues) => (...given: Given) => Result | Promise<Result>,
): (...given: Given) => Promise<Result | undefined> {
  let wishes = 0;
  return async (...given) => {
    const wish = ++wishes;
    const before = appState();
    const dialogues = await import('../dialogues.ts').catch(reportError);
    const now = appState();
    // Only the last click counts, and none does after somebody else has signed in.
    if (wish !== wishes || (before && now && ownerOf(before) !== ownerOf(now))) return undefined;
    if (dialogues) return openerIn(dialogues)(...given);
    toast(t('Diese Funktion konnte nicht geladen werden. Bitte klicke erneut.'), { tone: 'bad' });
    return undefined;
  };
}

export const openAppeal = later((all) => all.openAppeal);
export const openSignIn = later((all) => all.openSignIn);
export const openYourAccount = later((all) => all.openYourAccount);
export const openParticipants = later((all) => all.openParticipants);
export const openChatSettings = later((all) => all.openChatSettings);
export const openMembers = later((all) => all.openMembers);
export const showSavedDrafts = later((all) => all.showSavedDrafts);
export const showUnsent = later((all) => all.showUnsent);
export const openAwards = later((all) => all.openAwards);
export const openRoadmap = later((all) => all.openRoadmap);
export const openPublished = later((all) => all.openPublished);
export const showFavourites = later((all) => all.showFavourites);
export const openProfile = later((all) => all.openProfile);
export const openFriends = later((all) => all.openFriends);
export const openTimelineShare = later((all) => all.openTimelineShare);
export const openRating = later((all) => all.openRating);
export const openSettings = later((all) => all.openSettings);
export const openTourMenu = later((all) => all.openTourMenu);
export const openWalkthrough = later((all) => all.openWalkthrough);
export const openWelcome = later((all) => all.openWelcome);
export const openRepair = later((all) => all.openRepair);
export const openUpdates = later((all) => all.openUpdates);
export const openUsage = later((all) => all.openUsage);
