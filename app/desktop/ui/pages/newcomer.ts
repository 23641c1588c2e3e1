import { home } from '../../../shared/addresses/home.ts';
import type { AppState } from '../../../shared/app-state.ts';

/** Nobody has chosen a page yet. Anyone who already reads a Second Layer keeps it, whatever their browser closes. */
export function isNewcomer({ rooms, workspace: { layerTarget } }: AppState): boolean {
  const url = layerTarget?.page?.url ?? layerTarget?.url;
  return rooms.length === 0 && (url === undefined || (url === home.url && !document.querySelector('.layer-frame')));
}

const FIRST_VISIT = 'tivora-first-visit';

/**
 * With the first snapshot: a profile that no page has used before is somebody's first visit. It lasts until the app
 * ends, also when they register meanwhile, or choose another language.
 */
export function noteFirstVisit({ migratePreferences }: AppState): void {
  if (migratePreferences) sessionStorage.setItem(FIRST_VISIT, 'true');
}
/** Anyone who has been here before is greeted as such. */
export const isFirstVisit = (): boolean => sessionStorage.getItem(FIRST_VISIT) !== null;
