import assert from 'node:assert/strict';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { ReviewWorkspace } from '../../../app/shared/console/review-workspace.ts';
import { sha256 } from '../../../platform/files/digest.ts';
import { HEADING, killedAt, openPublishingRoom, PAGES } from '../../../tests/publishing-room.ts';
import { LIST } from '../../publishing/file-list.ts';
import { openPublishing } from '../../publishing/publishing.ts';

const versionsIn = ({ versionHistory }: ReviewWorkspace) =>
  versionHistory?.releases.map(({ version, title, basisState, changes }) => [
    `${version} ${title} ${basisState}`,
    ...changes.map(({ id, basisState: state }) => `${id} ${state}`),
  ]);

test('every change stays with its version, and a bad publication is taken back', async (t) => {
  const { build, tick, act, read, mira } = await openPublishingRoom(t);
  const readWorkspace = async () => (await mira.workspace()).workspace;
  build({ ...HEADING, 'konto.css': 'h1 { color: green }' });
  await tick('content');
  const waiting = await readWorkspace();
  assert.deepEqual(versionsIn(waiting)?.slice(0, 1), [
    ['1.9.1 Kontoseite open', 'design.website/konto open', 'content/konto included'],
  ]);
  const { counts } = waiting.versionHistory ?? assert.fail();
  assert.deepEqual([counts.releases, counts.covered, counts.required], [2, 2, 2]);
  assert.deepEqual(
    waiting.developmentLog?.items.map(({ title, detail, evidence }) => [title, detail, evidence]),
    [['Arbeitsstand gebaut', 'Geändert: Kontoseite.', '6 von 6 Dateien stimmen mit der Liste überein.']],
  );
  await tick('group:design');
  await act('release-publish');
  const published = await readWorkspace();
  assert.deepEqual(versionsIn(published)?.[0], [
    '1.9.1 Kontoseite published',
    'design.website/konto published',
    'content/konto published',
  ]);
  assert.deepEqual(published.developmentLog?.items, []);

  const [, first] = published.history;
  const { id, digest } = first ?? assert.fail();
  assert.equal((await act('work-restore', { id, digest: 'another' })).status, 404);
  for (const _ of ['once', 'after a lost answer'])
    assert.equal((await act('work-restore', { id, digest })).status, 200);
  assert.match(await read('konto.html'), /Dein Konto/);
  const restored = await readWorkspace();
  assert.equal(restored.working?.digest, digest);
  assert.notEqual(restored.working?.id, id);
  assert.equal(restored.developmentLog?.items.length, 1);
  await tick('group:design');
  await tick();
  await act('release-publish');
  assert.match(await read('konto.html'), /<h1>Konto/);
});

test('what was finished is in the newest state until that has other files in its place', async (t) => {
  const { build, mira } = await openPublishingRoom(t);
  const places = async () => {
    const { working, developmentLog } = (await mira.workspace()).workspace;
    return developmentLog?.items.map(({ candidate }) => candidate === working?.id);
  };
  const green = { 'konto.css': 'h1 { color: green }' };
  build(green);
  assert.deepEqual(await places(), [true]);
  build({ ...green, ...HEADING });
  assert.deepEqual(await places(), [true, true]);
  build({ ...HEADING, 'konto.css': 'h1 { color: blue }' });
  assert.deepEqual(await places(), [true, true, false]);
});

test('restored, what people see is no change, and what was built can come back', async (t) => {
  const { build, act, mira, candidate } = await openPublishingRoom(t);
  const readWorkspace = async () => (await mira.workspace()).workspace;
  build(HEADING);
  const { working: built, history } = await readWorkspace();
  const { id, digest } = history[0] ?? assert.fail();
  await act('work-restore', { id, digest });
  const back = await readWorkspace();
  assert.deepEqual(
    [back.working?.id, back.release.alreadyPublished, back.history[0]?.digest],
    [id, true, built?.digest],
  );
  await act('work-restore', back.history[0]);
  const again = await readWorkspace();
  assert.deepEqual([again.working?.digest, again.release.changed, again.history.length], [built?.digest, 1, 2]);

  // A build that broke off holds up nobody for long.
  build({ 'konto.html': 'Half done' });
  await readWorkspace();
  rmSync(join(candidate, LIST));
  assert.equal((await readWorkspace()).release.developmentGuard?.active, true);
  await act(
    'work-restore',
    again.history.find((point) => point.digest === built?.digest),
  );
  const ready = await readWorkspace();
  assert.deepEqual([ready.working?.digest, ready.release.developmentGuard?.active], [built?.digest, false]);
});

test('killed at any moment of a restore, the next state is the old one or the new one, with every byte', async (t) => {
  const room = await openPublishingRoom(t);
  const { build, pages, publishing } = room;
  const firstState = publishing.states.served() ?? assert.fail();
  let moments = 0;
  for (let lived = false; !lived; moments++) {
    build({ 'konto.html': `Version ${moments}` });
    const { run: file } = killedAt(Number.POSITIVE_INFINITY);
    const killed = killedAt(moments + 1);
    let isRestoring = false;
    const doomed = openPublishing(room, pages, (task, tell) => (isRestoring ? killed.run : file)(task, tell));
    await doomed.look();
    const { state: before } = doomed.working.now();
    assert.ok(before);
    isRestoring = true;
    // The state differs from what people see, or it would be no new one.
    const files = { ...firstState.files };
    delete files['icon.png'];
    const from = doomed.states.folderOf(firstState.id);
    const brought = doomed.bring({ files, from, origin: 'restored' });
    lived = await Promise.race([brought.then(() => true), killed.death]);

    const next = openPublishing(room, pages, file);
    await next.look();
    const { state, from: place } = next.working.now();
    assert.deepEqual(state?.files, lived ? files : before.files, `moment ${moments}`);
    for (const [name, { sha256: sum }] of Object.entries(state?.files ?? {}))
      assert.equal(sha256(readFileSync(join(place, name))), sum);
    assert.equal(next.states.served()?.id, firstState.id);
    if (lived) assert.equal(next.states.history()[0]?.digest, before.digest);
  }
  assert.ok(moments > 40, `Only ${moments} moments`);
});

test('what the pages have to keep to is looked for in the public state and in the next one', async (t) => {
  const { build, candidate, mira } = await openPublishingRoom(t);
  const rows = async () => {
    const { audit = [] } = (await mira.workspace()).workspace.release;
    return audit.map(({ status, evidence }) => [status, evidence]);
  };
  const pages = 'index.html, konto.html';
  build({
    'index.html': '<a href="konto.html">Konto</a><a href="/weg.html">Weg</a><a href="/app/">App</a>',
    'konto.html': `${PAGES['konto.html']}<img src="https://elsewhere.example/pixel.png">`,
    'konto.js': 'x'.repeat(600_000),
  });
  const [words, ...others] = await rows();
  assert.equal(words?.[0], 'Nicht umgesetzt');
  assert.match(String(words?.[1]), /ANLEITUNG\.fr\.html/);
  assert.deepEqual(others, [
    ['Abweichung im Arbeitsstand', 'index.html → weg.html'],
    ['Abweichung im Arbeitsstand', 'konto.html → https://elsewhere.example/pixel.png'],
    ['Abweichung im Arbeitsstand', 'konto.html (601 KB)'],
  ]);
  build({ 'konto.js': 'light()' });
  assert.deepEqual((await rows())[3], ['Umgesetzt', pages]);
  rmSync(join(candidate, LIST));
  assert.deepEqual((await rows())[3]?.[0], 'Noch nicht geprüft');
});
