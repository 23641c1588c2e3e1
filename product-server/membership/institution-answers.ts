// What the account endpoint answers about institutions.
import { literal, minLength, object, picklist, pipe, string, transform } from 'valibot';
import { cleanName } from '../../app/shared/clean-text.ts';
import {
  type INSTITUTION_ACTIONS,
  INSTITUTION_COLORS,
  INSTITUTION_KINDS,
  INSTITUTION_NAME_LENGTH,
  type InstitutionActions,
  type InstitutionColor,
  MOST_EMPLOYEES,
} from '../../app/shared/membership/institutions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Account } from '../account/accounts.ts';
import type { Answers } from '../actions.ts';
import type { Ground, Member } from '../endpoint.ts';
import { offset, whole } from '../schemas.ts';

const authorized = literal(true, 'Bitte bestätige, dass du im Namen der Institution auftreten darfst.' satisfies Text);

export const institutionSchema = object({
  name: pipe(
    string(),
    transform((text) => cleanName(text, INSTITUTION_NAME_LENGTH)),
    minLength(1, 'Bitte den Namen der Institution angeben.' satisfies Text),
  ),
  kind: picklist(INSTITUTION_KINDS),
  employees: whole(1, MOST_EMPLOYEES, 'Bitte die Zahl der Mitarbeiter angeben.'),
  color: picklist(Object.keys(INSTITUTION_COLORS) as InstitutionColor[]),
  authorized,
});

export function institutionAnswers({
  accounts,
  membership: { institutions },
}: Ground): Answers<InstitutionActions, typeof INSTITUTION_ACTIONS> {
  const userRecord = ({ id }: Member) => ({ user: accounts.recordOf(accounts.find(id) as Account) });
  const organizationId = string();

  return {
    'organization-get': {
      takes: object({ memberOffset: offset }),
      run: ({ memberOffset }, { member: { id, accountType = 'private' } }) => ({
        accountType,
        items: institutions.of(id, memberOffset),
        ...institutions.pilot(),
      }),
    },
    'organization-create': {
      takes: object({ organization: institutionSchema }),
      run({ organization }, { member }) {
        institutions.create(member.id, organization);
        return userRecord(member);
      },
    },
    'organization-save': {
      takes: object({ organizationId, organization: institutionSchema }),
      run({ organizationId, organization }, { member }) {
        institutions.save(organizationId, member.id, organization);
        return {};
      },
    },
    'organization-accept': {
      takes: object({ organizationId, authorized }),
      run({ organizationId }, { member }) {
        institutions.accept(organizationId, member.id);
        return userRecord(member);
      },
    },
    'organization-invite': {
      takes: object({ organizationId, username: string() }),
      run({ organizationId, username }, { member }) {
        institutions.invite(organizationId, member.id, username.trim());
        return {};
      },
    },
    'organization-remove': {
      takes: object({ organizationId, user: string() }),
      run({ organizationId, user }, { member }) {
        institutions.remove(organizationId, member.id, user);
        return {};
      },
    },
  };
}
