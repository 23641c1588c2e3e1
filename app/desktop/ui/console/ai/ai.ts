// All services that think for us. What waits stands on the frame, and on the sheet each service with its own figures.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { AiOverview } from '../../../../shared/console/ai-actions.ts';
import { note } from '../blocks/note.ts';
import { panel, sheet } from '../blocks/panel.ts';
import { cockpit } from '../cockpit/cockpit.ts';
import { type Open, type Page, view } from '../page.ts';
import { workerPanel as developerPanel } from '../source-jobs/worker-panel.ts';
import { agentsPanel, furtherWorkers } from './agents.ts';
import { connectionPanel } from './connection.ts';
import { credentialOverview } from './credentials.ts';
import { helpAssistantPanel } from './help-assistant.ts';
import { createLoad } from './load.ts';
import { projectOverview } from './project.ts';
import { purposeAccounting } from './purposes.ts';
import { workerPanel } from './worker.ts';

const intro = (page: Page, { issues = [], notice }: AiOverview): TemplateResult =>
  html`<div class="matter">${panel(
    {
      title: 'KI, API & Arbeiter',
      detail: 'Zentrale Übersicht für Status, Kontingente und Arbeitsaufträge',
      health: issues.length > 0 ? 'attention' : undefined,
    },
    note(
      'Hier siehst du jeden eingerichteten Arbeiter, sein Kontingent und seinen letzten bestätigten Zustand. Die Feedback-KI läuft auf dem Server; Codex-Entwicklungsagenten sind getrennte, zeitlich begrenzte Arbeitsaufträge. Rückfragen beantwortest du weiterhin im Projektchat.',
    ),
    page.mayOpen('projectchat')
      ? html`<div class="acts"><button type="button" class="btn soft small" @click=${() => page.go('projectchat')}>Rückfragen &amp; Projektchat öffnen</button></div>`
      : nothing,
    [...(notice ? [notice] : []), ...issues].map((issue) => html`<p class="issue">${issue}</p>`),
  )}</div>`;

/** All panels, one below the other. Workers keep the order in which the server sends them. */
export const parts = (page: Page, overview: AiOverview): TemplateResult => {
  const { workers = [], credentials, accounting } = overview;
  return sheet(
    projectOverview(overview.projectStatus),
    purposeAccounting(page, overview.purposeAccounting, credentials?.slots),
    credentialOverview(page, credentials),
    developerPanel(page, overview.developmentWorker),
    repeat(
      workers,
      ({ id }) => id,
      (worker) =>
        worker.id === 'public-help'
          ? helpAssistantPanel(page, overview.helpAssistant)
          : workerPanel(page, worker, accounting?.note),
    ),
    connectionPanel(overview.verification),
    agentsPanel(overview),
    furtherWorkers(),
  );
};

export const open: Open = (page) =>
  view({
    load: createLoad(page),
    draw: (overview) =>
      html`<div class="with-brief ai"><div class="brief">${intro(page, overview)}${cockpit(page, overview)}</div>${parts(page, overview)}</div>`,
    isFine: ({ isAlone = false }) => isAlone,
  });
