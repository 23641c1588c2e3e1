// What operators are answered about institutions: who they are, who speaks for them, and whether that was checked.
import { boolean, exactOptional, maxLength, null_, number, object, picklist, pipe, string } from 'valibot';
import {
  type InstitutionTariff,
  type ORGANIZATIONS_ACTIONS,
  ORGANIZATIONS_PAGE,
  type OrganizationEntry,
  type OrganizationMember,
  type OrganizationsActions,
} from '../../../app/shared/console/organizations-actions.ts';
import {
  INSTITUTION_COLORS,
  INSTITUTION_NAME_LENGTH,
  type InstitutionColor,
  type InstitutionKind,
  MEMBER_PAGE,
} from '../../../app/shared/membership/institutions.ts';
import type { Ground } from '../../endpoint.ts';
import { billingOf, institutionPrice, TARIFF_FIELDS } from '../../membership/billing-settings.ts';
import { revisionOf } from '../../membership/institutions.ts';
import { id, offset } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import { small } from '../../text-functions.ts';
import type { Area } from '../console-answers.ts';
import { RESTING_IN_PILOT } from './billing-lists.ts';

const KINDS: Readonly<Record<InstitutionKind, string>> = {
  company: 'Unternehmen',
  publisher: 'Verlag / Medien',
  embassy: 'Botschaft / diplomatische Vertretung',
  public: 'Öffentliche Einrichtung',
  nonprofit: 'Verein / gemeinnützige Institution',
  other: 'Andere Institution',
};
const PRINCIPLE =
  'Ein Zugang gehört immer einer Person. Geteilte Konten sind nicht vorgesehen. Wer eine Institution anlegt, verwaltet sie und lädt alle weiteren Vertreter ein.';

const COUNTS = `SELECT (SELECT count(*) FROM institutions) AS institutions,
  (SELECT count(*) FROM representatives WHERE status = 'active') AS representatives,
  (SELECT count(*) FROM institutions WHERE verified) AS verified`;
/** The members of an institution come as one text: a page of them, and one more that tells whether there are others. */
const LIST = `SELECT institutions.*, (SELECT username FROM accounts WHERE accounts.id = owner) AS responsibleName,
    (SELECT paid_until FROM contracts WHERE contracts.institution = institutions.id AND state = 'active') AS paidUntil,
    (SELECT count(*) FROM representatives WHERE institution = institutions.id AND status = 'active') AS representatives,
    (SELECT count(*) FROM representatives WHERE institution = institutions.id AND status <> 'active') AS invitations,
    (SELECT json_group_array(json_object('username', username, 'status', status,
        'role', iif(account = owner, 'owner', 'representative')))
      FROM (SELECT account, username, status FROM representatives JOIN accounts ON accounts.id = account
        WHERE institution = institutions.id ORDER BY number LIMIT ${MEMBER_PAGE + 1} OFFSET ?1)) AS members
  FROM institutions WHERE (?2 = '' OR id = ?2) AND (?3 = '' OR instr(small(name), ?3) > 0)
  ORDER BY sorted(name), id LIMIT ${ORGANIZATIONS_PAGE + 1} OFFSET ?4`;

export function organizationsArea({
  search: read,
  clock,
  settings,
  membership: { institutions },
}: Ground): Area<OrganizationsActions, typeof ORGANIZATIONS_ACTIONS> {
  const billing = billingOf(settings);

  function entryOf(row: Readonly<Record<string, unknown>>): OrganizationEntry {
    const {
      id,
      name,
      status,
      color,
      verified,
      kind,
      paidUntil,
      responsibleName,
      employees,
      representatives,
      invitations,
    } = row;
    const members: OrganizationMember[] = JSON.parse(String(row.members));
    return {
      id: String(id),
      name: String(name),
      status: String(status),
      color: String(color),
      revision: revisionOf(row),
      public: {
        color: INSTITUTION_COLORS[color as InstitutionColor],
        verified: verified === 1,
        kindLabel: KINDS[kind as InstitutionKind],
      },
      ...(responsibleName !== null && { responsibleName: String(responsibleName) }),
      employees: Number(employees),
      representatives: Number(representatives),
      invitations: Number(invitations),
      billing: {
        draftBaseMonthlyCents: institutionPrice(billing.now().values, Number(employees)) || null,
        seats: { includedSeats: institutions.seatsOf(String(id)) },
      },
      members: members.slice(0, MEMBER_PAGE),
      membersMore: members.length > MEMBER_PAGE,
      ...(paidUntil !== null && { paidUntil: seconds(paidUntil) }),
    };
  }

  return {
    answers: {
      'admin-organizations': {
        takes: object({
          search: exactOptional(pipe(string(), maxLength(INSTITUTION_NAME_LENGTH))),
          offset: exactOptional(offset),
          organizationId: exactOptional(id),
          memberOffset: exactOptional(offset),
        }),
        async run({ search = '', offset = 0, organizationId = '', memberOffset = 0 }) {
          const [institutionRows, [counts], [resting]] = await Promise.all([
            read(LIST, memberOffset, organizationId, small(search.trim()), offset),
            read(COUNTS),
            read(RESTING_IN_PILOT, clock.now()),
          ]);
          const { revision, values } = billing.now();
          return {
            items: institutionRows.slice(0, ORGANIZATIONS_PAGE).map(entryOf),
            more: institutionRows.length > ORGANIZATIONS_PAGE,
            counts: { ...counts },
            settings: { ...tariffIn(values), revision },
            principle: PRINCIPLE,
            palette: INSTITUTION_COLORS,
            restingInPilot: Number(resting?.count),
            at: seconds(clock.now()),
          };
        },
      },
      'admin-organization-save': {
        takes: object({
          organizationId: id,
          verified: boolean(),
          status: picklist(['active', 'suspended']),
          color: picklist(Object.keys(INSTITUTION_COLORS) as InstitutionColor[]),
          revision: exactOptional(pipe(string(), maxLength(100))),
        }),
        run({ organizationId, revision, ...state }, { log }) {
          const target = { kind: 'institution', id: organizationId };
          log(target);
          log(target, institutions.decide(organizationId, state, revision), state);
          return {};
        },
      },
      'admin-organizations-settings': {
        takes: object({ ...TARIFF_FIELDS, revision: number(), additionalRepresentativeCents: null_() }),
        run({ revision, additionalRepresentativeCents: _, ...wanted }, { log }) {
          const target = { kind: 'setting', id: 'billing' };
          log(target);
          const { before, after } = billing.change(revision, wanted);
          log(target, tariffIn(before), tariffIn(after));
          return {};
        },
      },
    },
  };
}

const tariffIn = ({
  baseEmployeeCents,
  baseCapCents,
  registrationEnabled,
  pilotFree,
  tariffApproved,
  billingEnabled,
}: InstitutionTariff): InstitutionTariff => ({
  baseEmployeeCents,
  baseCapCents,
  registrationEnabled,
  pilotFree,
  tariffApproved,
  billingEnabled,
});
