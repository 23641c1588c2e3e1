import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { ArchiveItem } from '../../app/shared/console/archive-actions.ts';
import type { PublicKind } from '../../app/shared/moderation/public-parts.ts';
import { layLayer, layMedia } from '../../tests/layers.ts';
import { openPublicPlace } from '../../tests/public-things.ts';
import { until } from '../../tests/waiting.ts';
import { stripStoredFiles } from '../layers/strip-stored-files.ts';

let requests = 0;
const newRequestId = () => String(++requests).padStart(32, '0');

async function openArchive() {
  const place = await openPublicPlace();
  const { server, ask } = place;
  const caseOf = (target: string) => String(server.copies.removal(KIND_OF[target] as PublicKind, target)?.id);
  const detail = async (name: string, target: string) => {
    await server.copies.files.checkPending();
    return ask(name, 'admin-archive-detail', { id: caseOf(target) });
  };
  async function restore(name: string, target: string, requestId = newRequestId()) {
    const item = (await detail('Own', target)).item as ArchiveItem;
    const { id, version, currentStateSHA: expectedStateSHA } = item;
    return ask(name, 'admin-archive-restore', { id, version, requestId, expectedStateSHA });
  }
  const remove = async (name: string, kind: PublicKind, id: string) => {
    KIND_OF[id] = kind;
    return (await ask(name, 'moderation-delete', { kind, id })).status;
  };
  const see = async (name: string, kind: PublicKind, id: string) => {
    const { items = [], status } = await ask(name, 'moderation-list', { kind, id });
    return status === 200 && (items as object[]).length === 0 ? 404 : status;
  };
  return { ...place, caseOf, detail, restore, remove, see };
}
const KIND_OF: Record<string, string> = {};

test('each role sees, deletes, reads in the archive and restores what is its business, and nothing private', async () => {
  const { things, detail, restore, remove, see } = await openArchive();
  const kinds: readonly (readonly [string, PublicKind, () => string | Promise<string>])[] = [
    ['post', 'content', things.post],
    ['review', 'content', things.review],
    ['picture', 'content', things.picture],
    ['comment', 'comment', things.comment],
    ['stars', 'rating', things.stars],
    ['chat', 'chat', things.said],
    ['profile post', 'profile-post', things.profilePost],
    ['profile comment', 'profile-comment', things.profileComment],
    ['portrait', 'profile-media', things.portrait],
    ['for friends', 'profile-post', () => things.profilePost('friends')],
  ];
  const statusesByKind: Record<string, string> = {};
  for (const [name, kind, lay] of kinds) {
    const statuses: string[] = [];
    for (const role of ['Member', 'Mod', 'Adm', 'Own']) {
      const id = await lay();
      const before = [await see(role, kind, id), await remove(role, kind, id)];
      if (before[1] !== 200 && (await remove('Own', kind, id)) !== 200) {
        statuses.push(before.join(' '));
        continue;
      }
      const after = [(await detail(role, id)).status, (await restore(role, id)).status];
      const isBack = (await see('Own', kind, id)) === 200;
      assert.equal(isBack, after[1] === 200, `${name} ${role}`);
      statuses.push([...before, ...after].join(' '));
    }
    statusesByKind[name] = statuses.join(', ');
  }
  const [member, moderator, all] = ['403 403 403 403', '200 200 403 403', '200 200 200 200'];
  const usual = [member, moderator, all, all].join(', ');
  const special = [member, member, all, all].join(', ');
  assert.deepEqual(statusesByKind, {
    post: usual,
    // In a list where posts stand as well, nothing tells that there is more.
    review: [member, '404 403 403 403', all, all].join(', '),
    picture: [member, '404 403 403 403', all, all].join(', '),
    comment: usual,
    stars: special,
    chat: [member, member, '200 200 200 409', '200 200 200 409'].join(', '),
    'profile post': usual,
    'profile comment': usual,
    portrait: special,
    'for friends': '403 403, 404 404, 404 404, 404 404',
  });
});

test('nothing comes back where something newer stands, and a review comes with its stars', async () => {
  const { server, author, things, detail, restore, remove, ask, make } = await openArchive();
  const reasonOf = async (id: string) => ((await detail('Own', id)).item as ArchiveItem).restoreReason;
  const layer = layLayer(server, 'https://kiosk.example/');
  const review = { title: 'Guter Laden', body: 'Immer offen' };
  const rate = (values: object, words = review) =>
    make('Author', 'rating-set', { kind: 'website', target: layer, values, review: words });
  const starsId = () => {
    const { database } = server;
    return String(database.prepare("SELECT id FROM rating_names WHERE kind = 'website' AND target = ?").get(layer)?.id);
  };
  const reviews = async () => (await ask('Member', 'list', { layer, type: 'review', offset: 0 })).items as object[];

  await rate({ overall: 4 });
  const stars = starsId();
  await remove('Own', 'rating', stars);
  assert.equal((await reviews()).length, 0);
  assert.equal((await restore('Own', stars)).restored, true);
  assert.equal((await reviews()).length, 1);
  await remove('Own', 'rating', stars);
  await rate({ overall: 1 }, { title: '', body: '' });
  assert.match(String(await reasonOf(stars)), /neue Sterne/);

  const portrait = await things.portrait();
  await remove('Own', 'profile-media', portrait);
  await things.portrait();
  assert.match(String(await reasonOf(portrait)), /anderes Bild/);

  // Anyone who answered below somebody that has gone loses those words, too.
  const post = things.post();
  await make('Member', 'comment', { content: post, parent: null, body: 'Meine Nummer ist 0151 …' });
  await remove('Own', 'content', post);
  server.accounts.remove(author.id);
  const left = server.database.prepare("SELECT count(*) AS count FROM protected_copies WHERE record LIKE '%0151%'");
  assert.equal(left.get()?.count, 0);
});

test('somebody who saves a review again after a lost answer saves their newest words, and nobody else’s are overwritten', async () => {
  const { things, detail, remove, ask } = await openArchive();
  const post = things.post();
  await remove('Adm', 'content', post);
  const currentCase = async () => (await detail('Own', post)).item as ArchiveItem;
  const { id, version } = await currentCase();
  const requestId = newRequestId();
  const save = async (name: string, note: string, fields: object = {}) => {
    const review = { status: 'reviewing', appeal: 'none', note, decision: '' };
    return (await ask(name, 'admin-archive-case-save', { id, version, requestId, ...review, ...fields })).status;
  };
  for (const note of ['Kein Link', 'Kein Link', 'Kein Link, kein Rabatt']) {
    assert.equal(await save('Adm', note), 200);
    assert.equal((await currentCase()).case.note, note);
  }
  assert.equal(await save('Own', 'Doch ein Link'), 409);
  assert.equal(
    await save('Own', 'Doch ein Link', { version: (await currentCase()).version, requestId: newRequestId() }),
    200,
  );
  assert.equal(await save('Adm', 'Kein Link, kein Rabatt, kein Code'), 409);
  assert.equal((await currentCase()).case.note, 'Doch ein Link');
});

test('an old picture keeps what its camera noted while it is deleted, and loses it when it comes back', async () => {
  const { server, author, restore, remove } = await openArchive();
  const { database, folder, layers } = server;
  const picture = Buffer.from('\x89PNG\r\n\x1a\n\0\0\0\x07tEXtDresden\0\0\0\0', 'latin1');
  const left = database.prepare('SELECT 1 FROM layer_files_with_notes');

  for (const road of [
    ['delete', 'strip', 'restore', 'strip'],
    ['delete', 'restore', 'strip'],
    ['delete and restore while it is stripped'],
    // It comes back only with the checksum that it had when it was deleted.
    ['delete', 'restore', 'strip', 'delete', 'strip', 'restore', 'strip'],
  ] as const) {
    const { content, file } = await layMedia(server, author, 'https://shop.example/', picture);
    const hasNotes = () => readFileSync(join(folder, 'files', file)).includes('Dresden');
    database.prepare('INSERT INTO layer_files_with_notes VALUES (?)').run(file);
    const take = async () => assert.equal(await remove('Own', 'content', content), 200);
    const putBack = async () => assert.equal((await restore('Own', content)).restored, true, `${road}`);
    async function strip(files = layers.files) {
      const work = stripStoredFiles({ ...server, layers: { ...layers, files } });
      work.begin();
      await until(() => !left.get());
      work.close();
    }
    const steps = {
      delete: take,
      restore: putBack,
      strip,
      async 'delete and restore while it is stripped'() {
        let isFirst = true;
        await strip({
          ...layers.files,
          async replace(...how) {
            if (!isFirst) return layers.files.replace(...how);
            isFirst = false;
            await take();
            const isReplaced = await layers.files.replace(...how);
            await putBack();
            return isReplaced;
          },
        });
      },
    };
    for (const [at, step] of road.entries()) {
      await steps[step]();
      if (at === 0 && step === 'delete') assert.ok(hasNotes());
    }
    assert.ok(!hasNotes(), `${road}`);
  }
});
