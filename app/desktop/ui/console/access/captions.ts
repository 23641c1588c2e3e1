// What functions and their areas are called where rights are given. All others have the words that the server sends.
import {
  type AccessModel,
  type ConsoleCapability,
  isAboutConversations,
} from '../../../../shared/console/access-actions.ts';
import { ownOf, wordFor } from '../../../../shared/word-for.ts';

const CAPTIONS: Readonly<Record<string, string>> = {
  'admin-access': 'Gruppen und Zugriff ansehen',
  'admin-access-groups': 'Verwaltungsgruppen ansehen',
  'admin-access-group-save': 'Gruppen und Gruppenrechte ändern',
  'admin-access-user-save': 'Persönliche Zugriffsrechte ändern',
  'admin-activity': 'Änderungsprotokoll lesen',
  'admin-activity-export': 'Protokollausschnitt exportieren',
  'admin-archive': 'Löscharchiv lesen',
  'admin-archive-detail': 'Archivierten Inhalt prüfen',
  'admin-archive-file': 'Gesicherte öffentliche Medien ansehen',
  'admin-archive-restore': 'Öffentlichen Inhalt wiederherstellen',
  'admin-archive-case-save': 'Prüfung und Inhaltseinspruch bearbeiten',
  'moderation-media': 'Öffentliche Medien ansehen und moderieren',
  'moderation-ratings': 'Bewertungen ansehen und moderieren',
  'moderation-list': 'Öffentliche Inhalte ansehen',
  'moderation-delete': 'Öffentliche Inhalte löschen',
  'admin-content-reports': 'Öffentliche Inhaltsmeldungen lesen',
  'admin-content-report-update': 'Inhaltsmeldungen bearbeiten',
  'admin-content-report-delete': 'Gemeldeten öffentlichen Inhalt löschen',
  'admin-content-report-chat-detail': 'Gemeldete öffentliche Chatnachricht prüfen',
  'admin-content-report-chat-resolve': 'Öffentliche Chatmeldung abschließen',
  'admin-users': 'Nutzerkonten ansehen',
  'admin-user-detail': 'Kontodetails ansehen',
  'admin-user-update': 'Verwaltungsrolle ändern',
  'admin-restrict': 'Zugangssperren verwalten',
  'admin-appeals': 'Zugangseinsprüche lesen',
  'admin-appeal-update': 'Zugangseinsprüche bearbeiten',
  'admin-tickets': 'Feedback lesen',
  'admin-ticket-detail': 'Feedbackverlauf ansehen',
  'admin-ticket-image': 'Feedback-Anhang ansehen',
  'admin-ticket-update': 'Feedback bearbeiten',
  'admin-overview': 'Systemübersicht ansehen',
  'admin-nav-health': 'Bereichsstatus ansehen',
  'admin-moderation-counters': 'Meldungs- und Feedbackzähler lesen',
  'admin-downloads': 'Freigegebene Downloads ansehen',
  'admin-feature-center': 'Funktionsübersicht ansehen',
  'admin-feature-save': 'Betriebseinstellungen ändern',
};

const CATEGORIES: Readonly<Record<string, string>> = {
  access: 'Gruppen & Zugriff',
  activity: 'Änderungsprotokoll',
  archive: 'Löscharchiv',
  moderation: 'Öffentliche Inhalte',
  content: 'Öffentliche Inhalte',
  users: 'Nutzerkonten',
  user: 'Nutzerkonten',
  ticket: 'Feedback',
  tickets: 'Feedback',
  appeal: 'Einsprüche',
  appeals: 'Einsprüche',
  billing: 'Abrechnung',
  twofactor: 'Persönliche Sicherheit',
  feature: 'Betriebseinstellungen',
  storage: 'Speicher',
  system: 'System',
  operator: 'Servicehinweise',
  development: 'Entwicklung',
  xp: 'XP & Stufen',
};

export interface FunctionCaption {
  readonly id: string;
  readonly caption: string;
  readonly category: string;
  readonly delegable: boolean;
}

const shownAs = ({ id, label, category, delegable }: ConsoleCapability): FunctionCaption => ({
  id,
  caption: ownOf(CAPTIONS, id) ?? (label || id),
  category: category ? wordFor(CATEGORIES, category) : 'Allgemein',
  delegable: delegable === true,
});

/** All functions in the server's order, without those that reach into conversations. */
export const functionsOf = ({ capabilities }: Pick<AccessModel, 'capabilities'>): FunctionCaption[] =>
  capabilities.filter(({ id }) => typeof id === 'string' && !isAboutConversations(id)).map(shownAs);
