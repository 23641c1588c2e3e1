// The lower part of the main window: the community in numbers, where most people are, and what is new.
import { html, render, type TemplateResult } from 'lit-html';
import { count, counted } from '../../../page/kit/count.ts';
import { icon } from '../../../page/kit/icon.ts';
import { bareAddress } from '../../../page/kit/place.ts';
import { clock, fullTime } from '../../../page/kit/time.ts';
import { toast } from '../../../page/kit/toast.ts';
import { locale, t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { timeText } from '../../../shared/formats.ts';
import type { DashboardStats, RankedPlace, RecentItem } from '../../../shared/layers/layer-actions.ts';
import { isServerId } from '../../../shared/server-ids.ts';
import { pageAddress } from '../../../shared/site-pages.ts';
import { askServer } from '../ground/ask-server.ts';
import { addressBar } from '../ground/current-bar.ts';
import { openProfile } from '../ground/dialogues.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { createCommunityStats, type TimedStats } from './community-stats.ts';

const ROWS = [0, 1, 2];
const UNKNOWN = '–';

const FILTERS = {
  all: 'Alles',
  post: 'Beiträge',
  review: 'Bewertungen',
  image: 'Fotos',
  video: 'Videos',
  level: 'Stufenaufstiege',
} as const;
type Filter = keyof typeof FILTERS;
const KINDS = { post: 'Beitrag', review: 'Bewertung', image: 'Foto', video: 'Video', level: 'Aufstieg' } as const;

interface DashboardTarget {
  readonly url: string;
  readonly title: string;
  readonly scope: 'page' | 'site';
  /** An item of its Second Layer. */
  readonly publication?: string;
}

async function open({ url, title, scope, publication }: DashboardTarget): Promise<void> {
  if (!url) return toast(t('Die Webseite ist gerade nicht verfügbar.'));
  const item = publication ? { publication: { id: publication, url } } : {};
  await addressBar()?.published.openDiscussion(url, { title, scope, ...item });
}

export interface Dashboard {
  update(state: AppState): void;
  readonly published: { update(state: AppState): void; invalidate(): void };
  /** Draws figures, whoever asked for them. */
  draw(stats: TimedStats): void;
}

export function createDashboard(setPageStats: (stats: DashboardStats['pageStats'] | undefined) => void): Dashboard {
  let stats: TimedStats | undefined;
  let filter: Filter = 'all';
  /** The server's clock ahead of ours, and when its figures came. */
  let ahead = 0;
  let updated = 0;

  const offline = () => t('Verbindung unterbrochen · letzter Stand bleibt sichtbar.');
  /** Splits the line into parts, so that one without room disappears as a whole. */
  const inParts = (text: string) =>
    text.split(' · ').map((part, at) => html`<span class="part">${at ? `· ${part}` : part}</span> `);
  function say(text: string, live: boolean): void {
    const line = document.getElementById('community-freshness');
    if (line) render(html`<span class="dot ${live ? 'on' : ''}"></span>${inParts(text)}`, line);
  }

  function tick(): void {
    if (!stats || document.hidden) return;
    const parts = [
      t('Serverzeit {time}', { time: timeText(Date.now() + ahead, 'seconds', locale()) }),
      t('Aktualisiert {time}', { time: timeText(updated, 'seconds', locale()) }),
      stats.latency === null ? t('Verbindung unterbrochen') : t('Live alle 5 s'),
    ];
    say(parts.join(' · '), stats.latency !== null);
  }
  setInterval(tick, 1000);

  const figure = (label: string, value: number | undefined) =>
    html`<div><dt>${label}</dt><dd>${value === undefined ? UNKNOWN : count(value)}</dd></div>`;

  function ranking(
    id: string,
    heading: string,
    places: readonly RankedPlace[] = [],
    wordsFor: (number: number) => string,
  ): TemplateResult {
    const row = (at: number) => {
      const place = places[at];
      if (!place) return html`<li class="open"><span><i>${at + 1}</i>${t('Noch offen')}</span></li>`;
      const { title, host, url, scope } = place;
      const site = scope === 'site' || !url;
      // Several pages of a site would be called the same.
      const name = title && title !== host ? title : site ? host : bareAddress(url);
      const wanted: DashboardTarget = {
        url: url || `https://${host}/`,
        title: site ? host : title || host,
        scope: site ? 'site' : 'page',
      };
      const words = wordsFor(place.count);
      return html`<li><button type="button" title="${name} · ${words}" @click=${() => open(wanted)}>
        <i>${at + 1}</i><span class="cut" dir="auto">${name}</span><small>${words}</small></button></li>`;
    };
    return html`<section class="rank"><h2>${heading}</h2><ol id=${id}>${ROWS.map(row)}</ol></section>`;
  }

  function news(item: RecentItem | undefined): TemplateResult {
    if (!item) return html`<li class="open"><span>${t('Noch keine neuen Inhalte')}</span></li>`;
    const { type, id, url, title, layerTitle, created, user, achievement } = item;
    const kind = t(KINDS[type] ?? KINDS.post);
    const publication = isServerId(id) ? { publication: id } : {};
    const layerRequest: DashboardTarget = { url, title: layerTitle, scope: 'page', ...publication };
    const at = created * 1000;
    const brought = [...(achievement?.achievements ?? []), ...(achievement?.newFeatures ?? [])]
      .map(({ label }) => tAny(label))
      .join(' · ');
    const details = [kind, layerTitle, brought, fullTime(at)];
    return html`<li><button type="button" title=${details.filter(Boolean).join(' · ')}
      @click=${() => (user ? openProfile({ user }) : open(layerRequest))}><span class="cut" dir="auto">${kind} · ${title}${
        brought ? html` <em class=${achievement?.groupChanged ? 'group' : ''}>${brought}</em>` : ''
      }</span><small>${clock(at)}</small></button></li>`;
  }

  function recent(items: readonly RecentItem[] = []): TemplateResult {
    const matching = items.filter(({ type }) => filter === 'all' || type === filter);
    const choose = (event: Event) => {
      filter = (event.target as HTMLSelectElement).value as Filter;
      draw();
    };
    const names = Object.entries(FILTERS) as [Filter, (typeof FILTERS)[Filter]][];
    return html`<section class="rank"><h2>${t('Gerade veröffentlicht')}<span class="pick">
        <select id="recent-type" aria-label=${t('Art der Inhalte')} @change=${choose}>${names.map(
          ([value, name]) => html`<option value=${value} ?selected=${value === filter}>${t(name)}</option>`,
        )}</select>${icon('open', 's')}</span></h2>
      <ol id="recent-activity">${ROWS.map((at) => news(matching[at]))}</ol></section>`;
  }

  function draw(): void {
    const place = document.getElementById('community-numbers');
    if (!stats || !place) return;
    place.hidden = false;
    const { registered, contributions, connections, topUsers, topContributions } = stats;
    render(
      html`<dl id="community-summary" class="sums">
          ${figure(t('Konten'), registered)}${figure(t('Mitglieder online'), connections?.registeredOnline)}
          ${figure(t('Gäste online'), connections?.guestsOnline)}${figure(t('Online gesamt'), connections?.totalOnline)}
          ${figure(t('In Webseiten-Chats'), connections?.visibleOnline)}${figure(t('Beiträge'), contributions)}
        </dl>
        ${ranking('popular-users', t('Hier treffen sich die meisten'), connections?.topChats ?? topUsers, (people) => t('{count} online', { count: count(people) }))}
        ${ranking('popular-posts', t('Hier gibt es viel zu entdecken'), topContributions, (posts) => counted(posts, '1 Beitrag', '{count} Beiträge'))}
        ${recent(stats.recent)}`,
      place,
    );
  }

  function take(next: TimedStats): void {
    stats = next;
    if (next.latency !== null && next.at !== undefined) {
      updated = next.at * 1000;
      ahead = updated - Date.now();
    }
    draw();
    tick();
  }

  const community = createCommunityStats({
    ask: (pageIds) => askServer('dashboard', { pageIds }),
    show(next) {
      take(next);
      if (next.latency !== null) setPageStats(next.pageStats);
    },
    failed() {
      say(offline(), false);
      // Until now the room of the figures was kept, so that nothing would move when they come.
      const place = document.getElementById('community-numbers');
      if (place) place.hidden = true;
    },
    isHidden: () => document.hidden,
  });
  document.addEventListener('visibilitychange', community.look);
  window.addEventListener('focus', community.focused);
  window.addEventListener('tivora-moderated', community.invalidate);

  const { update, invalidate } = community;
  return { update, published: { update, invalidate }, draw: take };
}

const LEGAL = [
  ['impressum', 'Impressum'],
  ['datenschutz', 'Datenschutz'],
] as const;

/** The last line's way to what the law asks for. */
export const legalLinks = (): TemplateResult[] =>
  LEGAL.map(
    ([page, name]) => html`<button type="button" data-legal=${`${page}.html`}
      @click=${() => requestOrTell('open-share-service', pageAddress(page, locale()))}>${t(name)}</button>`,
  );
