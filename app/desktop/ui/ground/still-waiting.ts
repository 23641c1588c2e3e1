// For what opens or closes something once an answer is there: only one who still waits is led on. They are the same
// person, look at the same view, and write nowhere else.
//   const waits = stillWaiting();
//   const { id } = await ask(…);
//   if (waits()) open(id);
import { wishForCursor } from '../../../page/kit/cursor.ts';
import { appState, ownerOf } from './state.ts';

/** This page, and the window's own around a frame. */
const pages = () => (globalThis.frameElement ? [window.parent.document, document] : [document]);

/** Which side somebody works on isn't told: the very press that waits may have changed it. */
function viewNow(): string {
  const state = appState();
  return state ? `${ownerOf(state)}|${state.workspace?.conversation}` : '';
}
const dialogIn = (page: Document) => [...page.querySelectorAll('dialog:modal')].at(-1);

export function stillWaiting(): () => boolean {
  const [view, dialogs, wish] = [viewNow(), pages().map(dialogIn), wishForCursor()];
  return () => viewNow() === view && pages().every((page, at) => dialogIn(page) === dialogs[at]) && !wish.hasWritten();
}
