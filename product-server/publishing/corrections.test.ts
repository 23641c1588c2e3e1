import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layPages } from '../../tests/page-states.ts';
import { openReviewAlone } from '../../tests/review.ts';
import { until } from '../../tests/waiting.ts';
import { openAi } from '../ai/ai.ts';
import type { Implementation, ImplementTask } from '../ai/implement-service.ts';
import { openLayers } from '../server-actions.ts';
import { openCorrections } from './corrections.ts';

const PAGES = { 'konto.html': '<h1>Konto</h1>', 'konto.css': 'h1 { top: 0 }', 'index.html': '<h1>Tivora</h1>' };

async function openRoom(t: { after(run: () => unknown): void }) {
  const site = layPages(PAGES);
  const asked: string[] = [];
  let answer: (task: ImplementTask) => Promise<Implementation> = () => assert.fail('Nobody was to be asked');
  const server = openAlone(openLayers, ['Mira=owner'], {
    pages: site.pages,
    assess: () => assert.fail('Nobody was to be asked'),
    implement(task, { key }) {
      asked.push(`${task.title} ${key}`);
      return answer(task);
    },
  });
  const { feedback, corrections, publishing, ai } = server;
  t.after(publishing.close);
  t.after(corrections.schedule.close);
  const mira = openReviewAlone(server).as(server.accounts.signIn((await layAccount(server, 'Mira')).id).token);
  await mira.workspace();

  function report(title: string, level: number): string {
    const words = { category: 'layout', text: title, email: '', version: '', diagnostics: '' } as const;
    const ticket = feedback.arrivals.take('', { ...words, screenshot: null, wantsReceipt: false });
    feedback.jobs.assessed(ticket, { title, summary: '', reason: '', level, proposals: [{ title, description: '' }] });
    return ticket;
  }
  const job = async (ticket: string) => {
    const { feedback = [] } = (await mira.workspace()).workspace;
    return feedback.find((each) => each.ticket === ticket);
  };
  const change = (fields: object) => ai.keys.change('feedback', ai.keys.now('feedback').revision, fields);
  return {
    ...{ ...server, ...site, mira, asked, report, job, change },
    answers(next: typeof answer) {
      answer = next;
    },
    ends: (ticket: string, state: string) => until(async () => (await job(ticket))?.state === state),
  };
}

/** Puts a comment at the end of a page's file. */
const sign =
  (path: string, text: string) =>
  async ({ files }: ImplementTask): Promise<Implementation> => ({
    files: files.filter((file) => file.path === path).map(({ content }) => ({ path, content: `${content}${text}` })),
    operations: [path, 'none.css'].map((file) => ({
      file,
      selector: 'h1',
      property: 'top',
      before: '0',
      after: '1px',
    })),
  });

test('what the owner permits, and what is small, becomes a working state, and goes to the archive once it is public', async (t) => {
  const { mira, asked, report, job, change, answers, ends, corrections, ai } = await openRoom(t);
  const [small, large] = [report('Klein', 4), report('Groß', 5)];
  corrections.schedule.go();
  assert.equal((await mira.act('feedback-approve', { id: large, proposal: '1' })).status, 200);
  assert.equal((await mira.act('feedback-approve', { id: small, proposal: '1' })).status, 409);
  assert.match(String((await job(large))?.reason), /Der Zugang zum KI-Dienst fehlt/);
  assert.deepEqual(asked, []);

  change({ key: 'geheim', enabled: false, maxDailyCalls: 1 });
  ai.uses.take([{ of: 'feedback', per: 'day', most: 1 }]);
  assert.match(String((await job(large))?.reason), /Tageslimit/);
  change({ maxDailyCalls: 5 });
  answers(sign('konto.css', '/* one */'));
  corrections.schedule.go();
  await ends(large, 'prepared');
  assert.match(String((await job(small))?.reason), /pausiert/);
  answers(sign('konto.css', '/* two */'));
  change({ enabled: true });
  corrections.schedule.go();
  await ends(small, 'prepared');
  assert.deepEqual(asked, ['Groß geheim', 'Klein geheim']);

  const { working, release } = (await mira.workspace()).workspace;
  const [item] = release.areas.flatMap(({ items }) => items);
  assert.deepEqual([item?.origin, item?.ticket, item?.approved], ['feedback-automatic', `${large} · ${small}`, false]);
  const { revision, implementationMode, appliedOperations = [] } = (await job(small)) ?? {};
  assert.deepEqual([revision, implementationMode], [working?.id, 'automatic']);
  assert.deepEqual(
    appliedOperations.map(({ file }) => file),
    ['konto.css'],
  );

  const exact = { id: working?.id, digest: working?.digest };
  const all = { ...exact, area: 'group:design', item: null, approved: true };
  await mira.act('approval-check', { ...all, approvalRevision: release.approvalRevision });
  assert.equal((await mira.act('release-publish', exact)).status, 200);
  const { feedback, feedbackArchive = [] } = await until(async () => {
    const { workspace } = await mira.workspace();
    return workspace.release.alreadyPublished && workspace;
  });
  assert.deepEqual(feedback, []);
  assert.deepEqual(new Set(feedbackArchive.map(({ ticket }) => ticket)), new Set([small, large]));
  assert.equal(feedbackArchive[0]?.publishedVersion, working?.version);
});

test('a change never undoes what was built meanwhile, and touches nothing but the pages', async (t) => {
  const { report, change, answers, ends, corrections, build, publishing, asked, job } = await openRoom(t);
  change({ key: 'geheim', enabled: true, maxDailyCalls: 50 });
  const first = report('Während gebaut wird', 1);
  answers(async (task) => {
    if (asked.length === 1) build({ 'konto.css': 'h1 { top: 2px }' });
    return sign('konto.css', '/* one */')(task);
  });
  corrections.schedule.go();
  await ends(first, 'prepared');
  const { state, from } = publishing.working.now();
  assert.equal(readFileSync(join(from, 'konto.css'), 'utf8'), 'h1 { top: 2px }/* one */');
  assert.equal(asked.length, 2);

  for (const path of ['../konto.css', 'files.json', 'new.html', 'icon.png']) {
    const ticket = report(path, 1);
    answers(async () => ({ files: [{ path, content: 'x' }], operations: [] }));
    corrections.schedule.go();
    await ends(ticket, 'needs-review');
    assert.match(String((await job(ticket))?.reason), /passt nicht zu den Seiten/);
  }
  assert.equal(publishing.working.now().state?.id, state?.id);
});

test('what the owner puts off while somebody works on it, changes nothing', async (t) => {
  const { report, change, answers, corrections, publishing, asked, mira, ends } = await openRoom(t);
  change({ key: 'geheim', enabled: true, maxDailyCalls: 50 });
  const before = publishing.working.now().state?.id;
  const ticket = report('Doch nicht', 1);
  answers(async (task) => {
    assert.equal((await mira.act('feedback-reject', { id: ticket })).status, 200);
    return sign('konto.css', '/* late */')(task);
  });
  corrections.schedule.go();
  await until(() => asked.length === 1);
  const last = report('Unbrauchbar', 1);
  answers(async () => ({ files: [{ path: 'new.html', content: 'x' }], operations: [] }));
  corrections.schedule.go();
  await ends(last, 'needs-review');
  assert.equal(publishing.working.now().state?.id, before);
});

test('a change whose end nobody saw is never asked for again, also for another working state', async (t) => {
  const server = await openRoom(t);
  const { report, change, answers, ends, corrections, build, asked, database, clock } = server;
  change({ key: 'geheim', enabled: true, maxDailyCalls: 50 });
  const ticket = report('Unterbrochen', 1);
  answers(() => new Promise(() => {}));
  corrections.schedule.go();
  await until(() => asked.length === 1);
  corrections.schedule.close();
  // The server ends, and starts again after somebody has built.
  build({ 'konto.css': 'h1 { top: 2px }' });
  const ai = openAi({ database, clock, settings: server.settings, folder: server.folder });
  const next = openCorrections({ ...server, ai });
  t.after(next.schedule.close);
  next.schedule.go();
  await ends(ticket, 'needs-review');
  assert.equal(asked.length, 1);
});
