import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import type { ChatReply } from '../app/shared/chat/chat-exchange.ts';
import { GLOBAL_ROOM } from '../app/shared/chat/global-room.ts';
import { createFetch, jsonOf } from '../platform/network/client.ts';

test('killed at any moment, the server has kept every message that it answered for', async (t) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'killed-'));
  t.after(() => rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 }));
  const answered: string[] = [];
  for (let round = 0; round < Number(process.env.ROUNDS ?? 3); round++) {
    const server = spawn(process.execPath, ['product-server/main.ts', '--data', dataDir], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    await once(server.stdout, 'data');
    const ended = once(server, 'exit');
    const fetch = createFetch(JSON.parse(readFileSync(join(dataDir, 'hosts.json'), 'utf8')));
    const ask = async (fields: object) => {
      const body = JSON.stringify({ since: 0, ...fields });
      const reply = await fetch({ url: OFFICIAL_CHAT, method: 'POST', body, timeout: 60_000, limit: 1e7 });
      return jsonOf(reply) as ChatReply & { ok: true };
    };
    const write = async (writer: number) => {
      const { session } = await ask({ action: 'hello' });
      const sync = { type: 'sync', rooms: [GLOBAL_ROOM], contexts: {} };
      const { events } = await ask({ action: 'dispatch', session, message: sync });
      const history = events.find((event) => event.type === 'history');
      const kept = new Set(history?.messages.map(({ text }) => text));
      if (writer === 0)
        assert.deepEqual(
          answered.filter((text) => !kept.has(text)),
          [],
        );
      // One person may write so many at once.
      for (let count = 0; count < 12; count++) {
        const text = `${round} ${writer} ${count}`;
        const { ok } = await ask({ action: 'dispatch', session, message: { type: 'chat', room: GLOBAL_ROOM, text } });
        if (ok) answered.push(text);
      }
    };
    await write(0);
    setTimeout(() => server.kill('SIGKILL'), Math.random() * 60);
    await Promise.allSettled([1, 2, 3, 4].map(write));
    await ended;
    // A room keeps 300.
    answered.splice(0, answered.length - 240);
  }
  assert.ok(answered.length > 0);
});

test('a wrong word on the command line ends the start with one plain line', (t) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'words-'));
  t.after(() => rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 }));
  for (const words of ['--role --shell', '--role=Mira=king', '--reset-factor=Nobody']) {
    const start = ['product-server/main.ts', '--data', dataDir, ...words.split(' ')];
    const { status, stderr } = spawnSync(process.execPath, start, { encoding: 'utf8' });
    assert.equal(status, 1, words);
    assert.match(stderr, /^[^\n]+\n$/, words);
  }
});
