// A post that is being written, as it lies in the drafts until the server has it.
//
//   absent ──typed──▶ written ──sent──▶ frozen ──confirmed──▶ absent
//                        ▲                │
//                        └────refused─────┘     Whatever else happens, the very same request goes out again.

import { newId } from '../../../page/new-id.ts';
import { fieldsOf, isRecord, itemsOf } from '../../../shared/is-record.ts';
import type { UploadedFile } from '../../../shared/layers/board-actions.ts';
import type { Discussion } from '../../../shared/layers/layer-contents.ts';
import { MOST_MEDIA, ownTitle, quoteIn, subjectOf } from '../../../shared/layers/submission.ts';
import type { Submission } from '../../../shared/layers/writing-actions.ts';
import { isServerId } from '../../../shared/server-ids.ts';

const FILE_NAME = 180;
const MEDIA_TYPE = /^(?:image\/(?:jpeg|png|webp|gif)|video\/(?:mp4|webm))$/;
/** The most stars. A review begins with them. */
const MOST_STARS = 5;

/** A file that is uploaded already, and that nobody else can see before the post is published. */
export interface DraftFile {
  readonly file: string;
  readonly name: string;
  readonly mime: string;
  readonly kind: 'image' | 'video';
}

/** The list of saved drafts reads these records, too. */
export interface PostDraft {
  readonly kind: 'layer-post';
  readonly postType: 'post' | 'review';
  readonly layerId: string;
  readonly url: string;
  /** Empty for a new post. */
  readonly contentId: string;
  /** When the post was last changed, as far as its author knew while they wrote this. */
  readonly since: number;
  readonly title: string;
  readonly text: string;
  readonly rating: number;
  readonly draftId: string;
  /** A passage of the page. Reviews have none. */
  readonly quote?: string;
  /** Items of the layer's galleries. */
  readonly attachments: readonly string[];
  readonly draftFiles: readonly DraftFile[];
  readonly submission: Submission | null;
}

/** What the editor writes: a new post, or another form of what is there. */
export interface Subject {
  readonly layer: { readonly id: string; readonly url: string };
  readonly item?: Discussion | undefined;
}

export const draftKey = ({ layer, item }: Subject): string =>
  ['layer-post', layer.id, ...(item ? [item.id] : [])].join(':');

export function draftFileOf(value: unknown): DraftFile | undefined {
  const { file, name, mime } = fieldsOf(value) as Partial<UploadedFile>;
  if (!isServerId(file) || typeof mime !== 'string' || !MEDIA_TYPE.test(mime)) return undefined;
  const kind = mime.startsWith('image/') ? 'image' : 'video';
  return { file, name: String(name || 'Anhang').slice(0, FILE_NAME), mime, kind };
}

const textIn = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** Goes on with a stored draft. It wins over the published item, even where it has no media any more. */
export function takeUp(stored: unknown, { layer, item }: Subject, passage = ''): PostDraft {
  const postType = item?.type === 'review' ? 'review' : 'post';
  const known = isRecord(stored) && stored.kind === 'layer-post' ? stored : {};
  const draft = known.layerId === layer.id && known.postType === postType ? known : undefined;
  const draftId = isServerId(draft?.draftId) ? draft.draftId : newId();
  const media = draft ? itemsOf(draft.attachments) : (item?.attachments.map(({ id }) => id) ?? []);
  const attachments = media.filter(isServerId).slice(0, MOST_MEDIA);
  const files = itemsOf(draft?.draftFiles).flatMap((file) => draftFileOf(file) ?? []);
  const sentBefore = isRecord(draft?.submission) ? (draft.submission as unknown as Submission) : undefined;
  const rating = Number(draft?.rating ?? item?.rating);
  return {
    kind: 'layer-post',
    postType,
    layerId: layer.id,
    url: layer.url,
    contentId: item?.id ?? '',
    since: Number(draft?.since ?? item?.edited ?? 0),
    title: textIn(draft?.title) ?? (item ? ownTitle(item) : ''),
    text: textIn(draft?.text) ?? item?.body ?? '',
    rating: rating >= 1 && rating <= MOST_STARS ? Math.round(rating) : MOST_STARS,
    draftId,
    ...(postType === 'post' ? { quote: textIn(draft?.quote) ?? (passage || item?.quote || '') } : {}),
    attachments,
    draftFiles: files.slice(0, MOST_MEDIA - attachments.length),
    submission: sentBefore?.requestId === draftId && sentBefore.layer === layer.id ? sentBefore : null,
  };
}

export const isBlank = ({ title, text, quote = '', rating, attachments, draftFiles, submission }: PostDraft): boolean =>
  !`${title}${text}${quote}`.trim() &&
  rating === MOST_STARS &&
  !attachments.length &&
  !draftFiles.length &&
  !submission;

/** The field that keeps it from being published. */
export function missingIn({ postType, title, text, quote = '' }: PostDraft): 'text' | 'quote' | undefined {
  if (!subjectOf(title, text) || (postType === 'review' && !text.trim())) return 'text';
  return quoteIn(quote) === undefined ? 'quote' : undefined;
}

export function submissionOf(draft: PostDraft, item?: Discussion): Submission {
  const { layerId, title, text, rating, draftId, attachments, draftFiles } = draft;
  const quote = quoteIn(draft.quote ?? '') ?? '';
  return {
    ...(item ? { id: item.id, since: draft.since } : { type: 'post' }),
    layer: layerId,
    title: subjectOf(title, text),
    body: text,
    rating,
    // An empty quote takes away the one that was there.
    ...(draft.postType === 'post' && (quote || item?.quote) ? { quote } : {}),
    requestId: draftId,
    draftId,
    attachments,
    draftFiles: draftFiles.map(({ file }) => file),
  };
}
