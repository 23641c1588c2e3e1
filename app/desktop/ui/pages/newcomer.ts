import { home } from '../../../shared/addresses/home.ts';
import type { AppState } from '../../../shared/app-state.ts';

/** Nobody has chosen a page yet. Who already reads a Second Layer keeps it, whatever their browser closes. */
export function isNewcomer({ rooms, workspace: { layerTarget } }: AppState): boolean {
  const url = layerTarget?.page?.url ?? layerTarget?.url;
  return rooms.length === 0 && (url === undefined || (url === home.url && !document.querySelector('.layer-frame')));
}
