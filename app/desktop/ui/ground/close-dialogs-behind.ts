// Closes dialogs that would lie behind the next one.
/**
 * What somebody opens in the window from a dialogue would lie behind all open dialogues. Returns what closes them, to
 * be called once the new thing is there. The help stands beside the page, and stays.
 */
export function closeDialogsBehind(): () => void {
  const open = [...document.querySelectorAll<HTMLDialogElement>('.dialog:modal')];
  return () => {
    // The last one closes first, so that the focus goes back the way that it came.
    for (const dialog of open.toReversed()) dialog.close();
  };
}
