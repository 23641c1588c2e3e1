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
  const names = ['Mira', 'Jonas', 'Lea', 'Ben', 'Ada'];
  const accounts = await Promise.all(names.map((name) => layAccount(server, name)));
  const [mira, jonas, lea, ben, ada] = accounts.map(({ id, username }) => join(`u:${id}`, username));
  const guest = join(undefined, 'Paula');
  // Twice there, and still one person.
  join(mira?.person, 'Mira');
  const idOf = (connection = guest) => connection.person.slice(2);
  server.people.relationships.change(idOf(jonas), idOf(mira), 'request');
  server.layers.preferences.change(idOf(lea), { websiteVisible: false });
  server.blockedPeople.set(`u:${idOf(ben)}`, `u:${idOf(mira)}`, true);
  // Her other app, which isn't here, hides nothing.
  for (const [device, anonymous] of [
    ['Ada', true],
    ['other', false],
  ] as const) {
    const report = { device, chatOnline: true, website: [], layer: [] };
    server.layers.presence.report(idOf(ada), report, anonymous, device);
  }

  const list = createParticipants(server);
  const seenBy = (reader = guest) => {
    const { members, total, guests, unlisted } = list(server.connections.members('room'), reader);
    const told = members.map(({ username, relationship, canRequest, canMessage }) =>
      [username, relationship, canRequest, canMessage].filter((each) => each !== undefined).join(' '),
    );
    return [told, total, guests, unlisted];
  };
  assert.deepEqual(seenBy(mira), [['Mira  false false', 'Jonas incoming false true', 'Paula'], 6, 1, 3]);
  assert.deepEqual(seenBy(guest), [['Mira', 'Jonas', 'Ben', 'Paula'], 6, 1, 2]);
  const [first] = list(server.connections.members('room'), guest).members;
  assert.deepEqual(first?.fields, { displayName: 'Mira' });
});
