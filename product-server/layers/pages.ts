// The Second Layers that somebody has opened.
import type { LayerIdentity } from '../../app/shared/layers/second-layer.ts';
import { createCache } from '../cache.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';

export interface LayerPage {
  readonly id: string;
  readonly url: string;
  /** The title as the first one to publish there knew it; the host until then. */
  readonly title: string;
  /** The number changes with every change that the page's readers could see. */
  readonly revision: number;
}

export interface LayerPages {
  open(identity: LayerIdentity): LayerPage;
  known(id: string): LayerPage | undefined;
  /** Refuses an id that nobody ever opened. */
  find(id: string): LayerPage;
  /** What the member's own browser calls the page: nobody else reads it, unless the member publishes there. */
  rememberTitle(layer: string, member: Member, title: string): void;
  titleFor(layer: string, member: Member): string | undefined;
}

const DAY = 86_400_000;
/** Every app asks every few seconds for the revision of the page that it shows. */
const MOST_KNOWN = 20_000;

export function openLayerPages({ database, clock }: Pick<Ground, 'database' | 'clock'>): LayerPages {
  const byId = database.prepare('SELECT id, url, title, revision FROM layers WHERE id = ?');
  const insert = database.prepare('INSERT INTO layers (id, url) VALUES (?, ?)');
  const titles = createExpiringMap<string>(clock, DAY);

  const { get: pageOf } = createCache(database, {
    most: MOST_KNOWN,
    changes: [{ table: 'layers', at: 'UPDATE', keys: ['new.id'] }],
    find(id): LayerPage | undefined {
      const page = byId.get(id) as unknown as LayerPage | undefined;
      return page && { ...page, title: page.title || new URL(page.url).hostname };
    },
  });
  const pages: LayerPages = {
    open({ id, url }) {
      const known = pageOf(id);
      if (!known) insert.run(id, url);
      return known ?? pages.find(id);
    },
    known: pageOf,
    find(id) {
      const page = pageOf(id);
      if (!page) throw new Refused('Dieser Second Layer ist nicht verfügbar.', 404);
      return page;
    },
    rememberTitle: (layer, { id }, title) => titles.set(`${id} ${layer}`, title),
    titleFor: (layer, { id }) => titles.get(`${id} ${layer}`),
  };
  return pages;
}
