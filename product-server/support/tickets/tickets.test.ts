// What becomes of feedback after it came.
import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { FeedbackTicket, TicketsActions } from '../../../app/shared/console/tickets-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { until } from '../../../tests/waiting.ts';
import { openAi } from '../../ai/ai.ts';
import type { Assessment, AssessService } from '../../ai/assess-service.ts';
import { NotDone } from '../../ai/functions.ts';
import type { Read } from '../../read-thread.ts';
import { openLayers } from '../../server-actions.ts';
import type { Arrival } from './arrivals.ts';
import { assessByRules } from './assess-by-rules.ts';
import { openFeedbackStore } from './open.ts';
import { migrateFeedback } from './tables.ts';

const HOUR = 3_600_000;

const arrival: Arrival = {
  category: 'chat',
  text: 'Der Ärger: Sobald jemand schreibt, ist mein Entwurf verschwunden.',
  email: '',
  version: '0.44.2',
  diagnostics: '{"os":"Windows"}',
  screenshot: null,
  wantsReceipt: false,
};

async function openTickets(assess?: AssessService) {
  const roles = ['Mira=admin', 'Adm=admin', 'Mod=moderator'];
  const server = openAlone<keyof ServerActions>(openLayers, roles, { assess });
  const signIn = async (name: string) => server.accounts.signIn((await layAccount(server, name)).id).token;
  const [mira, adm, mod] = [await signIn('Mira'), await signIn('Adm'), await signIn('Mod')];
  const { arrivals } = server.feedback;
  async function list(fields: object = {}, token = mira) {
    const answer = await server.ask('admin-tickets', { offset: 0, ...fields }, token);
    return answer as unknown as TicketsActions['admin-tickets']['out'];
  }
  return {
    ...server,
    mira,
    adm,
    mod,
    list,
    take: (change: Partial<Arrival> = {}) => arrivals.take('', { ...arrival, ...change }),
    ticket: async (id: string) => (await list()).items.find((ticket) => ticket.id === id) ?? assert.fail(id),
    save: async (id: string, status: string, note: string, token = mira) =>
      (await server.ask('admin-ticket-update', { kind: 'feedback', id, status, note }, token)).status,
  };
}

test('a stored report keeps its picture when the tables grow, and gets its first look afterwards', async () => {
  const database = new DatabaseSync(':memory:');
  database.exec(`CREATE TABLE table_steps (subject TEXT PRIMARY KEY, taken INTEGER NOT NULL) WITHOUT ROWID;
    INSERT INTO table_steps VALUES ('feedback', 2);
    CREATE TABLE feedback (ticket TEXT PRIMARY KEY, request TEXT UNIQUE, created INTEGER NOT NULL, category TEXT NOT NULL,
      text TEXT NOT NULL, email TEXT NOT NULL, version TEXT NOT NULL, diagnostics TEXT, screenshot BLOB) WITHOUT ROWID;
    INSERT INTO feedback VALUES ('b', 'one', 1000, 'layout', 'Alles ist schief.', '', '0.1.0', NULL, x'0102'),
      ('a', NULL, 2000, 'idea', 'Ein Merkzettel wäre schön.', 'mira@post.example', '', NULL, NULL)`);
  migrateFeedback(database);
  const { ai, clock, accounts } = openAlone(openLayers);
  const search: Read = async (sql, ...values) => database.prepare(sql).all(...values);
  // The machine is so busy that no slice of time is long enough.
  let steady = 0;
  const busy = { ...clock, now: () => 5000, steady: () => (steady += 1000) };
  const reads = { search, scan: search, clock: busy, ai, accounts };
  const { desk, jobs, schedule } = openFeedbackStore({ database, mail: async () => true, ...reads });
  schedule.begin();
  await until(() => jobs.open().length === 2);
  schedule.close();
  const { items } = await desk.list({ offset: 0, search: '', status: 'all', mayReadFacts: true });
  assert.deepEqual(
    items.map(({ id, hasImage, analysis, receipt_state }) => [id, hasImage, analysis?.priority, receipt_state]),
    [
      ['a', false, 'low', undefined],
      ['b', true, 'normal', undefined],
    ],
  );
  assert.equal(await desk.image('b'), 'data:image/png;base64,AQI=');
  assert.deepEqual(
    jobs
      .open()
      .map(({ ticket, state }) => [ticket, state])
      .sort(),
    [
      ['a', 'ready-for-developer'],
      ['b', 'ready-for-developer'],
    ],
  );
});

test('each save keeps the note that it replaced, and who finishes a ticket gets points for it once', async () => {
  const { ask, adm, mira, mod, take, ticket, list, save, database, feedback } = await openTickets();
  const id = take({ screenshot: Buffer.from('Bild') });
  assert.equal((await ticket(id)).analysis?.priority, 'high');
  const waiting = async () => {
    const { moderationSummary } = await ask('admin-overview', { refresh: true }, mira);
    return (moderationSummary as { feedback: object }).feedback;
  };
  assert.deepEqual(await waiting(), { available: true, pending: 1, open: 1, working: 0 });

  const seen = (await list({}, mod)).items[0] as FeedbackTicket;
  assert.deepEqual([seen.body, seen.diagnostics], [arrival.text, undefined]);
  for (const [action, fields] of [
    ['admin-ticket-detail', { id }],
    ['admin-ticket-image', { id }],
  ] as const) {
    assert.deepEqual([(await ask(action, fields, mod)).status, (await ask(action, fields, mira)).status], [403, 200]);
  }
  assert.equal(await save(id, 'resolved', '', mod), 403);

  assert.equal(await save(id, 'working', 'Nachgestellt'), 200);
  assert.equal(await save(id, 'resolved', 'Behoben'), 200);
  assert.equal(await save(id, 'resolved', 'Behoben in 0.44.3', adm), 200);
  // An operator who opened it before that knows nothing of it.
  const late = { kind: 'feedback', id, status: 'working', note: 'Nachgestellt', seen: { status: 'open', note: '' } };
  assert.equal((await ask('admin-ticket-update', late, mira)).status, 409);
  const { events } = await ask('admin-ticket-detail', { id }, mira);
  assert.deepEqual(
    (events as { detail: string }[]).map(({ detail }) => detail),
    [
      'Rückmeldung eingegangen',
      'Nach Regeln beurteilt',
      'In Bearbeitung, davor Offen. Notiz geschrieben.',
      'Erledigt, davor In Bearbeitung. Notiz geändert, davor: „Nachgestellt“',
      'Notiz geändert, davor: „Behoben“',
    ],
  );
  assert.deepEqual(await waiting(), { available: true, pending: 0, open: 0, working: 0 });
  const points = database.prepare(
    "SELECT username, thing FROM level_points JOIN accounts ON id = account WHERE kind = 'feedback'",
  );
  assert.deepEqual(
    points.all().map((row) => ({ ...row })),
    [{ username: 'Mira', thing: id }],
  );
  const log = database.prepare("SELECT group_concat(ifnull(before, '') || after) AS all_of_it FROM operator_log").get();
  assert.ok(!String(log?.all_of_it).includes('Behoben'));
  assert.deepEqual([feedback.jobs.open(), feedback.jobs.archive().map(({ ticket }) => ticket)], [[], [id]]);
});

test('tickets are found by any of their words, however they are written', async () => {
  const { take, list, save } = await openTickets();
  const first = take({ email: 'Mira@post.example' });
  const second = take({ text: 'Bitte 100 % größer, wie in der École', category: 'idea' });
  await save(second, 'resolved', 'Später');
  for (const [fields, found] of [
    [{ search: 'ärger' }, [first]],
    [{ search: ' ÄRGER ' }, [first]],
    [{ search: 'ürger' }, []],
    [{ search: 'mira@' }, [first]],
    [{ search: second.slice(4, 12) }, [second]],
    [{ search: '0 % g' }, [second]],
    [{ search: '_' }, []],
    [{ search: 'größer bitte' }, [second]],
    [{ search: 'wunsch' }, [second]],
    [{ search: 'wunsch ärger' }, []],
    [{ search: 'später' }, [second]],
    [{ search: 'école' }, [second]],
    [{ search: '0.44', status: 'open' }, [first]],
    [{ status: 'resolved' }, [second]],
    [{}, [second, first]],
  ] as const) {
    assert.deepEqual(
      (await list(fields)).items.map(({ id }) => id),
      found,
      JSON.stringify(fields),
    );
  }
});

test('nobody gets two confirmations, and an address goes with its account', async () => {
  const server = await openTickets();
  const { accounts, database, feedback, ticket, letters, pass, take } = server;
  const { id: jonas, email } = await layAccount(server, 'Jonas');
  const report = () => take({ email: email.toUpperCase(), wantsReceipt: true });
  const stateOf = async (id: string) => (await ticket(id)).receipt_state;
  const first = report();
  const second = report();
  assert.deepEqual([await stateOf(first), await stateOf(second)], ['pending', 'suppressed']);
  feedback.schedule.begin();
  await until(async () => (await stateOf(first)) === 'sent');
  pass(HOUR);
  const third = report();
  // The server ends in this very moment, and starts again: also on a full disk, and then once there is space.
  database.prepare("UPDATE feedback SET receipt = 'sending' WHERE ticket = ?").run(third);
  database.exec('PRAGMA query_only = ON');
  openFeedbackStore(server);
  database.exec('PRAGMA query_only = OFF');
  openFeedbackStore(server).schedule.begin();
  assert.deepEqual([await stateOf(third), letters.length], ['unknown', 1]);
  accounts.remove(jonas);
  for (const id of [first, second, third]) assert.equal((await ticket(id)).email, undefined);
});

test('rules tell what is urgent in each language, and what a report leaves out', () => {
  const plain = { ...arrival, hasAddress: true, hasDiagnostics: true, pictureBytes: undefined, others: 0 };
  for (const [text, change, priority] of [
    ['Die App hängt sich auf, wenn ich ein Bild schicke.', {}, 'high'],
    ['The app crashes when I send a picture to the chat.', {}, 'high'],
    ['La aplicación se congela cuando envío una foto al chat.', {}, 'high'],
    ['L’application se fige quand j’envoie une photo dans le chat.', {}, 'high'],
    ['Der Ton kommt doppelt.', {}, 'normal'],
    ['Der Ton kommt doppelt.', { others: 5 }, 'high'],
    ['Es wäre schön, wenn nichts mehr verschwindet.', { category: 'idea' }, 'low'],
    ['Danke, es macht Spaß mit euch.', { category: 'other', others: 5 }, 'low'],
  ] as const) {
    assert.equal(assessByRules({ ...plain, text, ...change }).priority, priority, text);
  }
  const short = { text: 'Schief', category: 'layout', version: '', hasDiagnostics: false } as const;
  assert.equal(assessByRules({ ...plain, ...short }).missing.length, 5);
  assert.deepEqual(assessByRules({ ...plain, text: 'Danke, es macht Spaß!' }).missing, []);
});

test('only what the owner permits, or what is small, is ever carried out', async () => {
  const { feedback, take, clock, ai } = await openTickets(() => assert.fail('Nobody was to be asked'));
  const { jobs } = feedback;
  ai.keys.change('feedback', ai.keys.now('feedback').revision, { key: 'geheim', enabled: true });
  const proposals = [
    { title: 'Größer', description: 'Alles' },
    { title: 'Breiter', description: 'Nur Namen' },
  ];
  const told = { title: 'Schrift', summary: '', reason: '', proposals };
  const [small, large, none] = [take(), take(), take()];
  assert.deepEqual(Object.keys(jobs.unassessed() ?? {}), ['ticket', 'category', 'version', 'text']);
  jobs.assessed(large, { ...told, level: 5 });
  assert.equal(jobs.next(), undefined);
  assert.throws(() => jobs.permit(large, '3'), { status: 409 });
  jobs.permit(large, '2');
  assert.equal(jobs.next()?.proposal.title, 'Breiter');
  jobs.prepared(large, { revision: 'stand-2', operations: [] });
  jobs.assessed(small, { ...told, level: 4 });
  assert.deepEqual([jobs.next()?.job.ticket, jobs.next()?.proposal.title], [small, 'Größer']);
  jobs.assessed(none, { ...told, level: 1, proposals: [] });
  jobs.defer(small);
  assert.equal(jobs.next(), undefined);
  assert.deepEqual(
    jobs.open().map(({ state, implementationMode }) => [state, implementationMode]),
    [
      ['prepared', 'owner-approved'],
      ['ready-for-developer', undefined],
    ],
  );
  jobs.published([large], '0.44.13');
  assert.deepEqual(
    jobs.archive().map(({ publishedVersion, archivedAt }) => [publishedVersion, archivedAt]),
    [['0.44.13', clock.now() / 1000]],
  );
  // Nothing in the archive waits for anybody.
  assert.deepEqual(await jobs.counts(), {
    states: { deferred: 1, 'ready-for-developer': 1 },
    recordedJobs: 2,
    withProposal: 2,
    automaticPrepared: 0,
    ownerApprovedPrepared: 1,
  });
});

test('a service outside reads the text alone, within its limit, and no ticket twice', async () => {
  const server = await openTickets();
  const { ai, feedback, pass, ticket } = server;
  const sentReports: unknown[] = [];
  const answers: (() => Promise<Assessment>)[] = [];
  const assess: AssessService = (report, { key, model }) => {
    sentReports.push([report, key, model]);
    return answers.shift()?.() ?? assert.fail('Nobody was to be asked');
  };
  const open = () => openFeedbackStore({ ...server, scan: server.search, assess, ai: openAi(server) });
  const store = open();
  const take = (change: Partial<Arrival> = {}) => store.arrivals.take('', { ...arrival, ...change });
  // People who write before that have read that the team alone reads it.
  take({ text: 'Nur für euch.' });
  const { revision } = ai.keys.now('feedback');
  assert.deepEqual([store.outside.isOn(), feedback.outside.isOn()], [false, false]);
  ai.keys.change('feedback', revision, { key: 'geheim', enabled: true, model: 'klein-2', maxDailyCalls: 2 });
  assert.deepEqual([store.outside.isOn(), feedback.outside.isOn()], [true, false]);

  const assessment = { title: 'Entwürfe', summary: 'Sie gehen verloren.', reason: 'Ein Feld', level: 2, proposals: [] };
  const tickets = [take(), take({ email: 'mira@post.example' }), take()];
  answers.push(
    async () => assessment,
    async () => Promise.reject(new Error('Die Leitung brach ab')),
  );
  const states = () => tickets.map((id) => store.jobs.open().find((job) => job.ticket === id)?.state);
  store.schedule.begin();
  // After a failure the service rests, or a bad line would take all that waits, one after the other.
  await until(() => store.outside.isResting());
  pass(HOUR);
  store.schedule.go();
  await until(() => store.outside.status().lastRun.message?.startsWith('Tageslimit'));
  const report = { category: 'chat', version: '0.44.2', text: arrival.text };
  assert.deepEqual(sentReports, Array(2).fill([report, 'geheim', 'klein-2']));
  assert.deepEqual(states().sort(), ['needs-review', 'queued', 'ready-for-developer']);
  const read = tickets[states().indexOf('ready-for-developer')] ?? '';
  assert.equal((await ticket(read)).analysis?.summary, assessment.summary);
  store.schedule.close();

  // The server ends while it waits for an answer.
  pass(24 * HOUR);
  answers.push(() => new Promise(() => {}));
  const stopped = open();
  stopped.schedule.begin();
  await until(() => sentReports.length === 3);
  stopped.schedule.close();
  const next = open();
  next.schedule.begin();
  await until(() => next.outside.status().lastRun.ok);
  next.schedule.close();
  assert.deepEqual([sentReports.length, states().sort()], [3, ['needs-review', 'needs-review', 'ready-for-developer']]);

  // If a busy service were asked every minute, it would have used up the day's calls.
  pass(24 * HOUR);
  tickets.push(take());
  answers.push(
    async () => Promise.reject(new NotDone('Busy')),
    async () => assessment,
  );
  const busy = open();
  busy.schedule.begin();
  await until(() => busy.outside.isResting());
  busy.schedule.go();
  await until(() => busy.outside.status().lastRun.message?.endsWith('wieder gefragt'));
  assert.deepEqual([sentReports.length, states().at(-1)], [4, 'queued']);
  pass(HOUR);
  busy.schedule.go();
  await until(() => states().at(-1) === 'ready-for-developer');
  busy.schedule.go();
  await until(() => busy.outside.status().lastRun.message === 'Keine neuen Rückmeldungen');
  busy.schedule.close();
  assert.doesNotMatch(JSON.stringify(sentReports), /Nur für euch/);
});
