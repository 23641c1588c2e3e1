// Asks before something is taken away for everybody.
import { html } from 'lit-html';
import { tellFailure } from '../../../page/kit/failure.ts';
import { openConfirm } from '../../../page/kit/form.ts';
import { t } from '../../../page/texts.ts';
import type { ModerationItem, ModerationKind } from '../../../shared/moderation/moderation-actions.ts';
import { invalidate } from '../faces/avatars.ts';
import { askServer } from '../ground/ask-server.ts';
import { closeWithRights } from './rights.ts';

/** What is to be deleted, with as much as is known where its button stands. */
export type RemovableItem = Pick<ModerationItem, 'id'> & Partial<Omit<ModerationItem, 'id'>>;

export function openRemoval(kind: ModerationKind, item: RemovableItem, done?: () => unknown): void {
  const { id, title, type, username } = item;
  const dialog = openConfirm({
    heading: t('Inhalt endgültig löschen?'),
    text: html`<b class="cut" dir="auto">${title || type}</b>${username ? `${t('Von {name}.', { name: username })} ` : ''}${t(
      'Diese Aktion lässt sich nicht rückgängig machen. Zugehörige Dateien und Kommentare werden beim Löschen eines Beitrags ebenfalls entfernt.',
    )}`,
    send: t('Für alle löschen'),
    repeats: true,
    async submit() {
      await askServer('moderation-delete', { kind, id });
      invalidate();
      window.dispatchEvent(new CustomEvent('tivora-moderated', { detail: { kind, id } }));
      // It is deleted, whatever becomes of the view: that is refreshed without the question, and shows its own error.
      void Promise.resolve(done?.()).catch(tellFailure);
      return { ok: true };
    },
  });
  closeWithRights(dialog);
}
