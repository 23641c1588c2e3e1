// What was public and was deleted: whether that was right, what its author says to it, and the way back.
import type { Traits } from '../action-traits.ts';
import { PUBLIC_KINDS, type PublicKind } from '../moderation/public-parts.ts';

/** How many cases one page of the list has. */
export const ARCHIVE_PAGE = 25;
export const CASE_NOTE_LENGTH = 2000;

export const REVIEW_STATES = ['pending', 'reviewing', 'upheld', 'overturned'] as const;
export type ReviewState = (typeof REVIEW_STATES)[number];
export const CONTENT_APPEAL_STATES = ['none', 'requested', 'reviewing', 'accepted', 'rejected'] as const;
export type ContentAppealState = (typeof CONTENT_APPEAL_STATES)[number];
export const ARCHIVE_KINDS = ['all', ...PUBLIC_KINDS] as const;
export type ArchiveKind = (typeof ARCHIVE_KINDS)[number];

export interface ArchivePerson {
  readonly id: string;
  readonly username: string;
}
export interface ReviewCase {
  readonly status: ReviewState;
  readonly appeal: ContentAppealState;
  readonly note: string;
  readonly decision: string;
}

/** A deleted thing as the list shows it. Times are Unix seconds. */
export interface ArchiveCard {
  readonly id: string;
  readonly kind: PublicKind;
  readonly preview: { readonly title: string; readonly body: string; readonly bodyTruncated: boolean };
  /** Tells of a chat message that it was said where everybody reads. */
  readonly publicContext?: { readonly verified: boolean; readonly kind: 'global' | 'website' };
  /** Missing when no longer available. */
  readonly author?: ArchivePerson;
  readonly deletedBy?: ArchivePerson;
  readonly deletedAt: number;
  /** The removal was asked for, and isn't certain yet. */
  readonly deletionState?: 'pending' | 'confirmed';
  readonly reason: string;
  readonly case: ReviewCase;
  /** Everybody sees it again since then. */
  readonly restoredAt?: number;
  /** The author's account is gone, and with it all that was kept. */
  readonly accountErased?: boolean;
}

export interface ArchivedFile {
  readonly id: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly available: boolean;
  /** What became of the check of its checksum. */
  readonly verification: 'pending' | 'verified' | 'missing' | 'error';
  readonly previewAction: { readonly action: 'admin-archive-file'; readonly id: string; readonly file: string };
  readonly url: string;
}

export interface ArchiveItem extends ArchiveCard {
  readonly context: string | { readonly label?: string; readonly url?: string };
  readonly files: readonly ArchivedFile[];
  /** Goes back with each change, which is refused once there is a newer version. */
  readonly version: string;
  readonly canRestore: boolean;
  readonly restoreReason?: string;
  /** A checksum of 64 hex digits over what would be put back, and over its place. */
  readonly currentStateSHA: string;
}

/** The path of archived files. Both ids below it are 32 hex digits. */
export const ARCHIVE_MEDIA = '/review.php/archive/media/';
export const archiveMediaPath = (item: string, file: string): string => `${ARCHIVE_MEDIA}${item}/${file}`;

interface CaseRequest {
  readonly id: string;
  readonly version: string;
  /** A change that is sent again with the same id gets its first answer. */
  readonly requestId: string;
}

export interface ArchiveActions {
  'admin-archive': {
    in: {
      readonly kind: ArchiveKind;
      readonly status: ReviewState | 'all';
      readonly cursor?: string;
      readonly limit: number;
    };
    out: {
      readonly items: readonly ArchiveCard[];
      readonly privateMessagesIncluded: false;
      readonly nextCursor: string | null;
    };
  };
  'admin-archive-detail': { in: { readonly id: string }; out: { readonly item: ArchiveItem } };
  'admin-archive-file': {
    in: { readonly id: string; readonly file: string };
    out: { readonly file: Pick<ArchivedFile, 'mime' | 'url' | 'size' | 'name'> };
  };
  'admin-archive-case-save': { in: CaseRequest & ReviewCase; out: object };
  'admin-archive-restore': {
    in: CaseRequest & { readonly expectedStateSHA: string };
    out: { readonly restored: true };
  };
}

const archive = (label: string) => ({ for: 'operator', from: 'admin', label, category: 'archive' }) as const;

export const ARCHIVE_ACTIONS = {
  'admin-archive': { ...archive('Löscharchiv ansehen'), again: true },
  // These two aren't marked `again`, so the log tells who read what was deleted.
  'admin-archive-detail': archive('Archivierte Inhalte öffnen'),
  'admin-archive-file': archive('Archivierte Medien ansehen'),
  'admin-archive-case-save': archive('Löschungen prüfen und Inhaltseinsprüche führen'),
  'admin-archive-restore': archive('Gelöschte Inhalte wiederherstellen'),
} as const satisfies Traits<ArchiveActions>;
