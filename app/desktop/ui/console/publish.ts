// What pages and scripts outside this console find on the window, with exactly these names.
// Those of areas stand in `areas.ts`, and are there once the first page stands.
import { render } from 'lit-html';
import { live } from '../../../page/live.ts';
import { agentHealth, projectStatus, quotaStatus } from '../../../shared/console/agent-status.ts';
import { TivoraControlVersion } from '../../../shared/console/control-version.ts';
import { displaySettings } from '../../../shared/console/display-settings.ts';
import { navigationHealth } from '../../../shared/console/navigation-health.ts';
import type { ConsolePage } from '../../../shared/console/pages.ts';
import { connections, incidents, summary } from '../../../shared/console/service-health.ts';
import { age, databaseState, serviceState } from '../../../shared/console/service-state.ts';
import type { ConsoleDisplaySettings } from '../../../shared/console/shell-actions.ts';
import type { Areas, OutsideNames } from './areas.ts';
import { money, segments } from './billing/amounts.ts';
import { transportFailure } from './cockpit/not-current.ts';
import { TivoraAdminCharts, TivoraAdminLive } from './cockpit/outside.ts';
import { describe } from './explain/descriptions.ts';
import { hide } from './explain/help.ts';
import { host } from './host.ts';
import type { Activation, Open, Page } from './page.ts';
import { accessError } from './shell/access-error.ts';
import { drafts, restoreDrafts } from './shell/drafts.ts';
import { isEditing } from './shell/editing.ts';
import { navigationGroup } from './shell/navigation-group.ts';
import { sidebar } from './shell/sidebar.ts';
import { restoreUi, uiState } from './shell/ui-state.ts';
import { controlVersion } from './shell/version.ts';
import { evidenceLines, type IncidentsContext, openIncidents } from './watch/incidents.ts';

export const publish = (objects: Readonly<Record<string, unknown>>): void => void Object.assign(globalThis, objects);

export const publishPace = (settings: ConsoleDisplaySettings): void =>
  publish({ TivoraAdminDisplaySettings: Object.freeze({ ...settings }) });

/** It gives the dialogue itself. */
const details = (report: object, context: IncidentsContext) => openIncidents(report, context).element;

publishPace(displaySettings());
publish({
  TivoraControlVersion: controlVersion() ?? TivoraControlVersion,
  TivoraAdminObservability: {
    age,
    serviceState,
    databaseState,
    connections,
    incidents,
    summary,
    displaySettings,
    uiState,
    restoreUi,
    navigationHealth,
    details,
    evidenceLines,
    transportFailure,
  },
  TivoraAdminCharts,
  TivoraAdminLive,
  TivoraAdminBilling: { money, segments },
  TivoraAdminHelp: { describe, hide },
  TivoraAdminUsability: {
    accessError,
    drafts,
    restoreDrafts,
    sidebar,
    navigationGroup,
    projectStatus,
    agentHealth,
    quotaStatus,
  },
});

/** Of all that hosts hand to an area, it needs only this. */
export interface Kit {
  request(action: string, fields?: object): Promise<never>;
  /** What is refused fails. */
  readonly call?: Page['call'];
  can?(right: string): boolean;
  canSensitive?(right: string): boolean;
  readonly role?: string;
  readonly page?: string;
  readonly offline?: boolean;
  /** What the host has loaded for the page already. */
  readonly data?: unknown;
  navigate?(page: string): void;
  refresh?(force?: boolean): unknown;
  error?(error: unknown): void;
  onPermissionsChanged?(): Promise<void>;
}

export interface ViewController {
  refresh(force?: boolean): Promise<boolean>;
  /** What the host has loaded meanwhile. It isn't drawn while somebody types or reads a dialogue. */
  update(reply: unknown): boolean;
  dispose(): void;
  readonly activation: Activation | undefined;
}

export type Render = (element: HTMLElement, ...given: readonly unknown[]) => ViewController;

/** The host's kit comes last; before it, some hosts hand over what they have loaded. */
export function rendererOf(key: ConsolePage, open: Open): Render {
  return (element, ...given) => {
    const kit = given.at(-1) as Kit;
    const ended = new AbortController();
    const { signal } = ended;
    let last = given.length > 1 ? given[0] : kit.data;
    let stands = last !== undefined;
    let failures = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const redraw = () => {
      if (!signal.aborted && stands) render(area.draw(last), element);
    };
    const news = live({
      load: async () => area.load?.(),
      owner: () => element,
      draw(reply) {
        failures = 0;
        stands = true;
        last = reply;
        redraw();
      },
      failed(error) {
        failures++;
        area.failed?.(error);
        if (area.failed && stands) redraw();
        else page.failed(error);
      },
      signal,
    });
    /** Its own pace, if it has one. All others are asked by their host. */
    function keepPace(): void {
      const wait = area.wait?.(failures) ?? Number.POSITIVE_INFINITY;
      if (signal.aborted || !Number.isFinite(wait)) return;
      timer = setTimeout(async () => {
        if (!document.hidden && element.isConnected) await refresh();
        keepPace();
      }, wait);
    }
    signal.addEventListener('abort', () => clearTimeout(timer));
    const { refresh } = news;
    const page: Page = {
      key,
      signal,
      role: (kit.role ?? 'user') as Page['role'],
      ask: (action, fields) => kit.request(action, fields),
      call: kit.call ?? host.call,
      may: (right) => kit.can?.(right) ?? true,
      maySensitive: (right) => kit.canSensitive?.(right) ?? page.may(right),
      offline: kit.offline === true,
      mayOpen: () => kit.navigate !== undefined,
      go: (next) => kit.navigate?.(next),
      refresh,
      redraw,
      rightsChanged: async () => kit.onPermissionsChanged?.(),
      failed: kit.error ?? reportError,
      // Their host has its own way with what failed.
      trying: () => () => {},
    };
    const area = open(page);
    const isGiven = stands;
    if (!isGiven && area.first !== undefined) {
      last = area.first;
      stands = true;
    }
    if (stands) redraw();
    if (!isGiven) void refresh();
    keepPace();
    return {
      ...area.controls,
      // Whoever asks on a timer doesn't wait for the one before.
      refresh: async (force) => (force || !news.busy) && refresh(),
      update(reply) {
        if (signal.aborted || news.busy || isEditing(element)) return false;
        last = reply;
        stands = true;
        redraw();
        return true;
      },
      dispose: () => ended.abort(),
      get activation() {
        return area.activation?.();
      },
    };
  };
}

/** Views that are no page's alone: hosts draw them where they ask for them. */
export async function publishViews(): Promise<void> {
  const [{ render }, { challenge }, { TivoraQr }, { TivoraFeedbackDetail }, development, ai, sourceJobs] =
    await Promise.all([
      import('./factor/render.ts'),
      import('./factor/challenge.ts'),
      import('./factor/qr.ts'),
      import('./tickets/outside.ts'),
      import('./development/outside.ts'),
      import('./ai/outside.ts'),
      import('./source-jobs/outside.ts'),
    ]);
  publish({
    TivoraAdminTwoFactor: { render, challenge },
    TivoraQr,
    TivoraFeedbackDetail,
    ...development,
    ...ai,
    ...sourceJobs,
  });
}

export async function publishAreas(areas: Areas, names: OutsideNames): Promise<void> {
  const here = globalThis as unknown as Record<string, Record<string, Render> | undefined>;
  for (const [name, drawn] of Object.entries(names)) {
    const renderers = new Map<string, Render>();
    const { pages, load } =
      'load' in drawn ? { pages: [drawn.page], load: drawn.load } : { pages: drawn, load: undefined };
    for (const page of pages) {
      const area = await (load ?? areas[page])?.();
      if (area) renderers.set(page, rendererOf(page, area.open));
    }
    const [first] = renderers.values();
    if (!first) continue;
    const draw: Render = (element, ...given) =>
      (renderers.get((given.at(-1) as Kit).page ?? '') ?? first)(element, ...given);
    const [object = name, member] = name.split('.');
    publish({ [object]: member ? { ...here[object], [member]: draw } : draw });
  }
}
