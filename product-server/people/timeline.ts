// What people write on their own profiles, and share there.
import type { PeopleActions } from '../../app/shared/people/people-actions.ts';
import { POST_FILES } from '../../app/shared/people/profile.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createdAbout, openIdempotencyKeys } from '../idempotency.ts';
import { inTransaction } from '../migrations.ts';
import { refuseOutdated } from '../refuse-outdated.ts';
import type { FindShared } from '../sharing/public-items.ts';
import { postGone } from './rights.ts';

export interface Timeline {
  save(post: PeopleActions['profile-post-save']['in'], member: Member): string;
  share(item: PeopleActions['profile-share']['in'], member: Member): string;
  remove(id: string, member: Member): void;
}

const filesOf = ({ files }: Readonly<Record<string, unknown>>): readonly string[] => JSON.parse(String(files));

export function createTimeline(
  ground: Pick<Ground, 'database' | 'clock' | 'layers' | 'people'>,
  find: FindShared,
): Timeline {
  const { database, clock, layers } = ground;
  const { posts } = ground.people;
  const madeBefore = openIdempotencyKeys(database);
  const byId = database.prepare(
    `SELECT author, audience, body, files, kind IS NOT NULL OR id IN (SELECT post FROM level_milestones) AS speaks
      FROM people_posts WHERE id = ?`,
  );
  const same = database.prepare(
    `SELECT id FROM people_posts
      WHERE author = ?1 AND ${createdAbout('?2')} AND body = ?3 AND files = ?4 AND kind IS NULL`,
  );
  const update = database.prepare('UPDATE people_posts SET audience = ?, body = ?, files = ?, edited = ? WHERE id = ?');
  const cleanUpFiles = () => void layers.files.cleanUp().catch(console.error);

  function ownPost(id: string, member: Member) {
    const post = byId.get(id);
    if (post?.author !== member.id) throw postGone();
    return post;
  }
  function checkFiles(files: readonly string[], member: Member, post: string | null): void {
    if (files.length > POST_FILES) throw new Refused('Bitte höchstens vier Fotos oder Videos wählen.');
    const isFree = (id: string) => {
      const file = layers.files.find(id);
      return file?.owner === member.id && file.profileKind === 'post' && (file.post === null || file.post === post);
    };
    if (!files.every(isFree)) throw new Refused('Ein Anhang ist nicht mehr da. Bitte wähle ihn neu.', 409);
  }

  const timeline: Timeline = {
    save({ id: changedId, body, audience, files, requestId, since }, member) {
      const made = changedId === undefined ? madeBefore.by(member.id, requestId) : undefined;
      // If the post was deleted since, it stays away.
      if (made !== undefined && !byId.get(made)) return made;
      const said = [body, audience, files];
      if (made !== undefined && madeBefore.isSame(member.id, requestId, ...said)) return made;
      const id = changedId ?? made;
      const fileIds = [...new Set(files)];
      const list = JSON.stringify(fileIds);
      const earlierPost = id === undefined ? undefined : ownPost(id, member);
      if (!body.trim() && fileIds.length === 0 && !earlierPost?.speaks) {
        throw new Refused('Schreibe etwas, oder wähle ein Foto oder Video.');
      }
      const written = id === undefined && requestId === undefined && same.get(member.id, clock.now(), body, list);
      if (written) return String(written.id);
      checkFiles(fileIds, member, id ?? null);
      if (id === undefined || !earlierPost) {
        return inTransaction(database, () => {
          const post = posts.add({ author: member.id, audience, body, files: fileIds });
          for (const file of fileIds) layers.files.show(file, post);
          madeBefore.remember(member.id, requestId, post, ...said);
          return post;
        });
      }
      if (made !== undefined) madeBefore.remember(member.id, requestId, made, ...said);
      // A post that is merely sent again counts as edited by nobody.
      if (earlierPost.audience === audience && earlierPost.body === body && earlierPost.files === list) return id;
      refuseOutdated(since, earlierPost.audience, earlierPost.body, filesOf(earlierPost));
      inTransaction(database, () => {
        update.run(audience, body, list, clock.now(), id);
        for (const file of filesOf(earlierPost)) if (!fileIds.includes(file)) layers.files.remove(file);
        for (const file of fileIds) layers.files.show(file, id);
      });
      cleanUpFiles();
      return id;
    },
    share({ kind, target, body, audience, requestId }, member) {
      const made = madeBefore.by(member.id, requestId);
      if (made !== undefined) {
        // The post gets its newest words, whatever became of the original. If it was deleted since, it stays away.
        const before = byId.get(made);
        if (before && !madeBefore.isSame(member.id, requestId, body, audience)) {
          timeline.save({ id: made, body, audience, files: filesOf(before) }, member);
          madeBefore.remember(member.id, requestId, made, body, audience);
        }
        return made;
      }
      if (!find(kind, target, member.id)) throw new Refused('Dieser geteilte Inhalt ist nicht verfügbar.', 404);
      return inTransaction(database, () => {
        const post = posts.add({ author: member.id, audience, body, kind, target });
        madeBefore.remember(member.id, requestId, post, body, audience);
        return post;
      });
    },
    remove(id, member) {
      // If the post isn't there any more, it stays away.
      if (!byId.get(id)) return;
      ownPost(id, member);
      posts.remove(id);
      cleanUpFiles();
    },
  };
  return timeline;
}
