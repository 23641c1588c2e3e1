// What a profile has to be like before it can be saved. The apps of the last release go on asking a newer server: they
// leave out what they don't know, and send what there is no more. So no field has to be there, and unknown ones are
// passed over.
import {
  array,
  check,
  exactOptional,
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
  type ProfileChanges,
  type ProfileField,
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
  const all = Object.fromEntries(PROFILE_FIELDS.map((field) => [field, exactOptional(schema(field))]));
  return object(all) as unknown as GenericSchema<unknown, Readonly<Partial<Record<ProfileField, Value>>>>;
}
function fieldSchema(field: ProfileField): GenericSchema<unknown, string> {
  if (field === 'birthDate') return birthDate;
  return field === 'website' || field === 'socialLink' ? link(FIELD_LENGTHS[field]) : short(FIELD_LENGTHS[field]);
}

export const profileSchema: GenericSchema<unknown, ProfileChanges> = object({
  displayNameMode: exactOptional(picklist(['', 'legacy', 'username', 'real', 'company'])),
  fields: exactOptional(each(fieldSchema)),
  contacts: exactOptional(
    pipe(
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
  ),
  visibility: exactOptional(each(() => audience)),
  avatar: exactOptional(string()),
  cover: exactOptional(string()),
  friendsVisibility: exactOptional(audience),
  friendRequests: exactOptional(picklist(['everyone', 'nobody'])),
  messages: exactOptional(picklist(CONSENTS)),
  groupInvitations: exactOptional(picklist(CONSENTS)),
});
