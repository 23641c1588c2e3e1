// What stands in public, and who looks after it. Lists, reports, copies, deletion and restoring all ask here.
import type { ContentType } from '../layers/layer-contents.ts';

/** Each of these can be taken away for everybody, by its kind and id. */
export const PUBLIC_KINDS = [
  'content',
  'comment',
  'rating',
  'chat',
  'profile-post',
  'profile-comment',
  'profile-media',
] as const;
export type PublicKind = (typeof PUBLIC_KINDS)[number];

/** Things in a Second Layer count by their type. People and pages can only be reported. */
export type PublicPart = Exclude<PublicKind, 'content'> | ContentType | 'user' | 'layer';

export const partOf = (kind: PublicKind, type: string = 'post'): PublicPart =>
  kind === 'content' ? (type as ContentType) : kind;

/** Moderators care for what is written. All else takes a right beside that, which by role begins with admins. */
const OWN_RIGHTS = {
  review: 'moderation-ratings',
  rating: 'moderation-ratings',
  image: 'moderation-media',
  video: 'moderation-media',
  'profile-media': 'moderation-media',
  chat: 'admin-content-report-chat-detail',
  post: undefined,
  comment: undefined,
  'profile-post': undefined,
  'profile-comment': undefined,
  user: undefined,
  layer: undefined,
} as const satisfies Readonly<Record<PublicPart, string | undefined>>;

export const rightTo = (part: PublicPart): Exclude<(typeof OWN_RIGHTS)[PublicPart], undefined> | undefined =>
  OWN_RIGHTS[part];

export const partsFor = (may: (right: NonNullable<ReturnType<typeof rightTo>>) => boolean): PublicPart[] =>
  (Object.keys(OWN_RIGHTS) as PublicPart[]).filter((part) => {
    const right = rightTo(part);
    return right === undefined || may(right);
  });
