// The tours as the window and scripts outside the app open them. Nothing opens by itself.

import { t } from '../../../page/texts.ts';
import { FEATURES } from '../../../shared/tours/first-steps.ts';
import { openTourMenu, openWalkthrough, openWelcome } from '../ground/dialogues.ts';
import { appState, onState } from '../ground/state.ts';
import { TOUR_AREAS } from './areas.ts';
import { ownSteps } from './steps.ts';
import type { Preview } from './walkthrough.ts';

let showPane: Preview = () => () => {};
const openArea = (which = 'all') => openWalkthrough(which, showPane);

export const openTours = (): unknown => openTourMenu({ welcome: openWelcome, walkthrough: openArea });

/** `TivoraOnboarding`. Only the main window has everything that the tours show. */
export function startTours(preview: Preview) {
  showPane = preview;
  const first = appState();
  if (first) ownSteps.take(first);
  onState(ownSteps.take);
  window.addEventListener('online', () => void ownSteps.deliver());
  return {
    open: openTours,
    openArea,
    openWelcome,
    retryLearning: ownSteps.deliver,
    areas: TOUR_AREAS.map(({ id, title }) => ({ id, title: t(title), features: FEATURES })),
  };
}
