// Three people talk while the server's clock jumps back and forth. Everybody sees what was said in its order, and hears
// each private message once.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { KEPT_MESSAGES } from '../app/shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../app/shared/chat/global-room.ts';
import { MESSAGE_PAGE } from '../app/shared/conversations/conversations.ts';
import { NOTHING_KNOWN, withAnswer } from '../app/shared/conversations/known-conversations.ts';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { openApp, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const [SECOND, MINUTE, HOUR, DAY] = [1000, 60_000, 3_600_000, 86_400_000];
/** With `STEPS=1000` and another `SEED`, it looks longer. */
const { STEPS = 20, SEED = 1 } = process.env;

test('whatever the server’s clock does, people see and hear what is said as it was said', async (t) => {
  let ahead = 0;
  const clock = {
    now: () => Date.now() + ahead,
    // Nobody has to wait for long because they write so much.
    steady: () => performance.now() * 3,
  };
  const sites = { 'shop.example': () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } }) };
  const server = await startProductServer({ dataDir: temporary(), sites, clock });
  t.after(server.close);

  async function open(name: string) {
    const { email, password } = await layAccount(server, name);
    const app = await openApp(t, { server, name });
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    await app.until(({ account, connected }) => account?.username === name && connected);
    await app.call('add-page', 'https://shop.example/schuhe');
    const ask = askFrom(app);
    const isTone = ({ channel, payload }: { channel: string; payload: unknown }) =>
      channel === 'sound' && /"kind":"(?:private|group)"/.test(JSON.stringify(payload));
    return { name, app, ask, heard: 0, tones: () => app.window.sent.filter(isTone).length };
  }
  const [mira, jonas, lea] = [await open('Mira'), await open('Jonas'), await open('Lea')];
  const people = [mira, jonas, lea];
  const { id: group } = await mira.ask('conversation-create', { type: 'group', name: 'Runde' });
  for (const { ask, name } of [jonas, lea]) {
    await mira.ask('conversation-manage', { conversation: group, operation: 'invite', username: name });
    await ask('conversation-manage', { conversation: group, operation: 'accept' });
  }
  const talkOf = async (one: typeof mira, other: typeof mira) => {
    await one.ask('conversation-create', { type: 'dm', username: other.name });
    return (await other.ask('conversation-create', { type: 'dm', username: one.name })).id;
  };
  const talks = new Map([
    [group, people],
    [await talkOf(mira, jonas), [mira, jonas]],
    [await talkOf(lea, jonas), [lea, jonas]],
  ]);
  const rooms = await mira.app.until(({ rooms }) => rooms.length === 2 && rooms.map(({ id }) => id));

  /** What somebody sees there, each with its time. */
  async function seen({ app, ask }: typeof mira, place: string): Promise<(readonly [text: string, at: number])[]> {
    if (talks.has(place)) {
      const { items = [] } = await ask('messages', { conversation: place });
      return items.map(({ body, created }) => [body, created]);
    }
    if (place !== GLOBAL_ROOM) await app.call('select-room', place);
    const { globalChat, messages } = await app.state();
    return (place === GLOBAL_ROOM ? globalChat.messages : messages).map(({ text, at }) => [text, at]);
  }
  async function say({ app, ask }: typeof mira, place: string, text: string): Promise<void> {
    const way = place === GLOBAL_ROOM ? 'send-community-message' : 'send-message';
    // Whoever has written too much has to wait.
    await until(async () =>
      talks.has(place)
        ? ask('message-send', { conversation: place, body: text, files: [] }).catch(() => undefined)
        : (await app.call(way, { room: place, text })).ok,
    );
  }

  let seed = Number(SEED);
  const oneOf = <Item>(items: readonly Item[]): Item => {
    seed = (seed * 16_807) % 2_147_483_647;
    return items[seed % items.length] as Item;
  };
  const jumps = [0, 0, -300, -SECOND, SECOND, -5 * MINUTE, 7 * MINUTE, -HOUR, HOUR, -DAY, 3 * DAY];
  const places = [GLOBAL_ROOM, ...rooms, ...talks.keys()];
  const said = new Map(places.map((place): [string, string[]] => [place, []]));
  let latestTalks: readonly string[] = [];
  for (let step = 1; step <= Number(STEPS); step++) {
    const [jump, place] = [oneOf(jumps), oneOf(places)];
    ahead += jump;
    const there = talks.get(place) ?? people;
    const writer = oneOf(there);
    const what = `step ${step}, after ${jump / SECOND} s`;
    await say(writer, place, what);
    const all = said.get(place) ?? [];
    all.push(what);
    for (const reader of there) {
      await until(async () => (await seen(reader, place)).some(([text]) => text === what));
      const messages = await seen(reader, place);
      assert.deepEqual(
        messages.map(([text]) => text),
        all.slice(talks.has(place) ? -MESSAGE_PAGE : -KEPT_MESSAGES),
      );
      const times = messages.map(([, at]) => at);
      // Apps sort public chats by it.
      if (!talks.has(place)) assert.deepEqual(times, times.toSorted(), what);
    }
    if (!talks.has(place)) continue;
    latestTalks = [place, ...latestTalks.filter((each) => each !== place)];
    for (const reader of there) {
      const list = withAnswer(NOTHING_KNOWN, await reader.ask('conversations', {})).items.map(({ id }) => id);
      assert.deepEqual(
        list.filter((id) => latestTalks.includes(id)),
        latestTalks.filter((id) => list.includes(id)),
        what,
      );
      if (reader !== writer) reader.heard++;
    }
    await until(() => people.every(({ tones, heard }) => tones() === heard));
  }
});
