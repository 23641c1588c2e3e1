// What somebody was writing when they went to another page, such as to look up a name, or when their sign-in ended.
import type { OperatorMessageDraft } from '../../../../shared/console/messages-actions.ts';
import { outlast } from '../blocks/outlasting.ts';
import type { ChosenAccounts } from './chooser.ts';

interface LeftBehind {
  readonly draft: OperatorMessageDraft;
  readonly chosen: ChosenAccounts;
}

let unsavedDraft: LeftBehind | undefined;
/** While its form stands there. */
let writing = (): LeftBehind | undefined => undefined;

/** Whatever is unsaved when its page goes. */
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

// It would go with the window, and no field shows it there.
window.addEventListener('tivora-admin-may-close', (event) => unsavedDraft && event.preventDefault());
