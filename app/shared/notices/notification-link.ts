// The link behind a notification: it works even when the app that showed it has ended.
import { isLayerId, isServerId } from '../server-ids.ts';

/** `news` is the list of what people want from the member. */
const TYPES = ['updates', 'global', 'news', 'messages', 'profile', 'layer', 'operator'] as const;

export interface NotificationTarget {
  readonly type: (typeof TYPES)[number];
  readonly id: string;
  readonly item: string;
  /** The comment that is meant, below a layer's item. */
  readonly comment?: string;
  /** The account that the notification belongs to. */
  readonly owner: string;
}

const LONGEST = 600;
const KEYS = ['type', 'id', 'item', 'owner', 'comment'];

export function parseNotificationLink(raw: unknown): NotificationTarget | null {
  if (typeof raw !== 'string' || raw.length > LONGEST) return null;
  const url = URL.parse(raw);
  if (url?.protocol !== 'tivora:' || url.host !== 'notify' || url.pathname !== '/') return null;
  if (url.username || url.password || url.href.includes('#')) return null;
  const names = [...url.searchParams.keys()];
  if (names.some((name) => !KEYS.includes(name)) || new Set(names).size !== names.length) return null;

  const [type, id = '', item = '', owner = '', comment = ''] = KEYS.map((key) => url.searchParams.get(key) ?? '');
  const targetType = TYPES.find((each) => each === type);
  if (!targetType || [item, owner, comment].some((each) => each && !isServerId(each))) return null;
  if (comment && !(targetType === 'layer' && item)) return null;
  if (targetType === 'updates' || targetType === 'global' || targetType === 'news') {
    if (id || item) return null;
  } else if (!(targetType === 'layer' ? isLayerId : isServerId)(id)) return null;
  if (targetType === 'operator' && (item || owner)) return null;
  return { type: targetType, id, item, owner, ...(comment ? { comment } : {}) };
}

/** The link to a target, or nothing when the target could not be found again by it. */
export function notificationLink(target: Partial<NotificationTarget>): string | null {
  const parameters = new URLSearchParams();
  for (const [key, value] of Object.entries({ type: '', id: '', item: '', owner: '', ...target })) {
    if (value) parameters.set(key, value);
  }
  const link = `tivora://notify/?${parameters}`;
  return parseNotificationLink(link) ? link : null;
}
