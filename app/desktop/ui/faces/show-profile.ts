// The way to somebody's profile for what stands in profiles itself: names, menus and lists of friends.
import type { ProfileTarget } from '../../../shared/people/people-actions.ts';

type Show = (target: ProfileTarget) => unknown;
let show: Show = () => {};

export function useProfiles(shown: Show): void {
  show = shown;
}

export const showProfile = (target: ProfileTarget): void => void show(target);
