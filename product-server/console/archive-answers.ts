// What operators are answered about the deletion archive, and the files in it.
import { exactOptional, maxLength, object, picklist, pipe, regex, string } from 'valibot';
import {
  type ARCHIVE_ACTIONS,
  ARCHIVE_KINDS,
  ARCHIVE_MEDIA,
  ARCHIVE_PAGE,
  type ArchiveActions,
  CASE_NOTE_LENGTH,
  CONTENT_APPEAL_STATES,
  REVIEW_STATES,
} from '../../app/shared/console/archive-actions.ts';
import { CONSOLE_HOSTS } from '../../app/shared/console/served.ts';
import { type Ground, type OpenEndpoint, Refused } from '../endpoint.ts';
import { openIdempotencyKeys } from '../idempotency.ts';
import { sendStored } from '../layers/send-file.ts';
import { createArchive, filesOf } from '../moderation/archive.ts';
import { scopeOf } from '../moderation/scope.ts';
import { id, whole } from '../schemas.ts';
import { changedMeanwhile } from '../settings.ts';
import type { Area } from './console-answers.ts';

const text = pipe(string(), maxLength(CASE_NOTE_LENGTH));
/** The number of the last row on the page before. */
const cursor = pipe(string(), regex(/^\d{0,15}$/));
const sha = pipe(string(), regex(/^[0-9a-f]{64}$/));
const change = { id, version: pipe(string(), maxLength(100)), requestId: id };

export function archiveArea(ground: Ground): Area<ArchiveActions, typeof ARCHIVE_ACTIONS> {
  const archive = createArchive(ground);
  const madeBefore = openIdempotencyKeys(ground.database);
  const targetOf = (id: string) => ({ kind: 'case', id });
  return {
    answers: {
      'admin-archive': {
        takes: object({
          kind: picklist(ARCHIVE_KINDS),
          status: picklist(['all', ...REVIEW_STATES]),
          cursor: exactOptional(cursor),
          limit: whole(1, ARCHIVE_PAGE),
        }),
        run: (wanted, operator) => archive.list(wanted, scopeOf(operator)),
      },
      'admin-archive-detail': {
        takes: object({ id }),
        run({ id }, operator) {
          operator.log(targetOf(id));
          return { item: archive.find(id, scopeOf(operator)).item };
        },
      },
      'admin-archive-file': {
        takes: object({ id, file: id }),
        run({ id, file }, operator) {
          operator.log(targetOf(id));
          const { mime, url, size, name } = archive.file(id, file, scopeOf(operator));
          return { file: { mime, url, size, name } };
        },
      },
      'admin-archive-case-save': {
        takes: object({
          ...change,
          status: picklist(REVIEW_STATES),
          appeal: picklist(CONTENT_APPEAL_STATES),
          note: text,
          decision: text,
        }),
        run({ id, version, requestId, status, appeal, note, decision }, operator) {
          const { member, log } = operator;
          log(targetOf(id));
          const find = () => archive.find(id, scopeOf(operator)).item;
          const item = find();
          // After a lost answer, the change comes again, maybe in other words: its sender knows the state that it left
          // itself.
          const known = [version, madeBefore.by(member.id, requestId)];
          if (!known.includes(item.version)) throw changedMeanwhile();
          archive.save(id, { status, appeal, note: note.trim(), decision: decision.trim() });
          madeBefore.remember(member.id, requestId, find().version);
          const { status: before, appeal: appealed } = item.case;
          log(targetOf(id), { status: before, appeal: appealed }, { status, appeal });
          return {};
        },
      },
      'admin-archive-restore': {
        takes: object({ ...change, expectedStateSHA: sha }),
        async first({ id, version, requestId, expectedStateSHA }, operator) {
          const { member, log } = operator;
          const scope = scopeOf(operator);
          log(targetOf(id));
          const isDone = () => madeBefore.by(member.id, requestId) === id;
          if (!isDone()) await ground.copies.files.check(filesOf(archive.find(id, scope).rows));
          return () => {
            // Somebody who presses twice also waited twice: the other request may have done it.
            if (isDone()) return { restored: true };
            const found = archive.find(id, scope);
            const { item } = found;
            if (item.version !== version || item.currentStateSHA !== expectedStateSHA) throw changedMeanwhile();
            if (item.restoreReason !== undefined) throw Refused.of(item.restoreReason, 409);
            archive.restore(found);
            madeBefore.remember(member.id, requestId, id);
            log(targetOf(id), { restored: false }, { restored: true });
            return { restored: true };
          };
        },
      },
    },
  };
}

const PLACE = new RegExp(`^${ARCHIVE_MEDIA}([0-9a-f]{32})/([0-9a-f]{32})$`);
/** Nothing in a file runs, and nothing of it stays in a browser. */
const GUARDS = { 'Cache-Control': 'no-store', 'Content-Security-Policy': "default-src 'none'; sandbox" };

/** Pictures and films are asked for by the browser itself, with nothing but the cookie. */
export const openArchiveMedia: OpenEndpoint = (ground) => {
  const archive = createArchive(ground);
  return {
    path: ARCHIVE_MEDIA,
    hosts: CONSOLE_HOSTS,
    limit: 0,
    async answer(request) {
      const member = ground.operators.reader(request, 'admin-archive-file');
      const [, id, file] = PLACE.exec(request.url.pathname) ?? [];
      if (request.method !== 'GET' || !id || !file) throw Refused.of('Nicht gefunden.', 404);
      const found = archive.file(id, file, scopeOf({ member, rights: ground.operators.rightsOf(member) }));
      const reply = await sendStored(ground.layers.files, found, request.headers.range);
      return { ...reply, headers: { ...reply.headers, ...GUARDS }, onlyRead: true };
    },
  };
};
