// A page of the Control Room alone, behind a false host.
//   const console = await openConsole({ page: 'users', role: 'moderator', answers: {
//     'admin-users': { items: [], more: false },
//     'admin-user-detail': ({ user }) => ({ user: … }) } })          or what is refused: { ok: false, status: 409, error }
//   console.page      a Playwright page     console.asked      each action and its fields, in order
//   await inspect(console, 'users')           pictures in each width and both designs, and nothing that keeps anybody out
// `served`, as by the server itself: then the review interface has answers, too, by the names of its views and actions.
// Without `rights` the role has what the tables of actions give it.
import { cpSync, existsSync, readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { build } from 'esbuild';
import type { Page } from 'playwright-core';
import { CONSOLE_ACTIONS } from '../app/shared/console/console-actions.ts';
import { type ConsolePage, PAGE_KEYS, PAGES } from '../app/shared/console/pages.ts';
import { REVIEW_ACTIONS, REVIEW_API } from '../app/shared/console/review-actions.ts';
import { NAMED_RIGHTS } from '../app/shared/console/rights.ts';
import { type GivenRole, isAtLeast } from '../app/shared/console/roles.ts';
import { ADMIN_POLICY, CONSOLE_PLACES, SERVED_POLICY } from '../app/shared/console/served.ts';
import { MODERATION_ACTIONS } from '../app/shared/moderation/moderation-actions.ts';
import { PAGE_SETTINGS } from '../tools/page-settings.ts';
import { noCatalogue } from '../tools/page-texts.ts';
import { openBrowser } from './browser.ts';
import { isWholeRun, pages } from './built-pages.ts';
import { accessible, pictureOf } from './pictures.ts';
import { temporary } from './temporary.ts';
import { patient } from './waiting.ts';

const ORIGIN = 'https://tivora.test';

type Fields = Readonly<Record<string, unknown>>;
type Answer = Fields | ((fields: never) => unknown);

export interface ConsoleContent {
  readonly page: ConsolePage;
  readonly role?: GivenRole;
  readonly answers?: Readonly<Record<string, Answer>>;
  readonly rights?: Readonly<Record<string, boolean>>;
  /** Where the console is served. When absent, it stands in the app. */
  readonly origin?: string;
  readonly served?: true;
  /** A module that draws the page in place of its area. */
  readonly area?: string;
}

export interface AloneConsole {
  readonly page: Page;
  /** The requests, without those that the page's frame makes by itself. */
  readonly asked: (readonly [action: string, fields: Fields])[];
  /** The answers from now on. Those of the host have the names of its calls: `state`, `profile` … */
  readonly answers: Record<string, Answer>;
  close(): Promise<void>;
}

const rightsOf = (role: GivenRole): Record<string, boolean> =>
  Object.fromEntries(
    Object.entries({ ...CONSOLE_ACTIONS, ...MODERATION_ACTIONS, ...REVIEW_ACTIONS, ...NAMED_RIGHTS })
      .filter(([, row]) => 'from' in row)
      .map(([name, row]) => [name, 'from' in row && isAtLeast(role, row.from)]),
  );

/** The folder of its files: the built page, or one whose area is another module. */
async function built(page: ConsolePage, area: string | undefined): Promise<string> {
  const builtPages = join(await pages(), 'desktop/ui');
  if (!area) return builtPages;
  const folder = temporary();
  const start = `import './app/desktop/ui/console/publish.ts';
    import { AREAS } from './app/desktop/ui/console/areas.ts';
    import { startConsole } from './app/desktop/ui/console/shell/start.ts';
    startConsole({ ...AREAS, '${page}': () => import('./${area}') });`;
  cpSync(builtPages, folder, { recursive: true });
  await build({
    ...PAGE_SETTINGS,
    stdin: { contents: start, resolveDir: process.cwd(), loader: 'ts', sourcefile: 'admin.ts' },
    outfile: join(folder, 'admin.js'),
    plugins: [noCatalogue],
  });
  return folder;
}

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css',
  '.js': 'text/javascript',
  '.woff2': 'font/woff2',
};

export async function openConsole(content: ConsoleContent): Promise<AloneConsole> {
  const { page: key, role = 'owner', answers = {}, rights = {}, area, origin = ORIGIN, served } = content;
  const place = served ? CONSOLE_PLACES[0] : '/';
  const [folder, browser] = await Promise.all([built(key, area), openBrowser()]);
  const page = patient(await browser.newPage({ viewport: { width: 1540, height: 980 } }));
  const alone: AloneConsole = { page, asked: [], answers: { ...answers }, close: () => browser.close() };

  const isShown = (each: ConsolePage) =>
    PAGES[each].right in rightsOf(role) && isAtLeast(role, PAGES[each].from ?? 'moderator');
  const shownPages = PAGE_KEYS.filter((each) => each === key || isShown(each));
  const standardAnswers: Readonly<Record<string, Answer>> = {
    state: { username: 'mira.w', version: '0.44.2', inline: true },
    'admin-status': () => ({
      role,
      permissions: { effective: { ...rightsOf(role), ...rights }, revision: 'one' },
      pages: shownPages,
      twoFactor: { required: false, setupRequired: false },
      displaySettings: {},
    }),
    'admin-nav-health': { pages: {} },
    'admin-storage-alerts': { health: 'ok', alerts: [], at: 0 },
  };
  await page.exposeFunction('askConsole', async (call: string, value: Fields = {}) => {
    const { action = call, ...fields } = value as { action?: string };
    const own = alone.answers[action];
    if (own || !standardAnswers[action]) alone.asked.push([action, fields]);
    const answer = own ?? standardAnswers[action] ?? {};
    const reply = typeof answer === 'function' ? await answer(fields as never) : answer;
    return { ok: true, serverTime: Date.now() / 1000, ...(reply as object) };
  });
  await page.addInitScript(() => {
    const host = globalThis as unknown as { askConsole: unknown; TivoraAdmin: unknown } & Idle;
    host.TivoraAdmin = { call: host.askConsole };
    const idle = new Promise<void>((begins) => (host.beIdle = begins));
    globalThis.requestIdleCallback = (publish) => {
      void idle.then(() => publish({ didTimeout: false, timeRemaining: () => 50 }));
      return 0;
    };
  });
  async function review(url: URL, sent: Fields): Promise<{ readonly status: number; readonly json: object }> {
    const { action = url.searchParams.get('view'), ...fields } = sent as { action?: string };
    const name = String(action);
    alone.asked.push([name, fields]);
    const answer = alone.answers[name] ?? {};
    const reply = (typeof answer === 'function' ? await answer(fields as never) : answer) as Fields;
    return { status: Number(reply.status ?? 200), json: { ok: true, csrf: 'a word', ...reply } };
  }
  // A page may be gone before its answer: idle ones load all areas.
  await page.route('**', async (route) => {
    const url = new URL(route.request().url());
    if (url.pathname === REVIEW_API) {
      return route.fulfill(await review(url, route.request().postDataJSON() ?? {})).catch(() => {});
    }
    const file = join(folder, url.pathname.replace(place, '/'));
    const headers = {
      'Content-Security-Policy': served ? SERVED_POLICY : ADMIN_POLICY,
      'Content-Type': TYPES[extname(file)] ?? '',
    };
    return route.fulfill(existsSync(file) ? { headers, body: readFileSync(file) } : { status: 204 }).catch(() => {});
  });
  await page.goto(`${origin}${place}admin.html#${key}`);
  return alone;
}

interface Idle {
  beIdle(): void;
}

/**
 * Waits for what the console publishes for other scripts of the page. It does so once it is idle, which a test's page only
 * is from here on: loading all areas takes a third of the time of a page, and hardly any test wants them.
 */
export async function published(page: Page, name: string): Promise<void> {
  await page.evaluate(() => (globalThis as unknown as Idle).beIdle());
  await page.waitForFunction((wanted) => wanted in globalThis, name);
}

const LOOKS = [
  [600, 'light'],
  [1000, 'light'],
  [1540, 'light'],
  [1540, 'dark'],
] as const;

export async function inspect({ page }: Pick<AloneConsole, 'page'>, name: string): Promise<void> {
  for (const [width, theme] of LOOKS) {
    // The check takes longer than all pictures.
    const isChecked = width === 600 || theme === 'dark';
    if (isWholeRun && !isChecked) continue;
    await page.setViewportSize({ width, height: 980 });
    await page.evaluate((wanted) => (document.documentElement.dataset.theme = wanted), theme);
    await pictureOf(page, `console-${name}-${width}-${theme}`);
    if (isChecked) await accessible(page);
  }
}
