// Some of the members, in a process of their own. Each has an app with a Second Layer open, and asks for what that asks
// for by itself, as often as it does.
import https from 'node:https';
import { keepAnswers } from '../../../app/desktop/layers/known-answers.ts';
import { isLongList } from '../../../app/desktop/layers/layer-action-sets.ts';
import { OFFICIAL_CHAT } from '../../../app/shared/build-settings.ts';
import { GLOBAL_ROOM } from '../../../app/shared/chat/global-room.ts';
import type { ConversationActions } from '../../../app/shared/conversations/conversation-actions.ts';
import { NOTHING_KNOWN, revisionsOf, withAnswer } from '../../../app/shared/conversations/known-conversations.ts';
import { layerFor } from '../../../app/shared/layers/second-layer.ts';
import type { Fetch } from '../../../platform/network/client.ts';
import type { HostMapping } from '../../../platform/network/host-mapping.ts';

export interface Crowd {
  readonly mapping: HostMapping;
  readonly tokens: readonly string[];
  readonly first: number;
  /** How many seconds pass until all are there and the server is warm. */
  readonly warmUp: number;
  readonly seconds: number;
}
export interface Answered {
  /** Milliseconds that each answer took. */
  readonly delays: readonly number[];
  /** How many answers came while the server was measured. */
  readonly measured: number;
  /** How many would have come in that time on a machine with time for all. */
  readonly due: number;
}

const { hostname } = new URL(OFFICIAL_CHAT);
/** How many people have the same page open. */
const TOGETHER = 10;

type Fields = Readonly<Record<string, unknown>>;

async function live({ mapping, tokens, first, warmUp, seconds }: Crowd): Promise<void> {
  const [host, port] = (mapping.hosts[hostname] ?? '').split(':');
  const beganAt = performance.now();
  const end = beganAt + (warmUp + seconds) * 1000;
  const delays: number[] = [];
  let requestsDue = 0;
  let measured = 0;

  const fetchBy =
    (agent: https.Agent): Fetch =>
    ({ url: path, headers, body }) =>
      new Promise((done, fail) => {
        const askedAt = performance.now();
        const options = { host, port, servername: hostname, ca: mapping.authority, path, agent, headers };
        const request = https.request({ ...options, method: 'POST' }, (response) => {
          const parts: Buffer[] = [];
          response.on('data', (part) => parts.push(part));
          response.on('end', () => {
            const now = performance.now();
            if (askedAt > beganAt + warmUp * 1000 && now < end) delays.push(now - askedAt);
            if (now > beganAt + warmUp * 1000 && now < end) measured++;
            done({ status: response.statusCode ?? 0, headers: {}, body: Buffer.concat(parts) });
          });
        });
        request.on('error', fail).end(body);
      });

  async function be(token: string, number: number): Promise<void> {
    // Members come one after another.
    await pause(((number - first) / tokens.length) * warmUp * 500);
    // Members live in different places: from a single one, the server keeps fewer connections.
    const localAddress = `127.2.${Math.floor(number / 250)}.${(number % 250) + 1}`;
    const agent = new https.Agent({ keepAlive: true, maxSockets: 2, localAddress });
    const fetch = fetchBy(agent);
    const fetchAgain = keepAnswers(fetch);
    const headers = { Host: hostname, 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    async function ask(path: string, fields: Fields): Promise<Fields> {
      const request = { url: path, headers, body: JSON.stringify(fields), timeout: 0, limit: 0 };
      const { body } = await (isLongList(String(fields.action)) ? fetchAgain : fetch)(request);
      const reply = JSON.parse(String(body)) as Fields;
      if (!reply.ok) throw new Error(`${fields.action}: ${reply.error}`);
      return reply;
    }
    const url = (page: number) => `https://www.seite${page % 97}.example/artikel/${page}`;
    const pages = [Math.floor(number / TOGETHER), ...Array.from({ length: 7 }, (_, index) => number * 7 + index + 1e6)];
    const layers = pages.map((page) => layerFor(url(page))?.id ?? '');
    const [layer = ''] = layers;
    const device = number.toString(16).padStart(32, '0');
    const chat = (fields: Fields) => ask('/api.php', fields);
    const layersOf =
      (action: string, fields: Fields = {}) =>
      () =>
        ask('/layers.php', { action, anonymous: false, ...fields });

    const opened = await layersOf('open', { url: url(pages[0] ?? 0), title: 'Ein Artikel' })();
    if ((opened.layer as { id: string }).id !== layer) throw new Error('Another layer opened');
    const hello = () => chat({ action: 'hello', client: {} });
    let { session, cursor: since } = await hello();
    const hear = async (fields: Fields) => {
      // If the machine has no time for so many, some were silent for too long, and begin anew.
      ({ session, cursor: since } = await chat({ session, since, ...fields }).catch(hello));
    };
    const dispatch = (message: Fields) => hear({ action: 'dispatch', message });
    await dispatch({ type: 'sync', rooms: [GLOBAL_ROOM], contexts: {} });
    const report = { device, activity: [{ layer, place: 'layer' }], chatOnline: true, website: layers, layer: [layer] };
    let known = NOTHING_KNOWN;
    const conversations = async () => {
      const answer = await layersOf('conversations', { known: revisionsOf(known) })();
      known = withAnswer(known, answer as ConversationActions['conversations']['out']);
    };
    /** What an app asks for by itself, and how many seconds apart. */
    const habits: readonly (readonly [number, () => Promise<unknown>])[] = [
      [2.5, () => hear({ action: 'poll' })],
      [3.75, () => dispatch({ type: 'guest-contact', operation: 'blocked' })],
      [2.5, layersOf('layer-revision', { layer })],
      [5, layersOf('notifications')],
      [5, layersOf('presence', report)],
      [5, layersOf('people', { layer })],
      [5.5, layersOf('dashboard', { pageIds: layers })],
      [8, conversations],
      [15, layersOf('friends-online')],
      [7.5, layersOf('avatars', { targets: [{ username: `mira${number}` }, { username: 'mira1' }] })],
      [7.5, layersOf('moderation-status')],
      [60, layersOf('xp-state')],
    ];
    for (const [every] of habits) requestsDue += seconds / every;
    await Promise.all(
      habits.map(async ([every, act]) => {
        const first = performance.now() + Math.random() * every * 1000;
        for (let next = first; next < end; next += every * 1000) {
          await pause(Math.max(0, next - performance.now()));
          await act();
        }
      }),
    );
  }

  await Promise.all(tokens.map((token, index) => be(token, first + index)));
  process.send?.({ delays, measured, due: requestsDue } satisfies Answered, () => process.exit());
}

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

process.once('message', (crowd) => void live(crowd as Crowd));
