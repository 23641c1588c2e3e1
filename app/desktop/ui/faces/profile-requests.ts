// Asks about people. A profile that was read a moment ago answers again, however often one rests on a name; whatever may
// change one forgets them all first.

import { t } from '../../../page/texts.ts';
import { UserError } from '../../../shared/user-error.ts';

type Reply = Readonly<Record<string, unknown>>;

export interface ProfileRequestParts {
  ask(action: string, fields: object): Promise<Reply>;
  /** Account, server, way of reading, and how often people have changed. When it differs, all is read anew. */
  identity(): string;
}

const FRESH = 15_000;
const KEPT = 24;
/** The actions that change no profile. */
const READS = new Set([
  'profile-posts',
  'profile-comments',
  'profile-friends',
  'profile-contributions',
  'friendships',
  // This list is asked for again and again: if that forgot the profiles, a name's card would never have one ready.
  'friends-online',
  'favorites',
  'public-share-link',
  'public-share-resolve',
]);

export function createProfileRequests({ ask, identity }: ProfileRequestParts, now = () => performance.now()) {
  let owner = '';
  /** The replies by their request, the earliest first. */
  const cachedReplies = new Map<string, { readonly reply: Reply; readonly at: number }>();
  const runningRequests = new Map<string, Promise<Reply>>();
  /** Counts the changes: the answer to an earlier request may be outdated, and isn't kept. */
  let changes = 0;

  function forget(): void {
    changes++;
    cachedReplies.clear();
    runningRequests.clear();
  }

  async function read(key: string, fields: object): Promise<Reply> {
    const [before, asOf] = [owner, changes];
    const reply = await ask('profile-get', fields);
    if (identity() !== before) throw UserError.of(t('Das Konto wurde gewechselt. Bitte erneut öffnen.'));
    if (asOf !== changes) return reply;
    cachedReplies.set(key, { reply, at: now() });
    for (const [first] of cachedReplies) if (cachedReplies.size > KEPT) cachedReplies.delete(first);
    return reply;
  }

  async function request(action: string, fields: object): Promise<Reply> {
    if (owner !== identity()) forget();
    owner = identity();
    if (action !== 'profile-get') {
      const mayChange = !READS.has(action);
      if (mayChange) forget();
      try {
        const reply = await ask(action, fields);
        // A request made meanwhile may have been answered with what held before.
        if (mayChange) forget();
        return reply;
      } catch (error) {
        // The person may have blocked the reader, or be gone.
        forget();
        throw error;
      }
    }
    const key = JSON.stringify(fields);
    const last = cachedReplies.get(key);
    if (last && now() - last.at < FRESH) return last.reply;
    const running = runningRequests.get(key) ?? read(key, fields);
    runningRequests.set(key, running);
    return running.finally(() => runningRequests.get(key) === running && runningRequests.delete(key));
  }
  return { request, forget };
}
