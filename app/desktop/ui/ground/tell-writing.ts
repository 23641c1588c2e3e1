// Wherever somebody writes, the main process hears of it: no page that they asked for before takes their place then.
import { isWebsite, onWriting } from '../../../page/kit/cursor.ts';
import { request } from './bridge.ts';

const paneOf = (where: Element): string | undefined =>
  isWebsite(where) ? 'website' : where.closest<HTMLElement>('.dock-pane')?.dataset.pane;

/** The same for whoever turns to something that the main process doesn't hear of. */
export const tellTurned = (): void => void request('writing', undefined).catch(() => {});

export function tellWriting(): void {
  // Each letter is told, because another page may have been asked for elsewhere since the last one.
  onWriting((where) => void request('writing', paneOf(where)).catch(() => {}));
}
