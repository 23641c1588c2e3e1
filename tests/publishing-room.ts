// A server that publishes pages, and its owner:
//   const { mira, build, tick, act, read } = await openPublishingRoom(t);
//   build(HEADING); await tick(); await act('release-publish'); await read('konto.html')      what a stranger gets
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import type { ReviewAction } from '../app/shared/console/review-actions.ts';
import { writing } from '../platform/files/safe-write.ts';
import type { FileWork } from '../product-server/publishing/file-thread.ts';
import { work } from '../product-server/publishing/file-work.ts';
import type { Publishing } from '../product-server/publishing/publishing.ts';
import { openLayers } from '../product-server/server-actions.ts';
import { createWebPages } from '../product-server/web-pages.ts';
import { layAccount } from './accounts.ts';
import { openAlone } from './endpoint.ts';
import { layPages } from './page-states.ts';
import { openReviewAlone } from './review.ts';

export const PAGES = {
  'konto.html': '<link rel="stylesheet" href="konto.css"><script type="module" src="konto.js"></script><h1>Konto</h1>',
  'konto.js': 'first()',
  'konto.css': '@font-face { src: url("./assets/font-1.woff2") }',
  'assets/font-1.woff2': 'a font',
  'index.html': '<link rel="icon" href="/icon.png">',
  'icon.png': 'a picture',
};
export const HEADING = { 'konto.html': PAGES['konto.html'].replace('Konto', 'Dein Konto') };

export async function openPublishingRoom(t: { after(run: () => unknown): void }) {
  const site = layPages(PAGES);
  const server = openAlone(openLayers, ['Mira=owner', 'Tomek=owner'], { pages: site.pages });
  t.after(server.publishing.close);
  const { id, password } = await layAccount(server, 'Mira');
  const mira = openReviewAlone(server).as(server.accounts.signIn(id).token);
  await mira.workspace();

  /** Acts as the page does: with what it was told last. */
  async function act(action: ReviewAction, fields: object = {}) {
    const { working, release } = (await mira.workspace()).workspace;
    const seen = { id: working?.id, digest: working?.digest, approvalRevision: release.approvalRevision };
    return mira.act(action, { ...seen, ...fields });
  }
  const tick = (area = 'group:product', item: string | null = null, approved = true) =>
    act('approval-check', { area, item, approved });
  const rows = server.database.prepare(
    "SELECT outcome, count(*) AS count FROM operator_log WHERE action = 'release-publish' GROUP BY outcome ORDER BY outcome",
  );
  return {
    ...site,
    ...server,
    id,
    password,
    mira,
    act,
    tick,
    log: () => Object.fromEntries(rows.all().map(({ outcome, count }) => [outcome, count])),
    /** What a stranger's browser gets. */
    async read(file: string, query = '', { site }: Pick<Publishing, 'site'> = server.publishing) {
      const url = new URL(`https://${PRODUCT_HOST}/${file}${query}`);
      return String((await createWebPages(site, {})({ method: 'GET', url, headers: {} }))?.body);
    },
  };
}

/** Counts what changes the disk, and each task. From the last moment on nothing happens any more, and nobody is told. */
export function killedAt(lastMoment: number) {
  let moment = 0;
  const death = Promise.withResolvers<false>();
  const live = () => {
    if (++moment >= lastMoment) throw new Error('killed');
  };
  // The process dies, and not the machine: what was written is there.
  const io = { ...writing, fsyncSync: live };
  for (const name of ['openSync', 'writeSync', 'rmSync', 'mkdirSync'] as const)
    Object.assign(io, {
      [name](...values: unknown[]) {
        live();
        return (writing[name] as (...values: unknown[]) => unknown)(...values);
      },
    });
  const run: FileWork = async (task, tell = () => {}) => {
    try {
      live();
      const found = work(task, tell, io);
      // Some failures are no harm: a killed process doesn't go on after them.
      if (moment < lastMoment) return found;
      throw new Error('killed');
    } catch {
      death.resolve(false);
      return new Promise(() => {});
    }
  };
  return { run, death: death.promise };
}
