// How groups, roles and the origin of rights are put into words.
import type {
  AccessAccount,
  AccessModel,
  PermissionGroup,
  RightsRecord,
} from '../../../../shared/console/access-actions.ts';
import { ROLE_NAMES } from '../../../../shared/console/roles.ts';
import { wordFor } from '../../../../shared/word-for.ts';

type Groups = Pick<AccessModel, 'groups'>;

export const NO_GROUP = 'Keine eigens zugewiesene Gruppe';
export const NOT_CONFIRMED = 'Keine Freigabe bestätigt';

export const roleName = (role: string): string => wordFor(ROLE_NAMES, role);

export const groupNames = ({ groups }: Groups, ids: readonly string[] = []): string =>
  ids.map((id) => groups.find((group) => group.id === id)?.name ?? id).join(', ') || NO_GROUP;

export function kindOf({ role, adminMode }: Pick<AccessAccount, 'role' | 'adminMode'>): string {
  if (role !== 'admin' || !adminMode) return roleName(role);
  return adminMode === 'full' ? 'Voller Administrator' : 'Eingeschränkter Administrator';
}

export function modeName({ builtin, mode }: Pick<PermissionGroup, 'builtin' | 'mode'>): string {
  if (builtin) return 'Geschützte Rollenvorlage';
  return mode === 'base' ? 'Eigene Grundrechte · ersetzt Rollenvorlage' : 'Zusätzliche Freigaben';
}

/** Some servers give an account its rights as a record of their own, others beside its name. */
export const rightsIn = (account: AccessAccount): Partial<RightsRecord> => account.permissions ?? account;

export function baselineOf(model: Groups, rights: Partial<RightsRecord>): string {
  const { role, usesLegacyPreset, baseGroups, additionalGroups } = rights;
  if (role === 'owner') {
    return 'Geschützter Inhaber: Die feste Inhaberidentität folgt den serverseitigen Sicherheitsgrenzen und wird nicht durch Gruppen ersetzt.';
  }
  const more = `Zusätzliche Freigaben: ${groupNames(model, additionalGroups)}.`;
  if (usesLegacyPreset === false) {
    return `Rollenvorlage ist nicht aktiv. Eigene Grundrechte: ${groupNames(model, baseGroups)}. ${more} Eigene Anmeldung und persönliche Sicherheit folgen den festen Serverregeln.`;
  }
  if (usesLegacyPreset) return `Die geschützte Rollenvorlage ist aktiv. ${more}`;
  return 'Die Herkunft der Grundrechte wurde noch nicht vollständig vom Server bestätigt.';
}
