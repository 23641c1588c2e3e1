import { html, nothing } from 'lit-html';
import { suggestAddresses } from '../../../page/account/address-suggestions.ts';
import { savePersonalChanges } from '../../../page/account/personal-changes.ts';
import { addressFields, birthField, nameFields, personalDataIn } from '../../../page/account/personal-fields.ts';
import { countryLabel } from '../../../page/kit/country-field.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { cancel, type FormContent, openForm } from '../../../page/kit/form.ts';
import { toast } from '../../../page/kit/toast.ts';
import { locale, t } from '../../../page/texts.ts';
import type { PersonalData } from '../../../shared/account/account-record.ts';
import { fullName } from '../../../shared/account/full-name.ts';
import { timeText } from '../../../shared/formats.ts';
import { item, type OpenSection } from '../section.ts';
import { askForCodes, emailItem } from './email.ts';

export const openPersonal: OpenSection = (page) => {
  let data: PersonalData | undefined;
  let problem = '';
  async function load(): Promise<void> {
    try {
      ({ profile: data } = await page.ask('profile-read', {}));
      problem = '';
    } catch (error) {
      problem = failureText(error);
    }
    page.redraw();
  }
  void load();
  askForCodes(page);

  let opening = false;
  /**
   * Opens the form with what is stored now. Another tab may have changed that: saved from here, the old data would come
   * back.
   */
  async function edit(): Promise<void> {
    if (opening) return;
    opening = true;
    page.redraw();
    await load();
    opening = false;
    page.redraw();
    if (problem) toast(problem, { tone: 'bad' });
    else if (data) openForm(form(data));
  }

  const form = (known: PersonalData, save = savePersonalChanges(page.manage, known)): FormContent => ({
    heading: t('Persönliche Angaben'),
    className: 'personal-dialog',
    send: t('Angaben speichern'),
    fields:
      () => html`<div class="personal-data" ${suggestAddresses(page.ask)}>${birthField('account-profile-', known.birthDate)}
      ${nameFields('account-profile-', known, 'w2', true)} ${addressFields('account-profile-', known)}</div>`,
    more: cancel,
    async submit(given) {
      data = await save(personalDataIn(given));
      toast(t('Deine Angaben wurden gespeichert.'));
      page.redraw();
      return { ok: true };
    },
  });

  const personalItem = () => {
    if (!data) {
      const again = html`<button type="button" class="btn line" @click=${load}>${t('Erneut versuchen')}</button>`;
      return item({
        heading: page.user.username,
        text: problem || t('Wird geladen …'),
        ...(problem ? { act: again } : {}),
      });
    }
    const known = data;
    return item({
      heading: fullName(known),
      text: [dateOf(known.birthDate), addressIn(known)].filter(Boolean).join(' · '),
      act: html`<button type="button" id="account-profile-edit" class="btn line" aria-label=${t('Persönliche Angaben bearbeiten')}
        aria-disabled=${opening || nothing} @click=${edit}>${t('Bearbeiten')}</button>`,
    });
  };

  return { heading: t('Persönliche Angaben'), items: () => html`${personalItem()}${emailItem(page)}` };
};

const dateOf = (day: string) => timeText(Date.parse(day), 'shortBirthday', locale());

/** The address in one line, as on an envelope. */
function addressIn({ street, houseNumber, addressLine2, postalCode, city, country }: PersonalData): string {
  const lines = [[street, houseNumber], [addressLine2], [postalCode, city], [countryLabel(country)]];
  return lines
    .map((words) => words.filter(Boolean).join(' '))
    .filter(Boolean)
    .join(', ');
}
