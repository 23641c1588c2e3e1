import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ownMessage } from '../app/desktop/ui/sharing/content-target.ts';
import { type MemoryApp, openApp, openServer } from './memory-app.ts';

test('a guest takes back what they wrote, also after a new start, and nobody else learns by what', async (t) => {
  const server = await openServer(t, 'backtag.example');
  const place = 'backtag.example/kartoffelbrot';
  const reader = await openApp(t, { server, name: 'Jonas' });
  let writer = await openApp(t, { server, name: 'Mira' });
  for (const app of [reader, writer]) await app.call('add-page', place);
  const findMessage = (app: MemoryApp, wanted: string) =>
    app.until(({ messages }) => messages.find(({ text }) => text === wanted));
  const isTheirs = async (app: MemoryApp, wanted: string) =>
    ownMessage(await app.state(), await findMessage(app, wanted)).canDelete;

  await reader.until(({ connected, rooms }) => connected && rooms.some(({ count }) => count === 2));
  assert.deepEqual(await writer.call('send-message', 'Zwei Stunden, zugedeckt.'), { ok: true });
  assert.deepEqual(
    [await isTheirs(writer, 'Zwei Stunden, zugedeckt.'), await isTheirs(reader, 'Zwei Stunden, zugedeckt.')],
    [true, false],
  );

  const { dataDir } = writer;
  await writer.quit();
  writer = await openApp(t, { server, dataDir });
  const lateReader = await openApp(t, { server });
  await lateReader.call('add-page', place);
  // What stood there before counts as read, and is told all the same.
  await lateReader.until(({ rooms }) => rooms.some(({ scope, words, unread }) => scope === 'page' && words && !unread));
  assert.equal(await isTheirs(writer, 'Zwei Stunden, zugedeckt.'), true);
  const { id, room, ownerProof } = await findMessage(lateReader, 'Zwei Stunden, zugedeckt.');
  assert.equal(ownerProof, undefined);
  assert.equal((await lateReader.call('delete-message', { id, room })).ok, false);
  // The answer to the first press may have been lost.
  for (let press = 0; press < 2; press++) {
    assert.deepEqual(await writer.call('delete-message', { id, room }), { ok: true });
  }
  await reader.until(({ messages }) => messages.length === 0);
});
