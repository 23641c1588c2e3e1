import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { mock, test } from 'node:test';
import { type DevelopmentWorker, EURO, type SourceJob } from '../../../app/shared/console/source-jobs-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { temporary } from '../../../tests/temporary.ts';
import { until } from '../../../tests/waiting.ts';
import { openAi } from '../../ai/ai.ts';
import type { DevelopmentAnswer, DevelopmentTask, DevelopService } from '../../ai/develop-service.ts';
import { NotDone } from '../../ai/functions.ts';
import { openLayers } from '../../server-actions.ts';
import { openSource } from './source.ts';
import { openSourceJobs, type SourceJobs } from './source-jobs.ts';

const FILE = 'app/guide.ts';
const proposal = { summary: 'Fertig', modelTestSummary: 'Keine', patches: [], providerShellEvidence: [] };
const answer: DevelopmentAnswer = { proposal, costMicros: 250_000 };
let requests = 0;

async function open(service?: Partial<DevelopService>) {
  const source = temporary();
  for (const folder of ['app/.secret', 'tools/bench/node_modules/theirs'])
    mkdirSync(join(source, folder), { recursive: true });
  const write = (path: string, content: string) => writeFileSync(join(source, path), content);
  write(FILE, 'guide');
  write('app/large.ts', 'x'.repeat(196_608));
  const strange = ['key.json', 'app/guide.test.ts', 'app/key.pem', 'tools/bench/node_modules/theirs/index.ts'];
  for (const path of strange) write(path, 'secret');

  const develop: DevelopService | undefined = service && {
    model: 'groß-5',
    pricesUntil: Number.MAX_SAFE_INTEGER,
    develop: async () => answer,
    look: async () => undefined,
    ...service,
  };
  let sourceJobs: SourceJobs | undefined;
  let restart = () => {};
  const server = openAlone<keyof ServerActions>(
    (ground) => {
      function start() {
        const ai = openAi(ground);
        sourceJobs = openSourceJobs({ ...ground, ai, develop }, source);
        return openLayers({ ...ground, ai, develop, sourceJobs });
      }
      let running = start();
      restart = () => {
        running = start();
      };
      return { ...running, answer: (request) => running.answer(request) };
    },
    ['Mira=owner', 'Aylin=admin'],
  );
  const { id, password } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const ask = (action: keyof ServerActions, fields: object = {}) => server.ask(action, fields, token);
  const worker = async () => (await ask('admin-ai')).developmentWorker as DevelopmentWorker;
  const { sourceCatalog } = await worker();
  async function submit(fields: object = {}) {
    server.pass(1);
    const requestId = String(++requests).padStart(32, '0');
    const job = { requestId, title: 'Kürzel', instruction: 'Alle Tastenkürzel nennen', files: [FILE] };
    const { status } = await ask('admin-development-submit', {
      ...job,
      sourceDigest: sourceCatalog.sourceDigest,
      ...fields,
    });
    return status;
  }
  return {
    ...server,
    ask,
    worker,
    submit,
    write,
    restart: () => restart(),
    sourceCatalog,
    configure: async (fields: object = {}) => {
      const { configurationRevision: revision } = await worker();
      const given = { revision, enabled: true, monthlyLimitEuro: 2, password, ...fields };
      return (await ask('admin-development-configure', given)).status;
    },
    addKey: async () => {
      const { revision } = (await worker()).credential;
      const key = { mode: 'replace', revision, apiKey: ' sk-own ', projectLabel: 'Entwicklung' };
      return (await ask('admin-development-credential', key)).status;
    },
    async newest(): Promise<SourceJob> {
      const [job] = (await worker()).jobs;
      return (await ask('admin-development-detail', { id: job?.id })).job as SourceJob;
    },
    async becomes(state: string) {
      await until(async () => {
        sourceJobs?.schedule.go();
        return (await worker()).jobs[0]?.state === state;
      });
    },
  };
}

test('the server finds its own source in the folder from which it runs', async () => {
  const source = openSource('.');
  const [path = ''] = (await source.catalogue())?.files.keys() ?? [];
  assert.match(path, /^app\//);
  assert.ok(await source.read(path));
});

test('a job names files of the source as its owner saw it, and waits where nobody develops', async () => {
  const { submit, worker, sourceCatalog, write, configure, addKey, newest, ask, becomes } = await open();
  assert.deepEqual(Object.keys(sourceCatalog.files), [FILE, 'app/large.ts']);
  const known = (await ask('admin-ai', { sourceDigest: sourceCatalog.sourceDigest })).developmentWorker;
  assert.deepEqual((known as DevelopmentWorker).sourceCatalog, { ...sourceCatalog, files: {} });
  const requestId = 'a'.repeat(32);
  assert.deepEqual(
    [
      await submit({ files: [] }),
      await submit({ files: Array(17).fill(FILE) }),
      await submit({ files: ['key.json'] }),
      await submit({ files: ['app/large.ts', FILE] }),
      await submit({ requestId }),
    ],
    [400, 400, 400, 409, 200],
  );
  write(FILE, 'another guide');
  assert.deepEqual(
    [await submit(), await submit({ requestId }), await submit({ requestId, title: 'Anders' })],
    [409, 200, 409],
  );

  assert.deepEqual([await configure(), await addKey(), await configure()], [409, 200, 409]);
  const { state, jobs, limitations } = await worker();
  assert.deepEqual([state, jobs.length, limitations.length], ['paused', 1, 1]);
  const { id, revision, events } = await newest();
  assert.deepEqual(
    events.map(({ event }) => event),
    ['Auftrag eingereicht'],
  );
  const cancel = async (seen: number) => (await ask('admin-development-cancel', { id, revision: seen })).status;
  assert.deepEqual([await cancel(revision + 1), await cancel(revision), await cancel(revision)], [409, 200, 200]);
  await becomes('cancelled');
});

test('a job is asked for once, within the limit, and its proposal is kept as text', async () => {
  const calls: [DevelopmentTask, object][] = [];
  const patches = [{ path: FILE, content: '<script>' }];
  const server = await open({
    async develop(task, access) {
      calls.push([task, access]);
      return { proposal: { ...proposal, patches }, costMicros: 1_000_000 };
    },
  });
  const { submit, worker, becomes, newest, configure, addKey, ask, database } = server;
  assert.deepEqual(
    [await configure(), await addKey(), await configure({ password: 'falsch' }), await configure()],
    [409, 200, 403, 200],
  );
  await submit();
  await becomes('needs-review');
  const { id, result } = await newest();
  const [patch] = result?.patches ?? [];
  assert.deepEqual([patch?.content, patch?.beforeSha256.length], ['<script>', 64]);
  const [task, access] = calls[0] ?? [];
  assert.deepEqual(task?.files, [{ path: FILE, content: 'guide' }]);
  assert.deepEqual(access, { key: 'sk-own', model: 'groß-5', call: `development-${id}`, mostMicros: EURO });

  await submit();
  await becomes('needs-review');
  await submit();
  await becomes('budget-wait');
  const { budget } = await worker();
  assert.deepEqual([budget.remainingMicros, calls.length], [0, 2]);
  // A lower limit needs no password, a higher one does.
  assert.deepEqual(
    [await configure({ monthlyLimitEuro: 1, password: '' }), await configure({ password: '' })],
    [200, 403],
  );
  const { revision } = (await worker()).credential;
  await ask('admin-development-credential', { mode: 'delete', revision, apiKey: '', projectLabel: '' });
  await addKey();
  assert.equal((await worker()).state, 'paused');

  // A restore brings the worker as it was, and no key that can be opened.
  await configure();
  database.exec(`UPDATE settings SET record = json_set(record, '$.sealed', 'lost') WHERE name = 'ai-development'`);
  assert.equal((await worker()).state, 'setup-required');
  await addKey();
  assert.equal((await worker()).state, 'paused');
});

test('a call whose end nobody saw is never repeated, and only a look at it settles its costs', async (t) => {
  let calls = 0;
  const looked: string[] = [];
  const server = await open({
    develop() {
      calls++;
      return new Promise(() => {});
    },
    async look(response) {
      looked.push(response);
      return looked.length > 1 ? answer : undefined;
    },
  });
  const { submit, becomes, newest, worker, ask, restart, addKey, configure } = server;
  t.mock.method(console, 'error', () => {});
  await addKey();
  await configure();
  await submit();
  await becomes('running');
  restart();
  await becomes('outcome-unknown');
  const { id, revision } = await newest();
  const inspect = async (responseId: string) =>
    (await ask('admin-development-inspect', { id, revision, responseId })).status;
  assert.deepEqual([await inspect('resp_a b'), await inspect('resp_one'), await inspect('resp_one')], [400, 200, 200]);
  assert.equal((await worker()).budget.committedAndReservedMicros, EURO);
  await becomes('needs-review');
  assert.deepEqual(
    [calls, looked, (await worker()).budget.committedAndReservedMicros],
    [1, ['resp_one', 'resp_one'], 250_000],
  );
});

test('what changed, what is refused and what comes after a cancellation ends a job in its own way', async () => {
  let end = Promise.withResolvers<DevelopmentAnswer>();
  const server = await open({ develop: () => end.promise });
  const { submit, becomes, newest, ask, write, addKey, configure, worker } = server;
  await addKey();
  await configure({ monthlyLimitEuro: 9 });
  await submit();
  await becomes('running');
  const { id, revision } = await newest();
  await ask('admin-development-cancel', { id, revision });
  assert.equal((await newest()).state, 'cancel-requested');
  end.resolve(answer);
  await becomes('cancelled');
  assert.deepEqual([(await newest()).result, (await worker()).budget.committedAndReservedMicros], [undefined, 250_000]);

  for (const [told, state, error] of [
    [{ ...answer, proposal: { ...proposal, patches: [{ path: '../key', content: '' }] } }, 'rejected', 'other-files'],
    [{ ...answer, proposal: {} as never }, 'rejected', 'unreadable'],
  ] as const) {
    end = Promise.withResolvers();
    end.resolve(told);
    await submit();
    await becomes(state);
    assert.equal((await newest()).error, error);
  }

  end = Promise.withResolvers();
  end.promise.catch(() => {});
  end.reject(new NotDone('Busy'));
  await submit();
  await becomes('failed');

  await configure({ enabled: false, monthlyLimitEuro: 9 });
  await submit();
  write(FILE, 'another guide');
  await configure({ monthlyLimitEuro: 9 });
  await becomes('needs-rebase');
  mock.restoreAll();
});
