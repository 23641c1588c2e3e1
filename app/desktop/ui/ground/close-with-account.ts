import type { OpenDialog } from '../../../page/kit/dialog.ts';
import { appState, onState } from './state.ts';

/**
 * For dialogs about somebody's own account or profile: they close when another one signs in. Anyone who only begins to
 * read anonymously keeps them; see `closeForOthers`. Time in them counts as time with profiles.
 */
export function closeWithAccount({ element, signal, dismiss }: OpenDialog): void {
  element.dataset.people = '';
  const account = appState()?.account?.id;
  onState((state) => state.account?.id !== account && dismiss(), signal);
}

/** For words that go out in the name of whoever is signed in. As after Escape, their author finds them again. */
export function closeForNextAuthor({ signal, dismiss }: Pick<OpenDialog, 'signal' | 'dismiss'>): void {
  const author = appState()?.account?.id;
  onState(({ account }) => author && account && account.id !== author && dismiss(), signal);
}
