import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent } from '../../tests/layers.ts';
import { pay } from '../../tests/paying.ts';
import { openMessages } from '../chat/messages.ts';
import { openLayers } from '../server-actions.ts';

const url = 'https://shop.example/';

test('marks stand at whoever has them, wherever they are named, and at nobody else', async () => {
  const server = openAlone<keyof ServerActions>(openLayers);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const { institutions, subscriptions } = server.membership;
  institutions.create(mira.id, { name: 'Verlag "Elbe"', kind: 'publisher', employees: 3, color: 'rose' });
  subscriptions.confirmIdentity(mira.id);
  pay(server, mira.id);
  const content = layContent(server, mira, url);
  server.layers.comments.add({ content, author: jonas.id, parent: null, body: 'Danke' });
  const messages = openMessages(server);
  const say = ({ id }: typeof mira) => messages.add('room', { sender: 's', name: 'x', person: `u:${id}` }, 'Hallo');
  const chatLines = [JSON.parse(say(mira)), JSON.parse(say(jonas)), ...JSON.parse(await messages.latest('room')())];

  const searchHit = async (query: string) =>
    ((await server.ask('search', { query, type: 'all', sort: 'new', offset: 0 })).items as object[])[0];
  const faces = (await server.ask('avatars', { targets: [{ user: mira.id }, { user: jonas.id }] })).items as object[];
  const marksOf = (record: object = {}) => {
    const { organization, verifiedMembership } = record as Record<string, unknown>;
    return [(organization as { name: string } | undefined)?.name, verifiedMembership !== undefined];
  };
  const [all, none] = [
    ['Verlag "Elbe"', true],
    [undefined, false],
  ];
  assert.deepEqual(chatLines.map(marksOf), [all, none, all, none]);
  assert.deepEqual([marksOf(await searchHit('Beitrag')), marksOf(await searchHit('Danke'))], [all, none]);
  assert.deepEqual(faces.map(marksOf).sort(), [all, none].sort());
  assert.equal(chatLines[0].organization.color, '#a3316b');

  const { token } = server.accounts.signIn(mira.id);
  const { settings } = (await server.ask('profile-get', { self: true }, token)).profile as { settings: object };
  const profile = { ...settings, displayNameMode: 'company' };
  await server.ask('profile-save', { profile, anonymous: false }, token);
  const nameNow = async () => {
    const { items } = await server.ask('avatars', { targets: [{ user: mira.id }] });
    return (items as { displayName: string }[])[0]?.displayName;
  };
  assert.equal(await nameNow(), 'Verlag "Elbe"');
  server.database.exec('DELETE FROM institutions');
  assert.equal(await nameNow(), 'Mira');
});
