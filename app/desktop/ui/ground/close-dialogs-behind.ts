// Closes dialogs that would lie behind the next one.
/**
 * What somebody opens in the window from a dialogue would lie behind it, and behind those below. Gives how all that are
 * open now make way: once it is there. The help stands beside the page, and stays.
 */
export function closeDialogsBehind(): () => void {
  const open = [...document.querySelectorAll<HTMLDialogElement>('.dialog:modal')];
  return () => {
    // The focus goes back the way that it came.
    for (const dialog of open.toReversed()) dialog.close();
  };
}
