import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';
import { createParticipants } from './participants.ts';

test('a chat lists whom the reader may see, and counts the others', async (t) => {
  const server = openAlone<keyof ServerActions>(openLayers);
  t.after(server.connections.close);
  const join = (person: string | undefined, name: string) => {
    const connection = server.connections.open(person);
    connection.name = name;
    connection.signIn = name;
    server.connections.join(connection, 'room');
    return connection;
  };
  const names = ['Mira', 'Jonas', 'Lea', 'Ben', 'Ada', 'Kim'];
  const accounts = await Promise.all(names.map((name) => layAccount(server, name)));
  const [mira, jonas, lea, ben, ada, kim] = accounts.map(({ id, username }) => join(`u:${id}`, username));
  const guest = join(undefined, 'Paula');
  // Mira is there twice, and still one person.
  join(mira?.person, 'Mira');
  const idOf = (connection = guest) => connection.person.slice(2);
  server.people.relationships.change(idOf(jonas), idOf(mira), 'request');
  server.layers.preferences.change(idOf(lea), { websiteVisible: false });
  server.blockedPeople.set(`u:${idOf(ben)}`, `u:${idOf(mira)}`, true);
  const tell = (who: typeof mira, device = who?.name ?? '', anonymous = false) =>
    server.layers.presence.report(idOf(who), { device, chatOnline: true, website: [], layer: [] }, anonymous, device);
  for (const who of [mira, jonas, lea, ben]) tell(who);
  tell(ada, 'Ada', true);
  // Another app, which isn't here, hides nothing. Kim's app here has only begun, and may be about to hide.
  for (const who of [ada, kim]) tell(who, 'other');

  const list = createParticipants(server);
  const seenBy = (reader = guest) => {
    const { members, total, guests, unlisted } = list(server.connections.people('room'), reader);
    const told = members.map(({ username, relationship, canRequest, canMessage }) =>
      [username, relationship, canRequest, canMessage].filter((each) => each !== undefined).join(' '),
    );
    return [told, total, guests, unlisted];
  };
  assert.deepEqual(seenBy(mira), [['Mira  false false', 'Jonas incoming false true', 'Paula'], 7, 1, 4]);
  assert.deepEqual(seenBy(guest), [['Mira', 'Jonas', 'Ben', 'Paula'], 7, 1, 3]);
  const [first] = list(server.connections.people('room'), guest).members;
  assert.deepEqual(first?.fields, { displayName: 'Mira' });
  // Their apps are still in the chat, but nobody hears any more whether they hide.
  server.pass(30_000);
  assert.deepEqual(seenBy(guest), [['Paula'], 7, 1, 6]);
});
