import assert from 'node:assert/strict';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { createInviteRequest } from './invite-request.ts';

test('as many of the longest addresses as the form takes reach the server, and no more', async () => {
  const config = {
    accountToken: 'a'.repeat(64),
    accountServer: OFFICIAL_CHAT,
    serverUrl: OFFICIAL_CHAT,
  } as AppSettings;
  const sent: unknown[] = [];
  const { invite } = createInviteRequest({ config, ask: (async (...asked: unknown[]) => sent.push(asked)) as never });
  const send = (people: number) => {
    const recipients = Array.from({ length: people }, (_, at) => `${String(at).padStart(244, 'a')}@x.example`);
    return invite.run({ recipients, message: '"'.repeat(1000), consent: true, requestId: 'a'.repeat(32) }, {} as never);
  };
  assert.deepEqual(await send(250), { ok: true });
  assert.deepEqual(await send(300), { ok: false, error: 'Bitte die Einladung prüfen.' });
  assert.equal(sent.length, 1);
});
