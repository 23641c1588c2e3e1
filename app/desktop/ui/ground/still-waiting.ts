// Tells whether somebody still waits for an answer that opens or closes something: the same person, who looks at the
// same view and has begun to write nowhere else.
//   const waits = stillWaiting();
//   const { id } = await ask(…);
//   if (waits()) open(id);
import { wishForCursor } from '../../../page/kit/cursor.ts';
import { appState, ownerOf } from './state.ts';

/** This page, and for a frame also the page of the window around it. */
const pages = () => (globalThis.frameElement ? [window.parent.document, document] : [document]);

/** Which side of the window somebody works on is no part of it: the very press that waits may have changed that. */
function viewNow(): string {
  const state = appState();
  return state ? `${ownerOf(state)}|${state.workspace?.conversation}` : '';
}
const dialogIn = (page: Document) => [...page.querySelectorAll('dialog:modal')].at(-1);

export function stillWaiting(): () => boolean {
  const [view, dialogs, wish] = [viewNow(), pages().map(dialogIn), wishForCursor()];
  return () => viewNow() === view && pages().every((page, at) => dialogIn(page) === dialogs[at]) && !wish.hasWritten();
}
