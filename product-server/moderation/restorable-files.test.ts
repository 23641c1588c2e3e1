// What stays on the disk of what somebody deleted, on the running server.
import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { ArchiveItem } from '../../app/shared/console/archive-actions.ts';
import { askAs, layAccount } from '../../tests/accounts.ts';
import { GIF, layMedia } from '../../tests/layers.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { startProductServer } from '../server.ts';

const page = 'https://shop.example/schuhe';

test('who deletes many pictures keeps the newest, and can’t push out what speaks against them', async (t) => {
  const dataDir = temporary();
  const server = await startProductServer({ dataDir, roles: ['Tomek=owner'] });
  t.after(server.close);
  const [mira, jonas, tomek] = await Promise.all(['Mira', 'Jonas', 'Tomek'].map((name) => layAccount(server, name)));
  assert.ok(mira && jonas && tomek);
  const [author, member, operator] = [mira, jonas, tomek].map(({ id }) => askAs(server, id));
  assert.ok(author && member && operator);
  const done = async (answer: Promise<{ readonly status: number }>) => assert.equal((await answer).status, 200);
  let requests = 0;
  const requestId = () => String(++requests).padStart(32, '0');

  // Four of them are allowed.
  const lay = () => layMedia(server, mira, page, GIF, {}, 24_000_000);
  const remove = (content: string) => done(author('delete', { anonymous: false, id: content }));
  const archived = async (file: string) => {
    const { items } = await operator('admin-archive', { kind: 'all', status: 'all', limit: 25 });
    for (const { id } of items as ArchiveItem[]) {
      const item = (await operator('admin-archive-detail', { id })).item as ArchiveItem;
      if (item.files.some((each) => each.id === file)) return item;
    }
    return assert.fail('It is not in the archive');
  };
  const decide = async (file: string, appeal: string) => {
    const { id, version } = await archived(file);
    const decision = { status: 'reviewing', appeal, note: '', decision: '' };
    await done(operator('admin-archive-case-save', { id, version, requestId: requestId(), ...decision }));
  };

  const [reported, appealed, moderated] = [await lay(), await lay(), await lay()];
  const report = { category: 'spam', details: 'Das ist immer dieselbe Werbung.', requestId: requestId() };
  await done(member('content-report', { kind: 'content', target: reported.content, ...report }));
  await remove(reported.content);
  await remove(appealed.content);
  await decide(appealed.file, 'requested');
  await done(operator('moderation-delete', { kind: 'content', id: moderated.content }));
  const own: string[] = [];
  for (let count = 0; count < 6; count++) {
    const picture = await lay();
    await remove(picture.content);
    own.push(picture.file);
  }
  // What was reported or is under appeal doesn't count among the four.
  const kept = [reported, appealed, moderated].map(({ file }) => file).concat(own.slice(-3));
  const stored = () => readdirSync(join(dataDir, 'files')).toSorted();
  await until(() => stored().length <= kept.length);
  assert.deepEqual(stored(), kept.toSorted());

  await decide(reported.file, 'accepted');
  await until(async () => (await archived(reported.file)).canRestore === true);
  const { id, version, currentStateSHA: expectedStateSHA } = await archived(reported.file);
  await done(operator('admin-archive-restore', { id, version, requestId: requestId(), expectedStateSHA }));
  await done(member('get', { id: reported.content }));
});
