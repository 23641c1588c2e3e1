// Publishing, so that a post appears once, and whole: whatever the line does, and however often it is sent.

import { CHANGED_ELSEWHERE } from '../../app/shared/changed-elsewhere.ts';
import {
  BODY_LENGTH,
  MOST_MEDIA,
  pointsIn,
  quoteIn,
  SUBJECT_LENGTH,
  subjectOf,
} from '../../app/shared/layers/submission.ts';
import type { ItemChange, PublishedItem, Submission } from '../../app/shared/layers/writing-actions.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { openIdempotencyKeys } from '../idempotency.ts';
import { inTransaction } from '../migrations.ts';
import { seconds } from '../seconds.ts';
import { contentGone } from './contents.ts';
import { liveliest } from './tables.ts';

export interface Publishing {
  /** What this request did, if it was carried out before. */
  repeated(member: Member, request: unknown): PublishedItem | undefined;
  publish(submission: Submission, member: Member): PublishedItem;
  edit(change: ItemChange, member: Member): PublishedItem;
  /** Removes an item. One that isn't there any more stays away. */
  remove(id: string, member: Member): void;
  discard(draft: string, files: readonly string[], member: Member): void;
}

/** Gives the words as they are stored. */
function validated({ title, body, quote = '' }: Submission, type: string) {
  if (body.length > BODY_LENGTH) throw new Refused('Der Beitrag ist zu lang.');
  const subject = subjectOf(title, body);
  if (type === 'review' && !body.trim()) throw new Refused('Beschreibe deine Erfahrung mit dieser Seite.');
  if (!subject) throw new Refused('Gib einen Titel oder einen Beitragstext ein.');
  if (pointsIn(subject) > SUBJECT_LENGTH) throw new Refused('Der Beitrag ist zu lang.');
  const passage = type === 'review' ? '' : quoteIn(quote);
  if (passage === undefined) throw new Refused('Bitte gib eine gültige Textstelle mit höchstens 500 Zeichen ein.');
  return { title: subject, body, quote: passage || null };
}

export function createPublishing(ground: Pick<Ground, 'database' | 'clock' | 'layers'>): Publishing {
  const { database, clock, layers } = ground;
  const { pages, contents, files, notifications, ratings } = layers;
  const madeBefore = openIdempotencyKeys(database);
  const item = database.prepare('SELECT layer, type, author, rating, quote, edited FROM layer_contents WHERE id = ?');
  const change = database.prepare(
    `UPDATE layer_contents SET title = ?, body = ?, quote = ?, rating = ?, edited = ?6, active = ${liveliest('?6')} WHERE id = ?5`,
  );
  const medium = database.prepare(
    "SELECT 1 FROM layer_contents WHERE id = ? AND layer = ? AND type IN ('image', 'video')",
  );
  const ownFile = database.prepare(
    'SELECT 1 FROM layer_files WHERE id = ? AND owner = ? AND draft = ? AND content IS NULL',
  );
  const adopt = database.prepare('UPDATE layer_files SET content = ?, draft = NULL WHERE id = ?');
  const filesIn = database.prepare('SELECT count(*) AS count FROM layer_files WHERE content = ?');
  const detach = database.prepare('DELETE FROM layer_attachments WHERE content = ?');
  const attach = database.prepare('INSERT OR IGNORE INTO layer_attachments VALUES (?, ?)');
  const discard = database.prepare(
    'DELETE FROM layer_files WHERE id = ? AND owner = ? AND draft = ? AND content IS NULL',
  );
  const cleanUpFiles = () => void files.cleanUp().catch(console.error);

  function checkMedia({ layer, draftId, attachments, draftFiles }: Submission, member: Member, before = 0): void {
    const there =
      attachments.every((id) => medium.get(id, layer)) && draftFiles.every((id) => ownFile.get(id, member.id, draftId));
    if (!there) throw new Refused('Ein Anhang ist nicht mehr da. Bitte wähle ihn neu.', 409);
    if (new Set(attachments).size + new Set(draftFiles).size + before > MOST_MEDIA) {
      throw new Refused('Bitte höchstens acht Medien wählen.');
    }
  }

  function rowOfOwn(id: string, member: Member) {
    const row = item.get(id);
    if (row && row.author !== member.id) throw new Refused('Das hat jemand anders geschrieben.', 403);
    return row;
  }

  /** Settles the item with its files, its notifications, and the memory of the request: all of them, or none. */
  function settle(id: string, submission: Submission, member: Member): PublishedItem {
    for (const file of submission.draftFiles) adopt.run(id, file);
    const { title, body } = submission;
    notifications.tell({ content: id, author: member.id, text: `${title}\n${body}` });
    madeBefore.remember(member.id, submission.requestId, id);
    return { id };
  }

  return {
    repeated(member, request) {
      const id = madeBefore.by(member.id, request);
      return id === undefined ? undefined : { id, repeated: true };
    },
    publish(submission, member) {
      const { layer, attachments } = submission;
      pages.find(layer);
      const { quote, ...words } = validated(submission, 'post');
      checkMedia(submission, member);
      return inTransaction(database, () => {
        const content = { layer, type: 'post', author: member.id, attachments, ...words } as const;
        const id = contents.publish(quote ? { ...content, quote } : content, pages.titleFor(layer, member));
        return settle(id, submission, member);
      });
    },
    edit(submission, member) {
      const { id, rating: stars, attachments, since } = submission;
      const before = rowOfOwn(id, member);
      if (!before || before.layer !== submission.layer) throw contentGone();
      if (since !== undefined && since !== seconds(before.edited)) throw new Refused(CHANGED_ELSEWHERE, 409);
      const type = String(before.type);
      const words = validated(submission, type);
      checkMedia(submission, member, Number(filesIn.get(id)?.count));
      const rating = type === 'review' ? stars : null;
      return inTransaction(database, () => {
        change.run(words.title, words.body, words.quote, rating, id, clock.now());
        // The review's stars change, too, or stars and text would disagree.
        if (type === 'review' && rating !== null && rating !== before.rating) {
          ratings.level({ kind: 'website', target: submission.layer }, member.id, rating);
        }
        detach.run(id);
        for (const one of attachments) attach.run(id, one);
        return settle(id, submission, member);
      });
    },
    remove(id, member) {
      if (!rowOfOwn(id, member)) return;
      contents.remove(id);
      cleanUpFiles();
    },
    discard(draft, discarded, member) {
      for (const id of discarded) discard.run(id, member.id, draft);
      cleanUpFiles();
    },
  };
}
