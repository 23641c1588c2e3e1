// Shares in one's own timeline what stands elsewhere.
import { html } from 'lit-html';
import { openForm } from '../../../page/kit/form.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import type { ShareKind } from '../../../shared/addresses/share-target.ts';
import { type Audience, POST_LENGTH } from '../../../shared/people/profile.ts';
import { askPeople } from '../faces/ask-people.ts';
import { audienceField } from '../faces/audiences.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { openProfile } from '../ground/dialogues.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';

export function openTimelineShare(kind: ShareKind, target: string): void {
  // However often somebody presses, the server takes the same id once.
  const requestId = newId();
  const form = openForm({
    heading: t('In deiner Chronik teilen'),
    send: t('Jetzt teilen'),
    repeats: true,
    fields: () => html`<label class="field"><span>${t('Dein Kommentar (freiwillig)')}</span>
        <textarea class="input" name="body" rows="4" dir="auto" maxlength=${POST_LENGTH} placeholder=${t('Deine Gedanken dazu …')}></textarea></label>
      <div class="field"><span>${t('Sichtbarkeit')}</span>${audienceField({ name: 'audience', label: t('Sichtbarkeit'), value: 'public', wide: true })}</div>
      <p class="note">${t('Das Original bleibt mit seinem Autor verknüpft. Kommentare und Bewertungen zu deinem geteilten Beitrag findest du in deiner Chronik.')}</p>`,
    async submit(data) {
      const [body, audience] = [String(data.get('body')), data.get('audience') as Audience];
      await sendOnce(`profile-share:${kind}:${target}`, body, requestId, (requestId) =>
        askPeople('profile-share', { kind, target, body, audience, requestId }),
      );
      committed(form.element);
      // Anyone who has closed it meanwhile is elsewhere, or somebody else.
      if (form.signal.aborted) return { ok: true };
      form.close();
      void openProfile({ self: true });
      return { ok: true };
    },
  });
  form.element.dataset.editor = '';
  keepWords(form, `profile-share:${target}`);
  closeWithAccount(form);
}
