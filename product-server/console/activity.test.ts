import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isDeepStrictEqual } from 'node:util';
import { type GenericSchema, safeParse } from 'valibot';
import type { ActivityActions, ActivityEntry, ActivityFilters } from '../../app/shared/console/activity-actions.ts';
import { redacted } from '../../app/shared/console/redaction.ts';
import type { ReportedContentItem } from '../../app/shared/console/reports-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent } from '../../tests/layers.ts';
import { openPublicPlace } from '../../tests/public-things.ts';
import { moderationAnswers } from '../moderation/moderation-answers.ts';
import { openLayers } from '../server-actions.ts';
import { consoleAnswers } from './console-answers.ts';

const WAITING = { status: 'active', category: 'all', cursor: '' };
const GROUP = `group-${'1'.repeat(32)}`;

async function openLog() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Adm=admin']);
  const { ask, accounts, operators } = server;
  const mira = await layAccount(server, 'Mira');
  const adm = await layAccount(server, 'Adm');
  const jonas = await layAccount(server, 'Jonas');
  const [owner, admin] = [mira, adm].map(({ id }) => accounts.signIn(id).token);
  const readLog = async (wanted: ActivityFilters & { cursor?: string; limit?: number } = {}, token = owner) => {
    return (await ask('admin-activity', wanted, token)) as unknown as ActivityActions['admin-activity']['out'];
  };
  const restrict = (blocked: boolean, token = admin) => {
    const fields = { blocked, reason: 'Werbung', duration: 'day', network: false };
    return ask('admin-restrict', { peer: `u:${jonas.id}`, ...fields }, token);
  };
  const saveGroup = (name: string) => {
    const fields = { id: GROUP, name, mode: 'additional', grants: ['admin-users'] };
    return ask('admin-access-group-save', { ...fields, revision: operators.roles.revision() }, owner);
  };
  return { ...server, mira, adm, jonas, owner, admin, read: readLog, restrict, saveGroup };
}

test('the log is read by names, actions and targets, as far as its reader may do the same', async () => {
  const { read, restrict, saveGroup, accounts, operators, owner, admin, mira, adm, jonas, ask } = await openLog();
  await restrict(true);
  await saveGroup('Ärzte');
  await ask('admin-user-update', { user: jonas.id, revision: '', role: 'admin', blocked: true }, owner);
  const actions = async (wanted?: ActivityFilters, token?: string) =>
    (await read(wanted, token)).items.map(({ action }) => action.replace('admin-', ''));
  const [update, group, restricted] = ['user-update', 'access-group-save', 'restrict'];
  for (const [wanted, found] of [
    [{}, [update, group, restricted]],
    [{ query: '', actor: '', eventAction: '', outcome: '' }, [update, group, restricted]],
    [{ query: 'ärz' }, [group]],
    [{ query: 'jonas' }, [update, restricted]],
    [{ query: 'GRUPPE' }, [group]],
    [{ query: 'ADM' }, [update, group, restricted]],
    [{ query: jonas.id.slice(3) }, [update, restricted]],
    [{ query: '%' }, []],
    [{ actor: mira.id }, [update, group]],
    [{ eventAction: 'admin-restrict' }, [restricted]],
    [{ outcome: 'denied' }, [update]],
  ] as const) {
    assert.deepEqual(await actions(wanted), found, JSON.stringify(wanted));
  }
  // Only owners give roles.
  assert.deepEqual(await actions({}, admin), [group, restricted]);
  assert.deepEqual(await actions({ query: 'user-update' }, admin), []);

  const [, made, first] = (await read()).items;
  assert.deepEqual(
    [made?.target, made?.after, made?.before, first?.actor],
    [
      `Gruppe · Ärzte · ${GROUP}`,
      { name: 'Ärzte', mode: 'additional', grants: ['admin-users'] },
      null,
      { id: adm.id, username: 'Adm' },
    ],
  );
  assert.equal(made?.permissionRevision === operators.roles.revision(), false);
  assert.match(made?.correlationId ?? '', /^[0-9a-f]{32}$/);
  accounts.remove(jonas.id);
  accounts.remove(adm.id);
  const left = (await read()).items.at(-1);
  assert.deepEqual([left?.target, left?.actor], ['Konto · Gelöschtes Konto', { id: null, username: null }]);

  await ask('admin-xp-feed-save', { revision: 1, enabled: false }, owner);
  assert.deepEqual(await actions({ query: 'Aufstieg' }), ['xp-feed-save']);
});

test('things have their names in the log, for who may see them, and as long as their author is there', async () => {
  const { server, author, ask, make } = await openPublicPlace();
  const lay = (title: string, type: 'post' | 'image' = 'post') =>
    layContent(server, author, 'https://shop.example/', { title, type });
  const [hut, picture, left] = [lay('Die Hütte hat heute zu'), lay('Gipfelkonto', 'image'), lay('Parkplatz voll')];
  const comment = await make('Author', 'comment', { content: left, parent: null, body: 'Kauft bei mir' });
  const about = { kind: 'comment', target: comment, category: 'spam', details: 'Das ist nur Werbung.' };
  await ask('Member', 'content-report', { ...about, requestId: '1'.repeat(32) });
  const [seen] = (await ask('Adm', 'admin-content-reports', WAITING)).items as ReportedContentItem[];
  const { source, id, version } = seen ?? assert.fail();
  const wanted = { source, id, version, status: 'working', staffNote: 'Streng geheim' };
  assert.equal((await ask('Adm', 'admin-content-report-update', wanted)).status, 200);
  for (const [kind, id] of [
    ['content', hut],
    ['content', picture],
    ['comment', comment],
  ]) {
    assert.equal((await ask('Adm', 'moderation-delete', { kind, id })).status, 200);
  }
  const deny = (name: string, right: string) => {
    const person = server.operators.roles.all().find(({ username }) => username === name) ?? assert.fail();
    server.operators.roles.giveBeside(person, { groups: [], overrides: { [right]: 'deny' } });
  };
  deny('Mod', 'moderation-delete');
  assert.equal((await ask('Mod', 'moderation-delete', { kind: 'content', id: left })).status, 403);

  const readTargets = async (name: string, query = '') =>
    ((await ask(name, 'admin-activity', { query })).items as ActivityEntry[]).map(({ target }) => target);
  const names = {
    refused: `Beitrag · Parkplatz voll · ${left}`,
    comment: `Kommentar · ${comment}`,
    picture: `Beitrag · Gipfelkonto · ${picture}`,
    hut: `Beitrag · Die Hütte hat heute zu · ${hut}`,
    report: `Meldung · Kommentar zu „Parkplatz voll“ · ${id}`,
  };
  assert.deepEqual(await readTargets('Own'), Object.values(names));
  for (const [query, found] of [
    ['Hütte heute', [names.hut]],
    ['@author', Object.values(names)],
    ['@mod parkplatz', [names.refused]],
    ['geheim', []],
  ] as const) {
    assert.deepEqual(await readTargets('Own', query), found, query);
  }
  deny('Adm', 'moderation-media');
  assert.deepEqual(await readTargets('Adm', 'Gipfelkonto'), []);
  assert.equal((await readTargets('Adm'))[2], `Beitrag · ${picture}`);
  assert.equal(JSON.stringify(server.database.prepare('SELECT * FROM operator_log').all()).includes('Hütte'), false);
  server.accounts.remove(author.id);
  assert.deepEqual(await readTargets('Own', 'Hütte'), []);
  assert.equal((await readTargets('Own'))[3], `Beitrag · ${hut}`);
});

test('pages hold their place while newer entries come, and a file tells what it leaves out', async () => {
  const { read, restrict, ask, owner, operators, database } = await openLog();
  for (let at = 0; at < 5; at++) await restrict(at % 2 === 0);
  const newest = await read({ limit: 2 });
  await restrict(true);
  const secondPage = await read({ limit: 2, cursor: String(newest.cursor) });
  const lastPage = await read({ limit: 2, cursor: String(secondPage.cursor) });
  const all = (await read()).items.map(({ correlationId }) => correlationId);
  assert.deepEqual(
    [newest, secondPage, lastPage].flatMap(({ items }) => items.map(({ correlationId }) => correlationId)),
    all.slice(1),
  );
  assert.deepEqual([secondPage.more, lastPage.more, lastPage.cursor], [true, false, null]);
  // It answers also where no entry has ever been.
  assert.equal((await read({ cursor: '9'.repeat(15) })).items.length, all.length);

  const exported = async () => {
    const { items, truncated, nextCursor } = await ask('admin-activity-export', {}, owner);
    return [(items as ActivityEntry[]).length, truncated, typeof nextCursor];
  };
  assert.deepEqual(await exported(), [6, false, 'object']);
  const fill = (count: number, state: string) =>
    database
      .prepare(
        `INSERT INTO operator_log (request, at, action, policy, outcome, after) SELECT hex(randomblob(16)), 0,
          'admin-restrict', ?, 'ok', ? FROM json_each(?)`,
      )
      .run(operators.roles.revision(), JSON.stringify(state), JSON.stringify(Array(count).fill(0)));
  fill(994, '');
  assert.deepEqual(await exported(), [1000, false, 'object']);
  fill(1, '');
  assert.deepEqual(await exported(), [1000, true, 'string']);
  fill(5, 'ä'.repeat(500_000));
  assert.deepEqual(await exported(), [4, true, 'string']);
});

const SECRET = 'Nur für mich 815';
/** Fields with these names hold what is nobody's business. */
const IS_SECRET = /password|code|token|secret|key|credential|reason|body|text|message|answer|note|command|label/i;

test('no secret and nobody’s words get into the log, whatever is sent', async () => {
  const { database, owner, mira, jonas, ask, operators, ...server } = await openLog();
  const takes: Record<string, GenericSchema> = {};
  const answers = (_: unknown, given: Record<string, { readonly takes: GenericSchema }>) => {
    for (const [name, answer] of Object.entries(given)) takes[name] = answer.takes;
    return {};
  };
  const ground = { ...server, database, operators: { ...operators, answers } } as never;
  consoleAnswers(ground);
  moderationAnswers(ground);
  /** The first of these values that fits the field is taken. */
  const values = (name: string) => [
    ...(IS_SECRET.test(name) ? [SECRET, { [name]: SECRET }] : []),
    ...[undefined, jonas.id, `u:${jonas.id}`, GROUP, operators.roles.revision(), 'Name', true, 1, 0, {}, []],
    ...[[name], 'moderator', 'week', 'content', 'additional'],
  ];
  const actionsWithSecret = new Set<string>();
  for (const [action, schema] of Object.entries(takes)) {
    const { entries = {} } = schema as { readonly entries?: Readonly<Record<string, GenericSchema>> };
    const fields = Object.entries(entries).map(([name, entry]) => {
      const fitting = values(name).find((value) => value !== undefined && safeParse(entry, value).success);
      if (JSON.stringify(fitting ?? '').includes(SECRET)) actionsWithSecret.add(action);
      return [name, fitting];
    });
    await ask(action as keyof ServerActions, Object.fromEntries(fields), owner);
    await ask(action as keyof ServerActions, { [action]: SECRET, password: SECRET, body: SECRET }, owner);
  }
  assert.ok(actionsWithSecret.size >= 5, [...actionsWithSecret].join());
  const rows = database.prepare('SELECT * FROM operator_log').all();
  assert.ok(rows.length > Object.keys(takes).length / 2);
  assert.doesNotMatch(JSON.stringify(rows), new RegExp(SECRET));
});

test('whoever reads the log sees that something was changed, also where it sounds like a secret or is one', async () => {
  const { ask, read, owner, pass } = await openLog();
  const keyOf = (apiKey: string, revision: number) =>
    ask('admin-ai-credential-save', { slot: 'help', mode: 'replace', revision, apiKey, projectLabel: '' }, owner);
  const lastChange = async () => {
    const [entry] = (await read({ limit: 1 })).items;
    const [before, after] = [entry?.before, entry?.after].map((state) => redacted(state) as Record<string, unknown>);
    return Object.fromEntries(
      Object.entries(after ?? {}).filter(([name, now]) => !isDeepStrictEqual(now, before?.[name])),
    );
  };
  const { settings: operating, groups } = (await ask('admin-feature-center', {}, owner)) as unknown as {
    settings: Record<string, unknown>;
    groups: Record<string, { fields: object }>;
  };
  const values = Object.fromEntries(Object.keys(groups.sessions?.fields ?? {}).map((name) => [name, operating[name]]));
  const save = { group: 'sessions', revision: operating.revision, values: { ...values, sessionDays: 7 } };
  assert.equal((await ask('admin-feature-save', save, owner)).status, 200);
  assert.deepEqual(await lastChange(), { signInDays: 7 });

  assert.equal((await keyOf(`sk-${SECRET}`, 1)).status, 200);
  pass(1000);
  assert.equal((await keyOf(`sk-${SECRET}-2`, 2)).status, 200);
  assert.deepEqual(Object.keys(await lastChange()), ['keyChanged']);

  const { settings: messages } = (await ask('admin-operator-messages', {}, owner)) as unknown as {
    settings: { revision: number; values: { templates: Record<string, { texts: Record<string, { body: string }> }> } };
  };
  const { templates } = messages.values;
  const [[name, template] = assert.fail()] = Object.entries(templates);
  const texts = { ...template.texts, de: { ...template.texts.de, body: 'Neu gesagt.' } };
  const reworded = { ...messages.values, templates: { ...templates, [name]: { ...template, texts } } };
  const wanted = { revision: messages.revision, values: reworded };
  assert.equal((await ask('admin-operator-messages-settings', wanted, owner)).status, 200);
  assert.deepEqual(await lastChange(), { reworded: [name] });
});
