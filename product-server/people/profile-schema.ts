// What a profile has to be like before it can be saved.
import {
  array,
  check,
  type GenericSchema,
  literal,
  maxLength,
  object,
  picklist,
  pipe,
  rfcEmail,
  string,
  trim,
  variant,
} from 'valibot';
import { isBirthDate } from '../../app/shared/account/age.ts';
import {
  CONSENTS,
  CONTACT_LABEL_LENGTH,
  CONTACT_LENGTHS,
  FIELD_LENGTHS,
  MOST_CONTACTS,
  PROFILE_FIELDS,
  type ProfileField,
  type ProfileSettings,
} from '../../app/shared/people/profile.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { audience, link, short } from '../schemas.ts';

const birthDate = pipe(
  string(),
  check(
    (text) => text === '' || isBirthDate(text, Date.now()),
    'Bitte ein gültiges Geburtsdatum angeben.' satisfies Text,
  ),
);

const isNotEmpty = check((text: string) => text !== '');
const shared = { label: short(CONTACT_LABEL_LENGTH), audience };
const email = pipe(
  short(CONTACT_LENGTHS.email),
  trim(),
  rfcEmail('Bitte eine gültige E-Mail-Adresse eingeben.' satisfies Text),
);
const contact = variant('kind', [
  object({ kind: literal('email'), value: email, ...shared }),
  object({ kind: literal('link'), value: pipe(link(CONTACT_LENGTHS.link), isNotEmpty), ...shared }),
]);

/** One schema for each field of a profile. */
function each<Value>(schema: (field: ProfileField) => GenericSchema<unknown, Value>) {
  const all = Object.fromEntries(PROFILE_FIELDS.map((field) => [field, schema(field)]));
  return object(all) as unknown as GenericSchema<unknown, Readonly<Record<ProfileField, Value>>>;
}
function fieldSchema(field: ProfileField): GenericSchema<unknown, string> {
  if (field === 'birthDate') return birthDate;
  return field === 'website' || field === 'socialLink' ? link(FIELD_LENGTHS[field]) : short(FIELD_LENGTHS[field]);
}

export const profileSchema: GenericSchema<unknown, ProfileSettings> = object({
  displayNameMode: picklist(['', 'legacy', 'username', 'real', 'company']),
  fields: each(fieldSchema),
  contacts: pipe(
    array(contact),
    maxLength(100),
    check(
      (all) =>
        (['email', 'link'] as const).every(
          (kind) => all.filter((each) => each.kind === kind).length <= MOST_CONTACTS[kind],
        ),
      'Bitte höchstens fünf weitere E-Mail-Adressen und zehn Links angeben.' satisfies Text,
    ),
  ),
  visibility: each(() => audience),
  avatar: string(),
  cover: string(),
  friendsVisibility: audience,
  friendRequests: picklist(['everyone', 'nobody']),
  messages: picklist(CONSENTS),
  groupInvitations: picklist(CONSENTS),
});
