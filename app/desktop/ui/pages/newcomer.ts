import { home } from '../../../shared/addresses/home.ts';
import type { AppState } from '../../../shared/app-state.ts';

/** Whether nobody has chosen a page yet. Anyone who reads a Second Layer keeps it, whatever their browser closes. */
export function isNewcomer({ rooms, workspace: { layerTarget } }: AppState): boolean {
  const url = layerTarget?.page?.url ?? layerTarget?.url;
  return rooms.length === 0 && (url === undefined || (url === home.url && !document.querySelector('.layer-frame')));
}

const FIRST_VISIT = 'tivora-first-visit';

/**
 * To be called with the first snapshot. A profile that no page has used before is somebody's first visit, which lasts
 * until the app ends, also when they register meanwhile, or choose another language.
 */
export function noteFirstVisit({ migratePreferences }: AppState): void {
  if (migratePreferences) sessionStorage.setItem(FIRST_VISIT, 'true');
}
export const isFirstVisit = (): boolean => sessionStorage.getItem(FIRST_VISIT) !== null;
