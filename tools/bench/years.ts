// What somebody presses who has gathered conversations, pages and friends for ten years, against the same presses of a
// new member.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import type { HostMapping } from '../../platform/network/host-mapping.ts';
import { startProductServer } from '../../product-server/server.ts';
import { askAs, type LaidAccount, layAccount } from '../../tests/accounts.ts';
import { call, isReadBy, startApp } from '../../tests/app.ts';
import { type BenchResult, median } from './result.ts';
import { pause } from './tabs/app.ts';
import { layYears } from './years/history.ts';

const ROUNDS = 7;
/** In milliseconds: the work that follows a start doesn't count, nor does what the last press has begun. */
const [SETTLED, BETWEEN] = [5000, 400];

interface Press {
  readonly name: string;
  /** Runs in the page: presses, and is done once the answer is drawn. */
  readonly run: string;
  /** Puts everything back in its place. */
  readonly after?: string;
}

/** What the presses are written with. Each of them ends with the frame that shows it. */
const HELPERS = `
  const find = (selector) => document.querySelector(selector);
  const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  const drawn = async (isThere) => { do await frame(); while (!isThere()); };
  const dialog = () => find('dialog:modal');
  const type = (text) => { find('#private-message').focus(); document.execCommand('insertText', false, text); };
  const rows = () => [...document.querySelectorAll('#conversation-list .talk')];
  const isOpen = (row) => row.getAttribute('aria-current') === 'true' && find('#private-messages .msg');
`;
const opens = (name: string, button: string, content = ''): Press => ({
  name,
  run: `find('${button}').click(); await drawn(() => dialog()?.querySelector('${content || '*'}'));`,
  after: "while (dialog()) { dialog().querySelector('.x, .out').click(); await frame(); }",
});

const PRESSES: readonly Press[] = [
  {
    name: 'open a conversation',
    run: `const row = rows().slice(0, 2).find((each) => !isOpen(each)); row.click(); await drawn(() => isOpen(row));`,
  },
  { name: 'a key in the composer', run: "type('a'); await frame();" },
  {
    name: 'send a message',
    run: `const text = 'Bis ' + performance.now(); type(text); find('.conversation .composer .main').click();
      await drawn(() => find('#private-messages').textContent.includes(text));`,
  },
  opens('open the settings', '#settings'),
  opens('open the own profile', '#workspace-own-profile', 'h2'),
  opens('open the favourites', '#workspace-favorites', 'li, .note'),
  opens('open the friends', 'button.friends', 'li, .note'),
];

const timeOf = (page: Page, { run, after = '' }: Press): Promise<number> =>
  page.evaluate(`(async () => {${HELPERS}
    const began = performance.now(); ${run} const took = performance.now() - began; ${after} return took;
  })()`);

/** Both people press the same in turn; gives the medians of each press. */
export async function comparePresses(
  pages: readonly [Page, Page],
): Promise<readonly (readonly [string, number, number])[]> {
  await pause(SETTLED);
  const times = PRESSES.map((): [number[], number[]] => [[], []]);
  for (let round = 0; round < ROUNDS; round++)
    for (const [index, press] of PRESSES.entries())
      for (const [who, page] of pages.entries()) {
        times[index]?.[who]?.push(await timeOf(page, press));
        await pause(BETWEEN);
      }
  return PRESSES.map(({ name }, index) => [name, median(times[index]?.[0] ?? []), median(times[index]?.[1] ?? [])]);
}

/** The app of a member, at a window as most people have it. */
async function startFor({ email, password, username }: LaidAccount, dataDir: string, mapping: HostMapping) {
  const app = await startApp({ dataDir, mapping });
  await app.page.setViewportSize({ width: 1440, height: 900 });
  // The page goes before it hears the answer, and another one comes.
  await call(app.page, 'sign-in', { action: 'login', email, password }).catch(() => {});
  await isReadBy(app.page, username);
  return app;
}

export async function run(): Promise<BenchResult[]> {
  const folder = mkdtempSync(join(tmpdir(), 'years-bench-'));
  const dataDir = join(folder, 'server');
  const first = await startProductServer({ dataDir });
  const [mira, newcomer, friend] = [
    await layAccount(first, 'Mira'),
    await layAccount(first, 'Neu'),
    await layAccount(first, 'Jonas'),
  ];
  await first.close();
  layYears(dataDir, mira.id, friend.id);
  const server = await startProductServer({ dataDir });
  // Somebody new has conversations, too, with the two others who are there.
  for (const username of ['Mira', 'Jonas']) {
    const ask = askAs(server, newcomer.id);
    const { id } = await ask('conversation-create', { type: 'dm', username });
    await ask('message-send', { conversation: id, body: 'Hallo!', files: [] });
  }
  const apps = [];
  try {
    for (const each of [mira, newcomer])
      apps.push(await startFor(each, mkdtempSync(join(folder, 'profile-')), server.mapping));
    const [old, fresh] = apps;
    if (!old || !fresh) return [];
    const presses = await comparePresses([old.page, fresh.page]);
    return presses.map(([name, ours, peer]) => ({
      name: `After ten years, against a new member: ${name}`,
      ours,
      peer,
      unit: 'ms',
      higherIsBetter: false,
      ratio: ours / peer,
    }));
  } finally {
    for (const app of apps) await app.quit();
    await server.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
