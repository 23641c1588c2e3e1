// The way back for what was deleted: whether its author and its place are still there, and whether nothing has taken it
// since.

import type { RatedKind } from '../../app/shared/layers/ratings.ts';
import type { Ground } from '../endpoint.ts';
import { createLayerRestore } from '../layers/restore.ts';
import { createProfileRestore } from '../people/restore.ts';
import { isPublicPost } from '../people/rights.ts';
import type { KeptRow } from './kept-texts.ts';

type CopiedRecord = Readonly<Record<string, unknown>>;

export interface Restoring {
  /** Tells why the thing can't come back; nothing where it can. */
  refusal(rows: readonly KeptRow[]): string | undefined;
  /** Has to run within a transaction, and only where there is no refusal. */
  restore(rows: readonly KeptRow[]): void;
}

const NEWER = 'Die Person hat dort inzwischen neue Sterne vergeben.';
const THERE_AGAIN = 'Dieser Inhalt steht wieder an seinem Platz.';
const NO_PLACE = 'Der Ort, an dem das stand, ist nicht mehr öffentlich.';

/** Whether everybody can see what the stars are for. */
const RATED: Readonly<Record<RatedKind, string>> = {
  website: 'SELECT 1 FROM layers WHERE id = ?',
  content: 'SELECT 1 FROM layer_contents WHERE id = ?',
  'profile-post': `SELECT 1 WHERE ${isPublicPost('?')}`,
  user: 'SELECT 1 FROM accounts WHERE id = ?',
};

export function createRestoring({ database, accounts, people, layers }: Ground): Restoring {
  const toLayers = createLayerRestore({ database });
  const toProfiles = createProfileRestore({ database });
  const existsBy = (sql: string) => {
    const find = database.prepare(sql);
    return (...values: unknown[]) => find.get(...values.map(String)) !== undefined;
  };
  const isOnBoard = existsBy('SELECT 1 FROM layer_contents WHERE id = ?');
  const hasReviewed = existsBy("SELECT 1 FROM layer_contents WHERE type = 'review' AND layer = ? AND author = ?");
  const hasPlace = existsBy('SELECT 1 FROM layer_comments WHERE id = ?');
  const hasSaid = existsBy('SELECT 1 FROM layer_comments WHERE id = ? AND author IS NOT NULL');
  const hasPosted = existsBy('SELECT 1 FROM people_posts WHERE id = ?');
  const isPublic = existsBy(`SELECT 1 WHERE ${isPublicPost('?')}`);
  const hasAnswered = existsBy('SELECT 1 FROM people_comments WHERE id = ?');
  const rated = Object.fromEntries(Object.entries(RATED).map(([kind, sql]) => [kind, existsBy(sql)]));
  const starsBy = (kind: unknown, target: unknown, account: unknown) =>
    layers.ratings.starsOf({ kind: kind as RatedKind, target: String(target) }, String(account));

  function refuseContent({ id, type, layer, author }: CopiedRecord, isWithStars = false): string | undefined {
    if (isOnBoard(id)) return THERE_AGAIN;
    if (type !== 'review') return undefined;
    if (hasReviewed(layer, author)) return 'Die Person hat diese Seite inzwischen neu rezensiert.';
    const isStarless = !isWithStars && starsBy('website', layer, author) === undefined;
    return isStarless ? 'Die Sterne zu dieser Rezension gibt es nicht mehr.' : undefined;
  }
  function refuseMedium({ id, post, profileKind, owner }: CopiedRecord): string | undefined {
    if (layers.files.find(String(id))) return THERE_AGAIN;
    if (post !== null) return isPublic(post) ? undefined : NO_PLACE;
    const account = accounts.find(String(owner));
    const chosen = account && people.profiles.of(account)[profileKind === 'cover' ? 'cover' : 'avatar'];
    return chosen === '' ? undefined : 'Die Person zeigt inzwischen ein anderes Bild.';
  }
  const recordsOf = (rows: readonly KeptRow[], part: KeptRow['part']) =>
    rows.flatMap((row) => (row.part === part && row.record ? [row.record] : []));

  /** Puts back a thing of a Second Layer with all that belongs to it. */
  function putContents(rows: readonly KeptRow[]): void {
    for (const row of recordsOf(rows, 'content')) {
      // The stars for the page may have changed since.
      const stars = row.type === 'review' ? starsBy('website', row.layer, row.author) : undefined;
      toLayers.content(stars === undefined ? row : { ...row, rating: stars });
    }
    toLayers.comments(recordsOf(rows, 'comment'));
    for (const row of recordsOf(rows, 'profile-media')) toLayers.file(row);
    for (const row of recordsOf(rows, 'stars')) toLayers.stars(row);
    for (const row of recordsOf(rows, 'attachment')) toLayers.attachment(row);
  }

  return {
    refusal(rows) {
      const [thing] = rows;
      const record = thing?.record;
      if (!record) return 'Von diesem Inhalt ist nichts mehr da.';
      if (thing.part === 'chat') return 'Chatnachrichten lassen sich nicht wiederherstellen.';
      if (thing.author === null || !accounts.find(thing.author)) return 'Das Konto des Verfassers gibt es nicht mehr.';
      switch (thing.part) {
        case 'content':
          return refuseContent(record);
        case 'comment':
          if (hasSaid(thing.target)) return THERE_AGAIN;
          return hasPlace(thing.target) ? undefined : NO_PLACE;
        case 'rating': {
          const { kind, target, account } = record;
          if (!rated[String(kind)]?.(target)) return NO_PLACE;
          if (starsBy(kind, target, account) !== undefined) return NEWER;
          const [review] = recordsOf(rows, 'content');
          return review && refuseContent(review, true);
        }
        case 'profile-post':
          return hasPosted(thing.target) ? THERE_AGAIN : undefined;
        case 'profile-comment':
          if (hasAnswered(thing.target)) return THERE_AGAIN;
          return isPublic(record.post) ? undefined : NO_PLACE;
        default:
          return refuseMedium(record);
      }
    },
    restore(rows) {
      const [thing] = rows;
      const record = thing?.record;
      if (!record) return;
      switch (thing.part) {
        case 'content':
          return putContents(rows);
        case 'comment':
          return toLayers.comment(record);
        case 'rating': {
          const starRows = recordsOf(rows, 'rating');
          const what = { kind: record.kind as RatedKind, target: String(record.target) };
          const values = Object.fromEntries(starRows.map(({ criterion, stars }) => [String(criterion), Number(stars)]));
          layers.ratings.rate(what, String(record.account), values);
          return putContents(rows);
        }
        case 'profile-post':
          toProfiles.post(record);
          for (const row of recordsOf(rows, 'profile-comment')) toProfiles.comment(row);
          for (const row of recordsOf(rows, 'profile-media')) toLayers.file(row);
          for (const row of recordsOf(rows, 'stars')) toLayers.stars(row);
          return;
        case 'profile-comment':
          return toProfiles.comment(record);
        default: {
          toLayers.file(record);
          const owner = accounts.find(String(record.owner));
          if (record.post !== null) toProfiles.attach(String(record.post), thing.target);
          else if (owner) {
            people.profiles.save(owner.id, {
              ...people.profiles.of(owner),
              [String(record.profileKind)]: thing.target,
            });
          }
        }
      }
    },
  };
}
