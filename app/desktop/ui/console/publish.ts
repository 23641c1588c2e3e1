// What pages and scripts outside this console find on the window, with exactly these names.
//   publishArea('TivoraAdminArchive', 'archive', open)     an area as others call it: `render(host, …, kit)`
import { render } from 'lit-html';
import { agentHealth, projectStatus, quotaStatus } from '../../../shared/console/agent-status.ts';
import { displaySettings } from '../../../shared/console/display-settings.ts';
import { navigationHealth } from '../../../shared/console/navigation-health.ts';
import type { ConsolePage } from '../../../shared/console/pages.ts';
import { connections, incidents, summary } from '../../../shared/console/service-health.ts';
import { age, databaseState, serviceState } from '../../../shared/console/service-state.ts';
import type { ConsoleDisplaySettings } from '../../../shared/console/shell-actions.ts';
import { host as runningIn } from './host.ts';
import type { Open, Page } from './page.ts';
import { accessError } from './shell/access-error.ts';
import { drafts, restoreDrafts } from './shell/drafts.ts';
import { navigationGroup } from './shell/navigation-group.ts';
import { sidebar } from './shell/sidebar.ts';
import { restoreUi, uiState } from './shell/ui-state.ts';
import { controlVersion, TivoraControlVersion } from './shell/version.ts';

export const publish = (objects: Readonly<Record<string, unknown>>): void => void Object.assign(globalThis, objects);

export const publishPace = (settings: ConsoleDisplaySettings): void =>
  publish({ TivoraAdminDisplaySettings: Object.freeze({ ...settings }) });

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
  },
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
  can?(right: string): boolean;
  canSensitive?(right: string): boolean;
  readonly role?: string;
  readonly page?: string;
  /** What the host has loaded for the page already. */
  readonly data?: unknown;
  navigate?(page: string): void;
  refresh?(force?: boolean): unknown;
  error?(error: unknown): void;
  onPermissionsChanged?(): Promise<void>;
}

export interface ViewController {
  refresh(force?: boolean): Promise<boolean>;
  dispose(): void;
  readonly activation?: { readonly ready: boolean; readonly reason: string };
}

/** The host comes first and the kit last; between them some hosts hand over what they have loaded. */
export function rendererOf(key: ConsolePage, open: Open) {
  return async (element: HTMLElement, ...given: readonly unknown[]): Promise<ViewController> => {
    const kit = given.at(-1) as Kit;
    const ended = new AbortController();
    const { signal } = ended;
    let last = given.length > 1 ? given[0] : kit.data;
    const draw = () => {
      if (!signal.aborted) render(view.draw(last), element);
    };
    async function refresh(): Promise<boolean> {
      if (signal.aborted) return false;
      const reply = await view.load?.();
      if (signal.aborted) return false;
      last = reply;
      draw();
      return true;
    }
    const page: Page = {
      key,
      signal,
      role: (kit.role ?? 'user') as Page['role'],
      ask: (action, fields) => kit.request(action, fields),
      call: (name, value) => runningIn.call(name, value),
      may: (right) => kit.can?.(right) ?? true,
      maySensitive: (right) => kit.canSensitive?.(right) ?? kit.can?.(right) ?? true,
      go: (next) => kit.navigate?.(next),
      refresh,
      redraw: draw,
      rightsChanged: async () => kit.onPermissionsChanged?.(),
      failed: (error) => (kit.error ? kit.error(error) : reportError(error)),
    };
    const view = open(page);
    if (last === undefined) await refresh();
    else draw();
    return {
      refresh,
      dispose: () => ended.abort(),
      get activation() {
        return view.activation?.();
      },
    } as ViewController;
  };
}
