// What somebody was writing when they went to another page, such as to look up a name, or when their sign-in ended.
import type { OperatorMessageDraft } from '../../../../shared/console/messages-actions.ts';
import { outlast } from '../blocks/outlasting.ts';
import type { ChosenAccounts } from './chooser.ts';

interface LeftBehind {
  readonly draft: OperatorMessageDraft;
  readonly chosen: ChosenAccounts;
}

let unsavedDraft: LeftBehind | undefined;
/** Gives the unsaved words while their form stands on the page. */
let writing = (): LeftBehind | undefined => undefined;

/** Keeps what is unsaved when the page with the form ends. */
export function leaveBehind(written: typeof writing, signal: AbortSignal): void {
  writing = written;
  signal.addEventListener('abort', () => {
    unsavedDraft = written();
    if (writing === written) writing = () => undefined;
  });
}

export function takeUp(): LeftBehind | undefined {
  const found = unsavedDraft;
  unsavedDraft = undefined;
  return found;
}

outlast('message', {
  written() {
    const found = writing() ?? unsavedDraft;
    return found && { draft: found.draft, chosen: [...found.chosen] };
  },
  bring({ draft, chosen }) {
    unsavedDraft ??= { draft, chosen: new Map(chosen) };
  },
});

// The words would go with the window, and no field on the current page shows them.
window.addEventListener('tivora-admin-may-close', (event) => unsavedDraft && event.preventDefault());
