// What goes on at the page that the user looks at: asked of the server, shown at the toolbar button and in the popup.
import type { PageNames, SiteActivity } from '../../shared/browsers/site-activity.ts';
import { remember } from '../../shared/remember.ts';
import type { BrowserApi, BrowserTab } from '../browser-api.ts';
import type { Environment } from '../environment.ts';
import type { HiddenTabs } from '../hidden-tabs.ts';
import type { I18n } from '../i18n.ts';
import type { Link } from '../link.ts';
import { createSessionMap } from '../session-map.ts';
import { canonicalize, chatsFor, classifyURL, layerFor } from '../site-keys.ts';
import type { Switches } from '../switches.ts';
import type { Tabs } from '../tabs.ts';
import type { Activity, Refusal } from '../worker-requests.ts';
import { createAskServer } from './ask-server.ts';
import { createGlow } from './glow.ts';
import { createPolicies, type Owner } from './policies.ts';
import { createPresence } from './presence.ts';
import { createVisitor } from './visitor.ts';

const GATHERING = 400;
const FRESH = 20_000;
const MOST_ANSWERS = 100;
/**
 * How often a question is asked again: while one answer is on its way, what may be asked can change again and again.
 */
const TRIES = 3;

export interface HintsParts {
  readonly api: BrowserApi;
  readonly link: Pick<Link, 'settings'>;
  readonly hidden: HiddenTabs;
  readonly i18n: I18n;
  readonly switches: Switches;
  readonly clean: Tabs['clean'];
  /** A page calls, known by its layer's id. */
  called(layer: string): void;
}

const namesOf = remember((url: unknown): PageNames | null => {
  const { allowed, url: clean } = classifyURL(url);
  const layer = allowed ? layerFor(clean) : null;
  const chats = layer && chatsFor(clean);
  return chats && clean ? { layer: layer.id, page: chats.page.id, site: chats.site.id, url: clean } : null;
});

const no = (reason: Refusal): Activity => ({ ok: false, reason });

export function createHints(
  { api, link, hidden, i18n, switches, clean, called }: HintsParts,
  environment: Environment,
) {
  const server = createAskServer(environment);
  const visitor = createVisitor(api, environment.now, (old) => presence.retire(old));
  const policies = createPolicies(api);
  const glow = createGlow(api, environment);
  /** What the user saw in the popup: the button glows again when there is more. */
  const seenSignatures = createSessionMap<number, string>(api, 'seenActivity');
  const stateLoaded = Promise.all([link.settings.promise, policies.known, glow.known, seenSignatures.known]);
  const answers = new Map<string, { readonly answer: Promise<SiteActivity>; readonly at: number }>();
  /** Raised by whatever changes what may be asked: what began before is dropped. */
  let epoch = 0;
  let checking = false;
  let stopPending: (() => void) | undefined;

  const isPublic = ({ url, incognito }: BrowserTab): boolean => !incognito && canonicalize(url) !== null;
  /**
   * Whether others may learn of the tab's page: it is public, the user didn't hide it, and nobody who has a say
   * objects.
   */
  const takesPart = (tab: BrowserTab): boolean =>
    tab.id !== undefined && hidden.shows(tab.id) && policies.allow(tab.id) && isPublic(tab);

  const presence = createPresence(
    {
      api,
      server,
      switches,
      visitor,
      epoch: () => epoch,
      async pages() {
        await stateLoaded;
        const tabs = await api.tabs.query({});
        return tabs
          .filter(takesPart)
          .sort((one, other) => Number(other.active) - Number(one.active))
          .map(({ url }) => namesOf(url))
          .filter((names) => names !== null);
      },
      reported: () => answers.clear(),
    },
    environment,
  );

  /** Asks one question at a time for each page, and gives the same answer for a while. */
  function look(names: PageNames): Promise<SiteActivity> {
    const { layer } = names;
    const before = answers.get(layer);
    if (before && Math.abs(environment.now() - before.at) < FRESH) return before.answer;
    const answer = visitor().then((id) => server.look(names, id));
    const forget = () => answers.get(layer)?.answer === answer && answers.delete(layer);
    answer.catch(forget);
    answers.delete(layer);
    answers.set(layer, { answer, at: environment.now() });
    const [oldest] = answers.keys();
    if (answers.size > MOST_ANSWERS && oldest !== undefined) answers.delete(oldest);
    return answer;
  }

  async function activity(tab: BrowserTab, acknowledge: boolean, tries = TRIES): Promise<Activity> {
    const startEpoch = epoch;
    const { sharing, hints } = switches.now();
    if (!sharing) return no('paused');
    if (!hints) return no('consent');
    if (!takesPart(tab)) return no('hidden');
    const names = namesOf(tab.url);
    if (!names) return no('unsupported');
    const reply = await look(names).catch(() => undefined);
    const currentTab = tab.id === undefined ? undefined : await api.tabs.get(tab.id).catch(() => undefined);
    if (currentTab?.id === undefined || currentTab.url !== tab.url) return no('changed');
    // The question may still be allowed: the change was in another tab, for instance.
    if (startEpoch !== epoch) return tries > 0 ? activity(currentTab, acknowledge, tries - 1) : no('changed');
    if (!reply) return no('offline');
    mark(currentTab.id, names.layer, reply, acknowledge);
    return { ...reply, url: names.url, title: (await clean(currentTab))?.title ?? '' };
  }

  function mark(id: number, layer: string, { hasContent, counts }: SiteActivity, acknowledge: boolean): void {
    const signature = `${layer}:${hasContent}:${counts.otherBrowsers}`;
    if (acknowledge) seenSignatures.set(id, signature);
    const isLively =
      hasContent ||
      counts.otherBrowsers > 0 ||
      [counts.pageOnline, counts.siteOnline, counts.websiteOnline].some((count) => count > 1);
    const glows = isLively && seenSignatures.get(id) !== signature;
    const may = () => switches.now().hints && hidden.shows(id);
    void api.action.setBadgeText({ tabId: id, text: '' }).catch(() => undefined);
    const quiet = hasContent ? 'actionLayer' : counts.siteOnline > 0 ? 'actionPeople' : 'actionPage';
    if (!glows) glow.plain(id);
    glow.name(id, i18n.t(glows ? 'actionCommunity' : quiet));
    if (!glows) return;
    if (glow.light(id, layer, may)) called(layer);
  }

  const active = async () => (await api.tabs.query({ active: true, lastFocusedWindow: true }).catch(() => []))[0];

  async function check(): Promise<void> {
    if (checking) return;
    checking = true;
    try {
      await Promise.all([presence.pulse(), stateLoaded]);
      const tab = switches.now().hints ? await active() : undefined;
      if (tab && takesPart(tab)) await activity(tab, false);
    } catch {
      // The next event or alarm asks again.
    } finally {
      checking = false;
    }
  }

  function schedule(): void {
    stopPending?.();
    stopPending = environment.after(GATHERING, () => void check());
  }

  /** Runs when others may be told of more tabs now, or of fewer. */
  function changed(): void {
    epoch++;
    answers.clear();
    void presence.pulse(true);
    schedule();
  }

  api.tabs.onUpdated.addListener((id, { url }) => {
    if (url === undefined) return;
    epoch++;
    presence.outdated();
    void stateLoaded.then(() => {
      seenSignatures.delete(id);
      glow.plain(id);
    });
  });
  api.tabs.onRemoved.addListener((id) => {
    presence.outdated();
    void stateLoaded.then(() => {
      seenSignatures.delete(id);
      glow.forget(id);
    });
  });
  i18n.onChange(schedule);

  return {
    check,
    schedule,
    changed,
    /** Lets what was shown and seen so far count no more. */
    startOver(): void {
      epoch++;
      answers.clear();
      void stateLoaded.then(() => {
        seenSignatures.clear();
        glow.plainAll();
      });
    },
    /** Runs when the switches say something else. */
    async switched(): Promise<void> {
      epoch++;
      await stateLoaded;
      if (!switches.now().hints) glow.fallSilent();
      changed();
    },
    async setPolicy(owner: Owner, allowed: unknown): Promise<void> {
      if (!(await policies.set(owner, allowed))) return;
      await stateLoaded;
      glow.plainAll();
      changed();
    },
    /** Answers the popup: its reader has then seen what there is. */
    async siteActivity(): Promise<Activity> {
      await Promise.all([switches.ready(), stateLoaded]);
      void presence.pulse();
      const tab = await active();
      if (!switches.now().sharing) return no('paused');
      if (!tab || !isPublic(tab)) return no('unsupported');
      if (!takesPart(tab)) return no('hidden');
      if (tab.id !== undefined) glow.plain(tab.id);
      return activity(tab, true);
    },
    /** The tab that the user looks at, if a target can be opened for it. */
    async publicTab(): Promise<BrowserTab | undefined> {
      await Promise.all([switches.ready(), stateLoaded]);
      const tab = await active();
      return tab && switches.now().sharing && takesPart(tab) && namesOf(tab.url) ? tab : undefined;
    },
  };
}
