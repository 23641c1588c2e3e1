// Through whatever door somebody asks for all that is allowed, others don't wait for them.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { Worker } from 'node:worker_threads';
import { MESSAGE_LENGTH, MESSAGE_PAGE } from '../app/shared/conversations/conversations.ts';
import { layAccount } from '../tests/accounts.ts';
import { doors, type HeavySender } from '../tests/heavy-sender.ts';
import type { ManyAccounts } from '../tests/many-accounts.ts';
import { newcomersWait } from '../tests/newcomer.ts';
import { temporary } from '../tests/temporary.ts';
import { startProductServer } from './server.ts';

/** The others may wait so many times as long as without the heavy sender. */
const MOST = 10;
/** In milliseconds: a machine that answers sooner may take as long. */
const QUIET = 10;
/** Others work on this machine, too, and rest for a moment; the heavy sender doesn't. */
const TRIES = 10;
/** How many accounts a machine has just made, and in how many tries they ask: whoever has asked before comes later. */
const ACCOUNTS = { each: 30, tries: 5 };
const CONVERSATION = 'c'.repeat(32);

let server: ChildProcess;
let place: Pick<HeavySender, 'port' | 'token'>;
let newAccounts: readonly string[];
before(async () => {
  const dataDir = temporary();
  const first = await startProductServer({ dataDir });
  const { token } = first.accounts.signIn((await layAccount(first, 'Mira')).id);
  const names = Array.from({ length: ACCOUNTS.each * ACCOUNTS.tries }, (_, number) => `Neu${number}`);
  const ids = await Promise.all(names.map(async (name) => (await layAccount(first, name)).id));
  newAccounts = ids.map((id) => first.accounts.signIn(id).token);
  await first.close();
  layLongConversation(join(dataDir, 'server.sqlite'), ids);
  const main = join(import.meta.dirname, 'main.ts');
  server = spawn(process.execPath, [main, '--data', dataDir], { cwd: dataDir, stdio: ['ignore', 'pipe', 'inherit'] });
  const [said] = await once(server.stdout as Readable, 'data');
  place = { port: Number(/port (\d+)/.exec(String(said))?.[1]), token };
});
after(async () => {
  server.kill('SIGKILL');
  await once(server, 'exit');
});

for (const door of doors) {
  test(`nobody waits for somebody who sends ${door}`, { timeout: 180_000 }, async () => {
    const quiet = Math.max(QUIET, await newcomersWait(place.port));
    const sender = new Worker(new URL('../tests/heavy-sender.ts', import.meta.url), { workerData: { ...place, door } });
    // By then, the server knows what they are like.
    await once(sender, 'message');
    const ratios: number[] = [];
    while (ratios.length < TRIES && !((ratios.at(-1) ?? MOST) < MOST)) {
      ratios.push((await newcomersWait(place.port)) / quiet);
    }
    await sender.terminate();
    assert.ok((ratios.at(-1) ?? 0) < MOST, `So many times as long as without them: ${ratios}`);
  });
}

/** All of them are in it, and its messages are as long as they may be. */
function layLongConversation(file: string, members: readonly string[]): void {
  const database = new DatabaseSync(file);
  const about = `'${CONVERSATION}'`;
  database.exec(`INSERT INTO conversations (id, type, last, activity) VALUES (${about}, 'group', ${MESSAGE_PAGE}, 0)`);
  const join = database.prepare(
    `INSERT INTO conversation_members (conversation, account, status) VALUES (${about}, ?, 'active')`,
  );
  for (const member of members) join.run(member);
  const write = database.prepare(`INSERT INTO conversation_messages
    (id, conversation, sequence, author, body, words, created) VALUES (?1, ${about}, ?1, ?2, ?3, '', 0)`);
  const body = 'Schöne rote Schuhe, "ganz" neu\n'.repeat(MESSAGE_LENGTH / 30).slice(0, MESSAGE_LENGTH);
  for (let number = 1; number <= MESSAGE_PAGE; number++) write.run(number, members[0] ?? '', body);
  database.close();
}

test('nobody waits for a machine that has just made thirty accounts, which all ask at once', {
  timeout: 180_000,
}, async () => {
  const ratios: number[] = [];
  while (ratios.length < ACCOUNTS.tries && !((ratios.at(-1) ?? 1) < 0.25)) {
    const tokens = newAccounts.slice(ratios.length * ACCOUNTS.each, (ratios.length + 1) * ACCOUNTS.each);
    const workerData: ManyAccounts = { port: place.port, tokens, conversation: CONVERSATION };
    const accounts = new Worker(new URL('../tests/many-accounts.ts', import.meta.url), { workerData });
    await once(accounts, 'message');
    accounts.postMessage('ask');
    const answered = once(accounts, 'message');
    const wait = await newcomersWait(place.port);
    ratios.push(wait / (await answered)[0]);
    await accounts.terminate();
  }
  assert.ok((ratios.at(-1) ?? 1) < 0.25, `Newcomers wait for this share of the time that all thirty take: ${ratios}`);
});
