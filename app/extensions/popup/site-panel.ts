// What goes on at the website that the user looks at, and the ways into its Second Layer and its chat.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { label } from '../../page/kit/label.ts';
import { mark, placed } from '../../page/kit/place.ts';
import type { Count } from '../../shared/browsers/site-activity.ts';
import type { Changes } from '../browser-api.ts';
import { isSharing } from '../builds.ts';
import type { Activity, View, WorkerRequest } from '../worker-requests.ts';
import { element, errorKey, type Popup } from './page.ts';

const REFRESH_INTERVAL = 10_000;

/** What the panel shows, in this order: what is counted, its name, and where it stands. */
const COUNTS: readonly (readonly [Count, name: string, View, section: string])[] = [
  ['browserOnline', 'browsersPage', 'layer', 'presence'],
  ['websiteOnline', 'membersPage', 'layer', 'presence'],
  ['posts', 'posts', 'layer', 'posts'],
  ['photos', 'photos', 'layer', 'images'],
  ['videos', 'videos', 'layer', 'videos'],
  ['reviews', 'ratings', 'layer', 'reviews'],
  ['comments', 'comments', 'layer', 'posts'],
  ['layerOnline', 'inLayer', 'layer', 'presence'],
  ['pageOnline', 'pageChat', 'chat', 'page'],
  ['siteOnline', 'siteChat', 'chat', 'chat'],
];

const REFUSALS: Readonly<Record<string, string>> = {
  consent: 'activityNeedsConsent',
  paused: 'activityPaused',
  hidden: 'activityHidden',
  unsupported: 'activityUnsupported',
  offline: 'activityOffline',
  changed: 'activityChanged',
};
const CLOSED: readonly unknown[] = ['unsupported', 'hidden', 'paused'];
const CHANGED_BY = ['grantSetupComplete', 'enabled', 'activityEnabled', 'hiddenTabIds'];

type Lively = Extract<Activity, { readonly ok: true }>;

function peopleAt({ counts, chatAvailable }: Lively): string {
  if (counts.otherBrowsers > 0) return 'otherPeople';
  if (counts.siteOnline > 0 || counts.pageOnline > 0) return 'peopleInChat';
  return chatAvailable ? 'nobodyInChat' : 'chatUnavailable';
}

export function createSitePanel({ api, build, i18n, ask, feedback }: Popup, allow: () => void): void {
  const panel = element('site', HTMLElement);
  const { t } = i18n;
  let sharing = true;
  let siteActivity: Activity | { readonly ok: false; readonly reason?: undefined } | undefined;
  let isRefreshing = false;
  let isOpening = false;

  async function open(request: WorkerRequest, failed?: string): Promise<void> {
    // This page goes only with the answer: until then, a double click would open a second window.
    if (isOpening) return;
    isOpening = true;
    const reply = await ask(request).catch(() => ({}));
    isOpening = false;
    if ('ok' in reply && reply.ok === true) close();
    else feedback(failed ?? errorKey(reply));
  }
  const openTarget = (view: View, section?: string) =>
    open({ type: 'open-target', view, ...(section ? { section } : {}) });

  const counts = (activity: Lively) =>
    COUNTS.map(([key, name, view, section]) => {
      const words = t(name);
      return html`<button type="button" title=${t('openCount', words)} @click=${() => openTarget(view, section)}>
        <b>${activity.counts[key].toLocaleString(i18n.locale())}</b><span>${words}</span></button>`;
    });

  function about(activity: Lively): TemplateResult {
    const { hostname } = new URL(activity.url);
    return html`<div class="site-name">${mark(hostname, 'l here')}
        <span class="eyebrow">${t('currentWebsite')}</span>
        <h2 class="cut" title=${activity.url}>${activity.title}</h2></div>
      <p role="status">${t(activity.hasContent ? 'hasLayer' : 'firstPosts')} ${t(peopleAt(activity))}</p>
      <div class="counts">${counts(activity)}</div>`;
  }

  function draw(): void {
    const activity = siteActivity?.ok ? siteActivity : undefined;
    const reason = siteActivity?.ok === false ? siteActivity.reason : undefined;
    const closed = !sharing || CLOSED.includes(reason);
    const button = (view: View, key: string) =>
      html`<button type="button" class="btn line" ?disabled=${closed} @click=${() => openTarget(view)}>${label(t(key))}</button>`;
    const isLively =
      activity &&
      (activity.hasContent ||
        [activity.counts.otherBrowsers, activity.counts.siteOnline, activity.counts.pageOnline].some(Boolean));
    const explanation = siteActivity ? (REFUSALS[reason ?? ''] ?? 'activityUnavailable') : 'oneMoment';
    render(
      html`<div class="panel site-panel placed ${isLively ? 'lively' : ''}" ${placed(activity ? new URL(activity.url).hostname : '')}>
      ${
        activity
          ? about(activity)
          : html`<span class="eyebrow">${t('currentWebsite')}</span>
            <h2>${t(siteActivity ? 'whatsHere' : 'checkingCommunity')}</h2><p role="status">${t(explanation)}</p>`
      }
      <div class="go">${button('layer', 'openLayer')}${button('chat', 'openChat')}</div>
      ${
        sharing && reason === 'consent'
          ? html`<div class="consent"><p class="note">${t(build.asksFirst ? 'confirmedActivityConsent' : 'activityConsent')}</p>
            <button type="button" class="btn main big" @click=${allow}>${t('enableActivity')}</button></div>`
          : nothing
      }</div>`,
      panel,
    );
  }

  async function refresh(): Promise<void> {
    if (isRefreshing) return;
    isRefreshing = true;
    try {
      sharing = isSharing(build, await api.storage.local.get(['grantSetupComplete', 'enabled']));
      siteActivity = sharing
        ? ((await ask({ type: 'site-activity' })) as unknown as Activity)
        : { ok: false, reason: 'paused' };
      if (siteActivity.ok !== true)
        siteActivity = { ok: false, ...(siteActivity.reason ? { reason: siteActivity.reason } : {}) };
      draw();
    } catch {
      // The panel keeps what it showed.
    } finally {
      isRefreshing = false;
    }
  }

  element('open-web', HTMLButtonElement).addEventListener('click', () => {
    void open({ type: 'open-web-app' }, 'webOpenFailed');
  });
  api.storage.onChanged.addListener((changes: Changes, area) => {
    if (area === 'local' && CHANGED_BY.some((key) => changes[key])) void refresh();
  });
  api.tabs.onUpdated.addListener((_, { url }) => {
    if (url !== undefined) void refresh();
  });
  i18n.onChange(() => {
    draw();
    void refresh();
  });
  setInterval(() => void refresh(), REFRESH_INTERVAL);
  draw();
  void refresh();
}
