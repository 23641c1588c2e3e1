// A word that stands in most of 300,000 posts, searched by ten people at once, and a board that is opened meanwhile.
import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { OFFICIAL_CHAT } from '../../app/shared/build-settings.ts';
import { layerFor } from '../../app/shared/layers/second-layer.ts';
import { createFetch, jsonOf } from '../../platform/network/client.ts';
import type { HostMapping } from '../../platform/network/host-mapping.ts';
import { migrateAll } from '../../product-server/all-migrations.ts';
import { startProductServer } from '../../product-server/server.ts';
import { layAccount } from '../../tests/accounts.ts';
import { reply, start } from './processes.ts';
import { type BenchResult, median } from './result.ts';

const POSTS = Number(process.env.POSTS ?? 300_000);
const LAYERS = 1000;
const ROUNDS = 20;
const TOGETHER = 10;
const SYLLABLES =
  'wan der ung berg see licht mond kar tof fel brot gar ten schu le fahr rad weg kel ler ü ber gro ß'.split(' ');

/** Makes a post's text: as long as people's posts are, and always the same for a number. */
function textOf(post: number): string {
  let seed = post + 1;
  const next = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  const word = () => Array.from({ length: 2 + next(3) }, () => SYLLABLES[next(SYLLABLES.length)]).join('');
  return `${post % 10 ? 'Höhenweg' : 'Talweg'} ${Array.from({ length: 20 + next(30) }, word).join(' ')}`;
}

const layerOf = (number: number) => layerFor(`https://www.seite${number}.example/`);

async function layPosts(dataDir: string): Promise<void> {
  const server = await startProductServer({ dataDir });
  const { id } = await layAccount(server, 'Mira');
  for (let number = 0; number < LAYERS; number++) {
    const layer = layerOf(number);
    if (layer) server.layers.pages.open(layer);
  }
  await server.close();
  const database = new DatabaseSync(join(dataDir, 'server.sqlite'));
  migrateAll(database);
  const insert = database.prepare(`INSERT INTO layer_contents (id, layer, type, author, title, body, created, active)
    VALUES (?1, ?2, 'post', ?3, 'Ein Beitrag', ?4, ?5, ?5)`);
  database.exec('BEGIN');
  for (let post = 0; post < POSTS; post++) {
    const key = post.toString(16).padStart(32, '0');
    insert.run(key, layerOf(post % LAYERS)?.id ?? '', id, textOf(post), 1_700_000_000_000 + post * 60_000);
  }
  database.exec('COMMIT');
  database.close();
}

export async function run(): Promise<BenchResult[]> {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-server-'));
  await layPosts(dataDir);
  const server = start('./product-server/server.ts', [dataDir]);
  const fetch = createFetch((await reply(server)) as HostMapping);
  /** Gives the time that an answer took, in milliseconds. */
  async function ask(fields: object): Promise<number> {
    const url = new URL('layers.php', OFFICIAL_CHAT).href;
    const began = performance.now();
    const answer = await fetch({ url, method: 'POST', body: JSON.stringify(fields), timeout: 60_000, limit: 1e7 });
    const { items = [] } = jsonOf(answer) as { items?: unknown[] };
    if (items.length === 0) throw new Error('Nothing was found');
    return performance.now() - began;
  }
  const search = () => ask({ action: 'search', query: 'höhenweg', type: 'all', sort: 'new', offset: 0 });
  const board = () => ask({ action: 'list', layer: layerOf(7)?.id, type: 'post', sort: 'new', offset: 0 });
  await search();
  await board();
  const alone: number[] = [];
  for (let round = 0; round < ROUNDS; round++) alone.push(await search());
  const beside: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const searches = Array.from({ length: TOGETHER }, search);
    beside.push(await board());
    await Promise.all(searches);
  }
  server.disconnect();
  await once(server, 'exit');
  const line = (name: string, ours: number, peer: number): BenchResult => {
    return { name, ours, peer, isLimit: true, unit: 'ms', higherIsBetter: false, ratio: ours / peer };
  };
  return [
    line(`A frequent word in ${POSTS} posts`, median(alone), 100),
    line(`A board behind ${TOGETHER} such searches`, median(beside), 50),
  ];
}
