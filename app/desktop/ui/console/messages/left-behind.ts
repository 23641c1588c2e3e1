// What somebody was writing when they went to another page, such as to look up a name.
import type { OperatorMessageDraft } from '../../../../shared/console/messages-actions.ts';
import type { Chosen } from './chooser.ts';

interface LeftBehind {
  readonly draft: OperatorMessageDraft;
  readonly chosen: Chosen;
}

let words: LeftBehind | undefined;

export function leaveBehind(written: LeftBehind | undefined): void {
  words = written;
}

export function takeUp(): LeftBehind | undefined {
  const found = words;
  words = undefined;
  return found;
}

// It would go with the window, and no field shows it there.
window.addEventListener('tivora-admin-may-close', (event) => words && event.preventDefault());
