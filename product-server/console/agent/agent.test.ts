import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import type { AgentState } from '../../../app/shared/console/agent-actions.ts';
import { projectStatus } from '../../../app/shared/console/agent-status.ts';
import type { PageHealth } from '../../../app/shared/console/shell-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import type { AgentTold, StoredAnswer } from '../../ai/agent-service.ts';
import { openLayers } from '../../server-actions.ts';
import { type CodingAgent, openCodingAgent } from './coding-agent.ts';

const CHAT = 'codex://threads/0123456789abcdef0123456789abcdef0123';
const quiet: AgentTold = { questions: [], jobs: [], taken: [] };
const reportAsking = (...ids: string[]): AgentTold => ({
  ...quiet,
  questions: ids.map((id) => ({ id, question: `${id}?` })),
});

async function open() {
  const givenAnswers: (readonly StoredAnswer[])[] = [];
  const agent = { next: async (): Promise<AgentTold> => quiet };
  let codingAgent: CodingAgent | undefined;
  const server = openAlone<keyof ServerActions>(
    (ground) => {
      const ask = (answers: readonly StoredAnswer[]) => {
        givenAnswers.push(answers);
        return agent.next();
      };
      codingAgent = openCodingAgent({ ...ground, agent: ask });
      return openLayers({ ...ground, codingAgent });
    },
    ['Mira=owner', 'Aylin=admin'],
  );
  async function person(name: string) {
    const { id } = await layAccount(server, name);
    const { token } = server.accounts.signIn(id);
    return { id, ask: (action: keyof ServerActions, fields = {}) => server.ask(action, fields, token) };
  }
  const mira = await person('Mira');
  return {
    ...server,
    mira,
    aylin: await person('Aylin'),
    given: givenAnswers,
    async tells(told: unknown) {
      agent.next = async () => told as AgentTold;
      await codingAgent?.look();
    },
    agent,
    look: () => codingAgent?.look(),
    state: async () => (await mira.ask('admin-agent-state')) as unknown as AgentState & { status: number },
  };
}

test('an answer stays until the agent has taken it, and is given once', async () => {
  const server = await open();
  const { mira, given, tells } = server;
  await tells(reportAsking('fonts', 'colours'));
  const answer = async (id: string, text: string) =>
    (await mira.ask('admin-agent-answer', { id, answer: text })).status;
  const text = '  Ja.\n';
  assert.deepEqual(
    [
      await answer('fonts', ' \n'),
      await answer('fonts', 'x'.repeat(6001)),
      await answer('others', text),
      await answer('fonts', text),
      await answer('fonts', text),
      await answer('fonts', 'Nein.'),
    ],
    [400, 400, 404, 200, 200, 409],
  );
  // The answer counts as work.
  assert.deepEqual(server.levels.booked(mira.id, 'answer'), ['fonts']);

  server.agent.next = () => Promise.reject(new Error('The agent sleeps'));
  const muted = mock.method(console, 'error', () => {});
  await server.look();
  // A report that can't be read changes nothing, whatever else it says.
  await tells({ ...quiet, taken: ['fonts'], questions: [{ id: 'evil id', question: '?' }] });
  assert.equal(muted.mock.callCount(), 2);
  muted.mock.restore();
  await tells({ ...quiet, taken: ['fonts', 'colours'] });
  await tells(reportAsking('fonts'));
  assert.deepEqual(given.slice(1), [...Array(3).fill([{ id: 'fonts', answer: text }]), []]);

  await tells({ ...quiet, questions: [{ id: 'colours', question: 'colours?', isClosed: true }] });
  const { questions } = await server.state();
  assert.deepEqual(questions.map(({ id, state, answer: kept }) => [id, state, kept]).sort(), [
    ['colours', 'closed', undefined],
    ['fonts', 'received', text],
  ]);
  assert.equal(await answer('colours', text), 409);
});

test('open questions come first, then the last 25 others', async () => {
  const { mira, tells, pass, state } = await open();
  const ids = Array.from({ length: 30 }, (_, at) => `q${at}`);
  for (const id of ids) {
    pass(1000);
    await tells(reportAsking(id));
  }
  for (const id of ids.slice(2)) {
    pass(1000);
    await mira.ask('admin-agent-answer', { id, answer: 'Ja' });
  }
  const { questions } = await state();
  assert.deepEqual(
    questions.map(({ id }) => id),
    ['q1', 'q0', ...ids.slice(5).reverse()],
  );
  const { pages } = (await mira.ask('admin-nav-health')) as unknown as { pages: { projectchat: PageHealth } };
  assert.equal(pages.projectchat.health, 'attention');

  pass(7 * 86_400_000);
  await tells(quiet);
  assert.deepEqual(
    (await state()).questions.filter((question) => question.state === 'open'),
    [],
  );
});

test('the agent is asked once at a time', async () => {
  const { agent, given, look } = await open();
  const { promise, resolve } = Promise.withResolvers<AgentTold>();
  agent.next = () => promise;
  const rounds = [look(), look()];
  resolve(quiet);
  await Promise.all(rounds);
  assert.equal(given.length, 1);
});

test('an agent that never answers is asked again', async (t) => {
  const { agent, given, look } = await open();
  t.mock.method(console, 'error', () => {});
  t.mock.timers.enable({ apis: ['setTimeout'] });
  agent.next = () => new Promise(() => {});
  const round = look();
  t.mock.timers.tick(600_000);
  await round;
  agent.next = async () => quiet;
  await look();
  assert.equal(given.length, 2);
});

test('a report grows old, and only a link of the right kind opens the chat', async () => {
  const { mira, aylin, tells, pass, state, clock } = await open();
  const shownStates = async () => {
    const report = await state();
    const { work, ssh } = projectStatus(report, report.now);
    return [work.label, ssh.label];
  };
  const chat = async (who = mira) => {
    const { status, url } = await who.ask('admin-project-chat');
    return url ?? status;
  };
  assert.deepEqual(await shownStates(), [
    'Noch kein Arbeitsstatus bestätigt',
    'SSH-Verbindung aktuell nicht bestätigt',
  ]);
  assert.equal(await chat(), 409);

  const at = clock.now() / 1000;
  const workReport = {
    ...quiet,
    work: { state: 'working', activity: 'Anleitung', next: '', at },
    ssh: { state: 'connected', connected: true, checkedAt: at },
  };
  await tells({ ...workReport, chat: `${CHAT}?run=rm` });
  assert.deepEqual([await shownStates(), await chat()], [['Arbeitet', 'SSH-Verbindung frisch geprüft'], 409]);
  await tells({ ...workReport, chat: CHAT });
  assert.deepEqual([await chat(), await chat(aylin)], [CHAT, 403]);
  pass(901_000);
  assert.deepEqual(await shownStates(), [
    'Letzter gemeldeter Status: Arbeitet',
    'SSH-Verbindung aktuell nicht bestätigt',
  ]);
  const { projectStatus: inOverview } = await mira.ask('admin-overview');
  assert.ok(inOverview);
  assert.equal((await aylin.ask('admin-overview')).projectStatus, undefined);
});
