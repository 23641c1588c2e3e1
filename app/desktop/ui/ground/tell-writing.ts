// Wherever somebody writes, the main process hears of it: no page that they asked for before takes their place then.
import { onWriting } from '../../../page/kit/cursor.ts';
import { request } from './bridge.ts';

const paneOf = (where: Element): string | undefined =>
  document.body.contains(where) ? where.closest<HTMLElement>('.dock-pane')?.dataset.pane : 'website';

export function tellWriting(): void {
  // Each time: between two letters, another page may have been asked for elsewhere.
  onWriting((where) => void request('writing', paneOf(where)).catch(() => {}));
}
