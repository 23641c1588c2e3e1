// What pages and scripts outside this console find on the window, with exactly these names. The names of areas stand in
// `areas.ts`, and are there once the first page stands.
import { agentHealth, projectStatus, quotaStatus } from '../../../shared/console/agent-status.ts';
import { TivoraControlVersion } from '../../../shared/console/control-version.ts';
import { displaySettings } from '../../../shared/console/display-settings.ts';
import { navigationHealth } from '../../../shared/console/navigation-health.ts';
import { connections, incidents, summary } from '../../../shared/console/service-health.ts';
import { age, databaseState, serviceState } from '../../../shared/console/service-state.ts';
import type { ConsoleDisplaySettings } from '../../../shared/console/shell-actions.ts';
import type { Areas, OutsideNames } from './areas.ts';
import { money, segments } from './billing/amounts.ts';
import { transportFailure } from './cockpit/not-current.ts';
import { TivoraAdminCharts, TivoraAdminLive } from './cockpit/outside.ts';
import { describe } from './explain/descriptions.ts';
import { hide } from './explain/help.ts';
import { type Kit, type Render, rendererOf } from './hosted-area.ts';
import { accessError } from './shell/access-error.ts';
import { drafts, restoreDrafts } from './shell/drafts.ts';
import { navigationGroup } from './shell/navigation-group.ts';
import { sidebar } from './shell/sidebar.ts';
import { restoreUi, uiState } from './shell/ui-state.ts';
import { controlVersion } from './shell/version.ts';
import { evidenceLines, type IncidentsContext, openIncidents } from './watch/incidents.ts';

export const publish = (objects: Readonly<Record<string, unknown>>): void => void Object.assign(globalThis, objects);

export const publishPace = (settings: ConsoleDisplaySettings): void =>
  publish({ TivoraAdminDisplaySettings: Object.freeze({ ...settings }) });

/** Opens the incidents for outside callers, who expect the dialogue's element. */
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

/** Publishes views that belong to no page alone: hosts draw them where they need them. */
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
  const globals = globalThis as unknown as Record<string, Record<string, Render> | undefined>;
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
    publish({ [object]: member ? { ...globals[object], [member]: draw } : draw });
  }
}
