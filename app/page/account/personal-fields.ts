// What a person tells of themselves, when they register and later.
import { html, type TemplateResult } from 'lit-html';
import { EARLIEST_BIRTH, PERSONAL_LENGTH } from '../../shared/account/account-limits.ts';
import { PERSONAL_FIELDS, type PersonalData, type PersonalField } from '../../shared/account/account-record.ts';
import { countryField } from '../kit/country-field.ts';
import { t } from '../texts.ts';
import { textField } from './text-field.ts';

type Prefix = 'account-reg-' | 'account-profile-';

export const birthField = (prefix: Prefix, value = '', hidden = false): TemplateResult =>
  textField({
    id: `${prefix}birthDate`,
    name: 'birthDate',
    label: t('Geburtsdatum'),
    type: 'date',
    autocomplete: 'bday',
    className: 'w2',
    required: true,
    hidden,
    value,
    min: EARLIEST_BIRTH,
    max: new Date().toISOString().slice(0, 10),
    rule: t('Bitte ein gültiges Geburtsdatum angeben.'),
  });

const plain =
  (prefix: Prefix, data: Partial<PersonalData>) =>
  (name: PersonalField, label: string, autocomplete: string, className = '', fixed = false) =>
    textField({
      id: `${prefix}${name}`,
      name,
      label,
      autocomplete,
      className,
      maxlength: PERSONAL_LENGTH,
      value: data[name] ?? '',
      required: name === 'firstName' || name === 'lastName',
      readonly: fixed,
    });

/** The names stay as they were when the account began. */
export function nameFields(prefix: Prefix, data: Partial<PersonalData>, className: string, fixed = false) {
  const field = plain(prefix, data);
  return html`${field('firstName', t('Vorname'), 'given-name', className, fixed)}
    ${field('lastName', t('Nachname'), 'family-name', className, fixed)}`;
}

export function addressFields(prefix: Prefix, data: Partial<PersonalData> = {}): TemplateResult {
  const field = plain(prefix, data);
  return html`${field('street', t('Straße'), 'address-line1', 'w3')}
    ${field('houseNumber', t('Hausnummer'), 'off', 'short')}
    ${field('addressLine2', t('Adresszusatz'), 'address-line2', 'w2 rest')}
    ${field('postalCode', t('Postleitzahl'), 'postal-code', 'short')}
    ${field('city', t('Ort'), 'address-level2', 'w3 rest')}
    ${countryField({ id: `${prefix}country`, name: 'country', label: t('Land'), value: data.country ?? '', className: 'w2' })}`;
}

export const personalDataIn = (form: FormData): PersonalData =>
  Object.fromEntries(PERSONAL_FIELDS.map((name) => [name, String(form.get(name) ?? '')])) as PersonalData;
