import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import {
  type AiOverview,
  CREDENTIAL_SLOTS,
  type HelpAssistantSettings,
} from '../../../app/shared/console/ai-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { openReviewAlone } from '../../../tests/review.ts';
import type { AiFunctions } from '../../ai/functions.ts';
import { openLayers } from '../../server-actions.ts';

async function openServer(functions: AiFunctions = {}) {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Adm=admin'], functions);
  const signIn = async (name: string) => {
    const { id } = await layAccount(server, name);
    return server.accounts.signIn(id).token;
  };
  const [mira, admin] = [await signIn('Mira'), await signIn('Adm')];
  return {
    ...server,
    review: openReviewAlone(server).as(mira),
    owner: (action: keyof ServerActions, fields = {}) => server.ask(action, fields, mira),
    admin: (action: keyof ServerActions, fields = {}) => server.ask(action, fields, admin),
    overview: async () => (await server.ask('admin-ai', {}, admin)) as unknown as AiOverview,
  };
}
/** The password that `layAccount` gives the account. */
const PASSWORD = 'Mira mag Tee';
const assess = () => assert.fail('Nothing was reported');

test('no reply, log, file or copy shows a key that was typed, wherever it was entered', async () => {
  const { owner, admin, overview, review, database, folder } = await openServer({ assess });
  const replies: unknown[] = [];
  for (const slot of CREDENTIAL_SLOTS) {
    const fields = { slot, mode: 'replace', revision: 1, apiKey: ' sk-typed-once ', projectLabel: 'Eins' };
    replies.push(await owner('admin-ai-credential-save', fields), await admin('admin-ai-credential-save', fields));
  }
  const config = { revision: 2, enabled: true, apiKey: 'sk-typed-again', model: 'klein-2', maxDailyCalls: 5 };
  for (const password of ['wrong', PASSWORD]) replies.push(await review.act('worker-config', { ...config, password }));
  assert.deepEqual(
    replies.map((reply) => (reply as { status: number }).status),
    [200, 403, 200, 403, 200, 403, 403, 200],
  );
  replies.push(await overview(), await review.workspace(), await owner('admin-activity', { offset: 0 }));
  assert.doesNotMatch(JSON.stringify(replies), /typed/);
  database.exec(`VACUUM INTO '${join(folder, 'copy.sqlite')}'`);
  const files = globSync('**/*', { cwd: folder, withFileTypes: true }).filter((file) => file.isFile());
  assert.ok(files.length > 1);
  for (const { parentPath, name } of files) assert.ok(!readFileSync(join(parentPath, name)).includes('typed'), name);
});

test('the feedback AI has one key: each change of it makes old what others look at', async () => {
  const { owner, overview, review, ai, database } = await openServer({ assess });
  const loseKey = (name: string) =>
    database.prepare("UPDATE settings SET record = json_set(record, '$.sealed', 'lost') WHERE name = ?").run(name);
  const revisions = async () => {
    const { credentials, workers } = await overview();
    return [credentials?.slots.at(-1)?.revision, workers?.[0]?.configurationRevision];
  };
  const config = { enabled: true, apiKey: '', model: 'klein-2', maxDailyCalls: 5, password: PASSWORD };
  const key = { slot: 'feedback', mode: 'replace', apiKey: 'a key', projectLabel: '' };
  assert.deepEqual(await revisions(), [1, 1]);
  assert.equal((await review.act('worker-config', { ...config, revision: 1 })).status, 400, 'without any key');
  await owner('admin-ai-credential-save', { ...key, revision: 1 });
  assert.equal((await review.act('worker-config', { ...config, revision: 1 })).status, 409);
  assert.deepEqual(await revisions(), [2, 2]);
  assert.equal((await review.act('worker-config', { ...config, revision: 2 })).status, 200);
  assert.equal((await owner('admin-ai-credential-save', { ...key, apiKey: 'b', revision: 2 })).status, 409);
  assert.equal(ai.keys.open('feedback'), 'a key');
  // Without its key the worker rests, and it goes on only when the owner says so again: another key isn't enough.
  await owner('admin-ai-credential-save', { ...key, mode: 'delete', apiKey: '', revision: 3 });
  await owner('admin-ai-credential-save', { ...key, revision: 4 });
  assert.deepEqual([ai.keys.now('feedback').enabled, (await overview()).workers?.[0]?.state], [false, 'paused']);
  assert.equal((await review.act('worker-config', { ...config, revision: 5 })).status, 200);
  // A restore doesn't start it either: it has brought the worker as it was, and no key that can be opened.
  loseKey('ai-feedback');
  assert.deepEqual([ai.keys.now('feedback').configured, ai.keys.now('feedback').enabled], [false, true]);
  await owner('admin-ai-credential-save', { ...key, revision: 6 });
  assert.deepEqual([ai.keys.open('feedback'), ai.keys.now('feedback').enabled], ['a key', false]);
  assert.equal((await review.act('worker-config', { ...config, revision: 7 })).status, 200);
  assert.equal((await review.act('worker-config', { enabled: false, revision: 8 })).status, 200);
});

test('without a service, keys and limits are kept, nothing goes on, and the page says so', async () => {
  const { owner, overview, review } = await openServer();
  const { issues, notice, helpAssistant, workers } = await overview();
  assert.match(notice ?? '', /kein KI-Dienst angeschlossen/);
  assert.deepEqual(issues, [], 'nothing is wrong with that');
  assert.deepEqual(
    workers?.map(({ id, state, usage }) => [id, state, usage.used]),
    [
      ['feedback', 'paused', 0],
      ['public-help', 'paused', 0],
    ],
  );
  const config = { revision: 1, enabled: true, apiKey: 'a key', model: 'klein-2', maxDailyCalls: 5 };
  const refused = await review.act('worker-config', { ...config, password: PASSWORD });
  assert.deepEqual(
    [refused.status, refused.error],
    [400, 'Auf diesem Server ist kein Dienst angeschlossen, der Feedback beurteilt.'],
  );

  const { serial, configured, credentialSource, voiceCredentialSource, credentialMigrationRequired, ...settings } =
    helpAssistant?.settings ?? assert.fail();
  const save = async (changes: Partial<HelpAssistantSettings & { revision: number }>) =>
    (await owner('admin-help-assistant-save', { ...settings, ...changes })).status;
  assert.deepEqual(
    [
      await save({ enabled: false, maxDailyCalls: 7 }),
      await save({ enabled: true, maxDailyCalls: 7 }),
      await save({ walkthroughEnabled: true }),
      // Another owner has had the settings open since before.
      await save({ maxDailyCalls: 500, revision: helpAssistant?.revision ?? assert.fail() }),
      await save({ voiceEnabled: true }),
      await save({ maxOutputTokens: 2001 }),
    ],
    [200, 200, 400, 409, 400, 400],
  );
  assert.equal((await overview()).helpAssistant?.usage.remaining, 7);
});
