import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { LOG_LENGTH } from '../../../app/shared/console/library-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { temporary } from '../../../tests/temporary.ts';
import { openLayers } from '../../server-actions.ts';
import { libraryOf } from './library.ts';

const textOf = (content: unknown) => Buffer.from(String(content), 'base64').toString();

test('operators read the end of a log, and nothing else of the server’s folder', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=admin']);
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const { folder, ask } = server;
  const lines = Array.from({ length: 10_000 }, (_, line) => `Zeile ${line} · größer`).join('\n');
  mkdirSync(join(folder, 'backups'));
  writeFileSync(join(folder, 'backups/protokoll.txt'), lines);
  writeFileSync(join(folder, 'server.sqlite'), 'rows');
  writeFileSync(join(folder, 'mail.jsonl'), '{"code":"123456"}');

  const list = async (fields: object) => {
    const { items } = await ask('admin-library', { offset: 0, ...fields }, token);
    return (items as { id: string }[]).map((item) => item.id).toSorted();
  };
  assert.deepEqual(await list({}), ['backup-log', 'database']);
  assert.deepEqual(
    [await list({ category: 'Datenbanken' }), await list({ search: 'PROTOKOLL' }), await list({ offset: 50 })],
    [['database'], ['backup-log'], []],
  );
  const { content, tail } = await ask('admin-document', { id: 'backup-log' }, token);
  const read = textOf(content);
  assert.equal(tail, true);
  assert.match(read, /^Zeile \d+ · größer\n/);
  assert.ok(lines.endsWith(read) && Buffer.byteLength(read) > LOG_LENGTH - 50);
  for (const id of ['database', 'mail.jsonl', '../mail.jsonl', 'backups/../mail.jsonl', join(folder, 'mail.jsonl')]) {
    assert.equal((await ask('admin-document', { id }, token)).status, 404, id);
  }
});

test('the guide brings its styles along: where it is read, nothing loads', async () => {
  const folder = temporary();
  writeFileSync(join(folder, 'ANLEITUNG.html'), '<link rel="stylesheet" href="guide.css"><h1>Anleitung</h1>');
  writeFileSync(join(folder, 'guide.css'), 'h1::before { content: "$1" }');
  const publishing = { site: { folderFor: () => folder } };
  const [guide] = await libraryOf({ folder: temporary(), publishing } as never, []);
  const { content, mime } = (await guide?.read?.()) ?? assert.fail();
  const expected = '<style>h1::before { content: "$1" }</style><h1>Anleitung</h1>';
  assert.deepEqual([mime, textOf(content)], ['text/html', expected]);
});
