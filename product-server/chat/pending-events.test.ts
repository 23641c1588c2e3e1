import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createConnections } from './connections.ts';

test('everybody hears what was told to them and nothing else, though all read from the same pages', async (t) => {
  const connections = createConnections();
  t.after(connections.close);
  const rooms = ['garden', 'harbour', 'library'];
  const people = Array.from({ length: 9 }, (_, index) => {
    const connection = connections.open(`g:${index}`);
    // Each connection is in one room, in two or in all three.
    const inside = rooms.filter((_, room) => (index + room) % 3 <= index / 3);
    for (const room of inside) connections.join(connection, room);
    return { connection, inside, told: [] as string[], heard: [] as string[], since: 0 };
  });
  const json = (text: string) => JSON.stringify({ type: 'message', text });

  const listen = async (person: (typeof people)[number], isLost: boolean) => {
    const { events, cursor } = await connections.take(person.connection, person.since);
    if (isLost) return;
    person.since = cursor;
    for (const { type, text } of JSON.parse(`[${Buffer.concat(events)}]`))
      if (type === 'message') person.heard.push(text);
  };
  for (let count = 0; count < 5000; count++) {
    const author = people[(count * 7) % people.length] as (typeof people)[number];
    const room = author.inside[count % author.inside.length] as string;
    // Now and then, a text is as long as a page.
    const text = `${count} für ${room} ${'ü'.repeat(count % 500 === 0 ? 40_000 : count % 60)}`;
    const secret = `${text} und ein Beweis`;
    connections.spread(room, json(text), { person: author.connection.person, news: json(secret) });
    for (const person of people) if (person.inside.includes(room)) person.told.push(person === author ? secret : text);
    if (count % 3 === 0) await listen(people[(count / 3) % people.length] as (typeof people)[number], count % 5 === 0);
  }
  for (const person of people) {
    await listen(person, false);
    assert.deepEqual(person.heard, person.told);
  }
});
