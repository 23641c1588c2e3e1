// Anyone who hides stays hidden until they say otherwise, whoever is signed in after them. Each account has settings
// of its own, and the next one's know nothing of what the last one hid. So whenever another profile begins, this alone
// decides whether the app pauses: everything that others see of somebody stops with the pause.
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { assertNever } from '../../shared/assert-never.ts';
import type { SettingsProfile } from './profile-fields.ts';

type Pause = Pick<SettingsProfile, 'paused' | 'pausedByApp' | 'signInEnd'>;
type PreviousProfile = Pause & Pick<SettingsProfile, 'chatDisabled' | 'hiddenPages' | 'excluded' | 'tabRules'>;

/** A sign-in ended or began, or a guest came to another server. */
export type Change = SignInEnd | 'signed-in' | 'moved';

/** How it is when somebody has gone on after a pause. */
export const RESUMED: Pause = { paused: false, pausedByApp: false, signInEnd: '' };

const isChosen = ({ paused, pausedByApp }: Pause) => paused && !pausedByApp;

const hides = ({ chatDisabled, hiddenPages, excluded, tabRules }: PreviousProfile) =>
  chatDisabled || hiddenPages.length > 0 || excluded.length > 0 || Object.keys(tabRules).length > 0;

/** Gives nothing if nobody would be seen against their will. */
function reasonToPause(previousProfile: PreviousProfile, change: Change): SignInEnd | '' {
  switch (change) {
    case 'signed-out':
      return hides(previousProfile) ? change : '';
    // Nobody has chosen to go on as a guest.
    case 'expired':
    case 'deleted':
    case 'blocked':
    case 'unblocked':
      return change;
    case 'moved':
      return previousProfile.signInEnd;
    // Whoever signs in is seen as they were the last time.
    case 'signed-in':
      return '';
    default:
      return assertNever(change);
  }
}

export function pauseAfter(previousProfile: PreviousProfile, next: Pause, change: Change): Pause {
  const signInEnd = reasonToPause(previousProfile, change);
  const chosen = isChosen(previousProfile) || isChosen(next);
  return { paused: chosen || signInEnd !== '', pausedByApp: !chosen && signInEnd !== '', signInEnd };
}
