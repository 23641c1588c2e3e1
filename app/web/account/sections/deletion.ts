import { html } from 'lit-html';
import { deletionForm } from '../../../page/account/security-forms.ts';
import { openForm } from '../../../page/kit/form.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { item, type OpenSection } from '../section.ts';

export const openDeletion: OpenSection = (page) => {
  const gone = () => {
    toast(t('Dein Konto ist gelöscht.'));
    void page.refresh();
  };
  const remove = () => openForm(deletionForm(page.manage, page.user.username, gone));
  return {
    heading: t('Konto löschen'),
    items: () =>
      item({
        heading: t('Das lässt sich nicht rückgängig machen'),
        text: t('Mit dem Konto gehen deine Beiträge, Kommentare und Nachrichten. Deine Rechnungen bleiben aufbewahrt.'),
        act: html`<button type="button" id="account-delete" class="btn bad" @click=${remove}>${t('Konto löschen')}</button>`,
      }),
  };
};
