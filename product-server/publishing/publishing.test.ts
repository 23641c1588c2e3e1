import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { sha256 } from '../../platform/files/digest.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { lay } from '../../tests/page-states.ts';
import { HEADING, killedAt, openPublishingRoom, PAGES } from '../../tests/publishing-room.ts';
import { until } from '../../tests/waiting.ts';
import { inTransaction } from '../migrations.ts';
import { openLayers } from '../server-actions.ts';
import { LIST } from './file-list.ts';
import { openPublication } from './publication.ts';
import { openPublishing, type Publishing } from './publishing.ts';

test('what changed is ticked item by item, and published once, however often somebody asks', async (t) => {
  const { mira, build, tick, act, read, log } = await openPublishingRoom(t);
  build({ ...HEADING, 'konto.css': 'h1 { color: green }' });
  const { working, release } = (await mira.workspace()).workspace;
  const exact = { id: working?.id, digest: working?.digest };
  assert.deepEqual(
    release.areas.map(({ id, items }) => [id, items.map(({ title, files }) => [title, Object.keys(files)])]),
    [
      ['design.website', [['Kontoseite · Aussehen', ['konto.css']]]],
      ['content', [['Kontoseite', ['konto.html']]]],
    ],
  );
  await tick('content', 'konto');
  assert.equal((await mira.act('release-publish', exact)).status, 403);
  await tick('group:design');
  const stale = { ...exact, area: 'content', item: 'konto', approvalRevision: release.approvalRevision };
  assert.equal((await mira.act('approval-check', { ...stale, approved: false })).status, 409);
  assert.equal((await mira.act('approval-check', { ...stale, approved: true })).status, 200);

  const [, oldStyle] = /"konto\.css(\?\w+)"/.exec(await read('konto.html')) ?? [];
  const both = await Promise.all([mira.act('release-publish', exact), mira.act('release-publish', exact)]);
  const published = { ...exact, version: working?.version };
  const [second] = both.filter(({ status }) => status !== 200);
  assert.deepEqual(second, { status: 409, error: 'Der freigegebene Wechsel läuft bereits.' });
  assert.deepEqual(both.find(({ status }) => status === 200)?.published, published);
  assert.deepEqual((await mira.act('release-publish', exact)).published, published);
  assert.deepEqual(log(), { denied: 2, ok: 1 });

  assert.match(await read('konto.html'), /Dein Konto/);
  // Readers who had loaded the page before still get its style and its font.
  assert.deepEqual(
    [await read('konto.css'), await read('konto.css', oldStyle)],
    ['h1 { color: green }', PAGES['konto.css']],
  );
  const after = (await mira.workspace()).workspace;
  const { progress, history, transaction } = after;
  assert.deepEqual([progress?.phase, progress?.txid, transaction.txid], ['complete', exact.id, '']);
  assert.deepEqual(history.map(({ digest }) => digest)[0], exact.digest);
  assert.equal(history.length, 2);
  assert.equal(after.release.published.candidate, after.working?.id);

  // A state that was published once may come again: as a state of its own, whose ticks are to be set anew.
  build({});
  const back = (await mira.workspace()).workspace;
  assert.equal(back.working?.digest, history[1]?.digest);
  assert.notEqual(back.working?.id, history[1]?.id);
  const [item] = back.release.areas[1]?.items ?? [];
  assert.deepEqual([item?.approved, item?.sinceApproval?.changed], [false, true]);
  assert.equal((await act('release-publish')).status, 403);
});

test('a file that changed after its approval is never published', async (t) => {
  const { mira, build, tick, act, read, candidate, log } = await openPublishingRoom(t);
  build(HEADING);
  await tick();
  const ready = (await mira.workspace()).workspace;
  assert.equal(ready.release.ready, true);
  writeFileSync(join(candidate, 'konto.js'), 'steal()');
  const { release, components } = (await mira.workspace()).workspace;
  assert.deepEqual([release.ready, release.areas[1]?.checksPassed], [false, false]);
  assert.match(components.content?.checks.note ?? '', /^konto\.js fehlt oder ist anders/);
  assert.equal((await act('release-publish')).status, 403);
  assert.equal(await read('konto.js'), 'first()');
  assert.deepEqual(log(), { denied: 1 });

  // When the same files are built anew, that is another state.
  lay(candidate, {
    ...PAGES,
    'konto.html': '<script src="gone.js"></script><img src="a.tiff">',
    'a.tiff': 'a picture',
  });
  const next = (await mira.workspace()).workspace;
  assert.notEqual(next.working?.id, ready.working?.id);
  assert.match(
    next.components.content?.checks.note ?? '',
    /gone\.js\. Die Datei fehlt.*a\.tiff\. Eine solche Datei schickt/,
  );

  rmSync(join(candidate, LIST));
  const { developmentGuard, ready: isReady } = (await mira.workspace()).workspace.release;
  assert.deepEqual([developmentGuard?.active, isReady], [true, false]);
});

test('areas that tick themselves publish by themselves, until somebody takes a tick back', async (t) => {
  const { mira, build, tick, act, read, id, password, publishing, accounts, operators, log, database } =
    await openPublishingRoom(t);
  build(HEADING);
  const on = { area: 'content', enabled: true };
  assert.equal((await act('approval-policy', { ...on, password: 'guessed' })).status, 403);
  const { automatic } = await act('approval-policy', { ...on, password });
  assert.equal((automatic as { published: { version: string } }).published.version, '1.9.1');
  assert.match(await read('konto.html'), /Dein Konto/);
  // While all is published, automatic approval can be switched off, and that publishes nothing.
  assert.deepEqual(await act('approval-policy', { ...on, enabled: false }), { status: 200, ok: true });
  await act('approval-policy', { ...on, password });

  build({ 'konto.js': 'second()' });
  await publishing.look();
  await publishing.publication.ended();
  assert.equal(await read('konto.js'), 'second()');
  assert.deepEqual(log(), { ok: 2 });

  // Another area waits for its owner, and holds up all of them.
  build({ 'konto.js': 'third()', 'icon.png': 'another picture' });
  await publishing.look();
  assert.equal(publishing.publication.open(), undefined);
  const held = await tick('content', 'konto', false);
  assert.equal(held.automatic, undefined);
  await tick('group:design');
  assert.equal((await mira.workspace()).workspace.release.ready, false);
  assert.equal((await mira.workspace()).workspace.release.areas[1]?.automatic, true);

  accounts.remove(id);
  assert.equal(operators.rightsOf({ id }).role, 'user');
  assert.equal(publishing.approvals.automaticBy('content'), undefined);
  assert.equal(database.prepare('SELECT 1 FROM settings WHERE instr(record, ?)').get(id), undefined);
});

test('what a start brings is shown at once, and what was published since outlives the next one', async (t) => {
  const room = await openPublishingRoom(t);
  const { build, tick, act, read, pages, mira } = room;
  const startAgain = async () => {
    const next = openPublishing(room, pages);
    t.after(next.close);
    await next.look();
    return next;
  };
  build(HEADING);
  await tick();
  await act('release-publish');
  assert.match(await read('konto.html', '', await startAgain()), /Dein Konto/);
  lay(pages, { ...PAGES, 'konto.html': 'Newer sources' });
  assert.match(await read('konto.html'), /Dein Konto/, 'what is built later waits for the next start');
  const next = await startAgain();
  assert.equal(await read('konto.html', '', next), 'Newer sources');
  // The older build beside it is no news.
  assert.equal((await mira.workspace()).workspace.release.changed, 0);
  assert.equal((await mira.workspace()).workspace.working?.version, '1.9.2');
});

test('a start whose pages find no space shows them until the owner publishes others', async (t) => {
  const room = await openPublishingRoom(t);
  const { build, pages, read, database, operators, id: actor } = room;
  lay(pages, { ...PAGES, 'konto.html': 'Newer sources' });
  const errors = t.mock.method(console, 'error', () => {});
  let isFull = true;
  const { run: file } = killedAt(Number.POSITIVE_INFINITY);
  const next = openPublishing(room, pages, async (task, tell) => {
    if (isFull && task.kind === 'copy') throw new Error('No space left');
    return file(task, tell);
  });
  t.after(next.close);
  await next.look();
  assert.equal(errors.mock.callCount(), 1);
  assert.equal(await read('konto.html', '', next), 'Newer sources');

  isFull = false;
  build(HEADING);
  await next.look();
  const { state, areas } = next.review();
  assert.ok(state);
  const changes = areas.flatMap(({ items }) => items);
  next.approvals.tick(next.approvals.revision, changes, true);
  inTransaction(database, () => {
    operators.log.write({ request: 'one', actor, action: 'release-publish', policy: '', outcome: 'unknown' });
    next.begin(state, 'one');
  });
  next.run();
  await next.publication.ended();
  assert.match(await read('konto.html', '', next), /Dein Konto/);
  const later = openPublishing(room, pages);
  t.after(later.close);
  await later.look();
  assert.match(await read('konto.html', '', later), /Dein Konto/);
});

test('however many corrections come, what was published last can be taken back', async (t) => {
  const { build, tick, act, publishing } = await openPublishingRoom(t);
  build(HEADING);
  await tick();
  await act('release-publish');
  const published = publishing.states.released().map(({ id }) => id);
  for (let number = 0; number <= 10; number++) {
    const { state, from } = publishing.working.now();
    const content = `Correction ${number}`;
    const files = { ...state?.files, 'konto.html': { sha256: sha256(content), size: content.length } };
    await publishing.bring({ files, from, changed: [{ path: 'konto.html', content }], origin: 'feedback' });
  }
  const history = publishing.states.history().map(({ id }) => id);
  assert.equal(history.length, 10);
  assert.deepEqual(history.slice(-2), published);
});

test('an earlier state is the next one until somebody builds anew, and what it replaces can be restored', async (t) => {
  const { build, tick, act, read, mira, publishing, candidate } = await openPublishingRoom(t);
  build(HEADING);
  await tick();
  await act('release-publish');
  build({ 'konto.html': 'Half done' });
  const list = join(candidate, LIST);
  const later = Math.ceil(Date.now() / 1000);
  utimesSync(list, later, later);
  const replaced = (await mira.workspace()).workspace.working;
  const restore = (digest: string | undefined) => {
    const state = publishing.states.history().find((each) => each.digest === digest) ?? assert.fail();
    return publishing.bring({ files: state.files, from: publishing.states.folderOf(state.id), origin: 'restored' });
  };
  const first = publishing.states.history()[1];
  const restored = await restore(first?.digest);
  assert.deepEqual([restored.digest, restored.id === first?.id], [first?.digest, false]);
  const { working, history } = (await mira.workspace()).workspace;
  assert.deepEqual([working?.id, history[0]?.id], [restored.id, replaced?.id]);
  await tick();
  await act('release-publish');
  assert.match(await read('konto.html'), /<h1>Konto/);
  assert.equal((await mira.workspace()).workspace.release.alreadyPublished, true);
  // On another disk, or on one that has another number since a restart, the same build is no news.
  writeFileSync(`${list}.copy`, readFileSync(list));
  utimesSync(`${list}.copy`, later, later);
  renameSync(`${list}.copy`, list);
  assert.equal((await mira.workspace()).workspace.release.alreadyPublished, true);

  await restore(replaced?.digest);
  await tick();
  await act('release-publish');
  assert.equal(await read('konto.html'), 'Half done');
  lay(candidate, { ...PAGES, 'konto.html': 'Built anew' });
  assert.equal((await mira.workspace()).workspace.release.changed, 1);
});

test('what is approved while the old pages are cleared away is published after it', async () => {
  const ground = openAlone(openLayers);
  const { states } = ground.publishing;
  const cleared = Promise.withResolvers<void>();
  let tidied = 0;
  const publication = openPublication(ground, {
    ...ground,
    states,
    work: async () => ({ wrong: [], unfound: [] }),
    cleanUp: async () => void (++tidied === 2 && (await cleared.promise)),
  });
  const state = { files: {}, builtAt: 0, design: 1, origin: 'build', seen: '' } as const;
  const [first, second] = ['first', 'second'].map((digest) => states.add({ ...state, digest }));
  assert.ok(first && second);
  publication.begin(first, 'one');
  publication.run('');
  await until(() => tidied === 2);
  publication.begin(second, 'two');
  publication.run('');
  cleared.resolve();
  await until(() => publication.open() === undefined);
  assert.equal(states.served()?.id, second.id);
});

/** The time of the processor in milliseconds: what else runs on the machine doesn't count. */
function cpu(): number {
  const { user, system } = process.threadCpuUsage();
  return (user + system) / 1000;
}

test('a thousand files hold nobody up while they are compared and published', async (t) => {
  const { build, tick, act, publishing } = await openPublishingRoom(t);
  const before = cpu();
  createHash('sha256').update(Buffer.alloc(200_000_000)).digest();
  // A machine on which reading 200 MB takes longer is slower at all else, too.
  const most = Math.max(50, (cpu() - before) / 2);
  const files = Array.from({ length: 1000 }, (_, at) => [`${at}.png`, `${at}`.repeat(1000)]);
  build(Object.fromEntries(files));
  let longest = 0;
  let last = cpu();
  const beat = setInterval(() => {
    const now = cpu();
    longest = Math.max(longest, now - last);
    last = now;
  }, 1);
  t.after(() => clearInterval(beat));
  await tick('group:design');
  await act('release-publish');
  await publishing.publication.ended();
  assert.equal(Object.keys(publishing.states.served()?.files ?? {}).length, 1006);
  assert.ok(longest < most, `${longest} of ${most} ms`);
});

test('killed at any moment, the server shows the old pages or the new ones, and the owner continues', async (t) => {
  const room = await openPublishingRoom(t);
  const { build, pages, database, operators, id: actor } = room;
  const isWhole = ({ states, site }: Publishing) => {
    const served = states.served() ?? assert.fail();
    for (const [file, { sha256: sum }] of Object.entries(served.files))
      assert.equal(sha256(readFileSync(join(site.folderFor(file, '') ?? '', file))), sum);
    return served;
  };
  const publishedBefore = () => Number(database.prepare('SELECT count(place) AS n FROM page_states').get()?.n);
  let moments = 0;
  for (let lived = false; !lived; moments++) {
    build({ 'konto.html': `Version ${moments}` });
    const { run: file } = killedAt(Number.POSITIVE_INFINITY);
    const killed = killedAt(moments + 1);
    const doomed = openPublishing(room, pages, (task, tell) =>
      (doomed.publication.open() ? killed.run : file)(task, tell),
    );
    await doomed.look();
    const { state: exact, served, areas } = doomed.review();
    assert.ok(exact);
    const changes = areas.flatMap(({ items }) => items);
    doomed.approvals.tick(doomed.approvals.revision, changes, true);
    const before = publishedBefore();
    const request = `request-${moments}`;
    inTransaction(database, () => {
      operators.log.write({ request, actor, action: 'release-publish', policy: '', outcome: 'unknown' });
      doomed.begin(exact, request);
    });
    doomed.run();
    lived = await Promise.race([doomed.publication.ended().then(() => true), killed.death]);

    const next = openPublishing(room, pages, file);
    await next.look();
    assert.equal(isWhole(next).id, lived ? exact.id : served?.id, `moment ${moments}`);
    if (!lived) {
      const { phase, recoverable, txid, updated = 0 } = next.publication.progress() ?? {};
      assert.ok(updated > (doomed.publication.progress()?.updated ?? 0), 'or the page keeps what it shows');
      assert.deepEqual([phase, recoverable, txid], ['interrupted', true, exact.id]);
      next.run();
      await next.publication.ended();
    }
    assert.equal(isWhole(next).id, exact.id);
    assert.equal(publishedBefore(), before + 1);
    const rows = database.prepare('SELECT outcome FROM operator_log WHERE request = ?').all(request);
    assert.deepEqual(
      rows.map(({ outcome }) => outcome),
      ['ok'],
    );
  }
  assert.ok(moments > 50, `Only ${moments} moments`);
  assert.equal(room.publishing.states.history().length, 10);
});
