// What the archive calls things, and which cases its reader may see.
import {
  type ArchiveCard,
  type ArchiveKind,
  type ArchivePerson,
  CONTENT_APPEAL_STATES,
  type ContentAppealState,
  REVIEW_STATES,
  type ReviewState,
} from '../../../../shared/console/archive-actions.ts';
import type { Page } from '../page.ts';

export const KINDS: Readonly<Record<ArchiveKind, string>> = {
  all: 'Alle öffentlichen Inhalte',
  content: 'Beiträge & Rezensionen',
  comment: 'Kommentare',
  'profile-post': 'Öffentliche Profilbeiträge',
  'profile-comment': 'Öffentliche Profilkommentare',
  'profile-media': 'Öffentliche Medien',
  rating: 'Bewertungen',
  chat: 'Öffentliche Global- & Webseitenchats',
};
export const REVIEWS: Readonly<Record<ReviewState, string>> = {
  pending: 'Zu prüfen',
  reviewing: 'In Prüfung',
  upheld: 'Löschung bestätigt',
  overturned: 'Entscheidung aufgehoben',
};
export const APPEALS: Readonly<Record<ContentAppealState, string>> = {
  none: 'Kein Einspruch',
  requested: 'Einspruch eingegangen',
  reviewing: 'Einspruch in Prüfung',
  accepted: 'Einspruch angenommen',
  rejected: 'Einspruch abgelehnt',
};

type Case = Partial<ArchiveCard['case']> | undefined;
export const reviewOf = (given: Case): ReviewState => REVIEW_STATES.find((each) => each === given?.status) ?? 'pending';
export const appealOf = (given: Case): ContentAppealState =>
  CONTENT_APPEAL_STATES.find((each) => each === given?.appeal) ?? 'none';
/** Whether the author of the deleted thing waits for an answer. */
export const isWaiting = (given: Case): boolean => ['requested', 'reviewing'].includes(appealOf(given));

export const ERASED = 'Inhalt nach Kontolöschung entfernt';
export const CONFLICT = 'Der Vorgang hat sich geändert. Deine Eingaben bleiben erhalten; lade den aktuellen Stand neu.';

export const personText = (person: ArchivePerson | undefined): string =>
  person ? `${person.username || 'Konto nicht mehr verfügbar'} · ${person.id}` : 'Nicht mehr verfügbar';

export const mayReadChats = (page: Page): boolean => !page.offline && page.may('admin-content-report-chat-detail');

/**
 * Whether a case may be shown, whatever the server sends: nothing that was said in private, and chats only to readers
 * with a right to them.
 */
export function isShown(page: Page, { kind, publicContext }: ArchiveCard): boolean {
  if (!Object.hasOwn(KINDS, kind) || (kind as ArchiveKind) === 'all') return false;
  if (kind !== 'chat') return true;
  const isPublic = publicContext?.verified === true && ['global', 'website'].includes(publicContext.kind);
  return isPublic && mayReadChats(page);
}
