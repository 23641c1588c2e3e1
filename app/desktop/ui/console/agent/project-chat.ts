// The conversation with the coding agent: how its work goes, what it wants to know, and the way into its own program.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import type { AgentQuestion, AgentState } from '../../../../shared/console/agent-actions.ts';
import { projectStatus } from '../../../../shared/console/agent-status.ts';
import { toTheMinute } from '../../../../shared/console/formats.ts';
import type { ShownHealth } from '../../../../shared/console/navigation-health.ts';
import { REVIEW } from '../../../../shared/console/served.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { panel, sheet } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { type Open, type Page, view } from '../page.ts';
import { questionCard } from './question-card.ts';

const POLL_INTERVAL = 5000;
const SERVER_ERROR = 500;
const HAND_OVER_LENGTH = 20_000;

/** The agent's state as far as it is known: nothing, before the first answer. */
type Known = Partial<AgentState>;

function summary(questions: readonly AgentQuestion[]): string {
  const open = questions.filter(({ state }) => state === 'open').length;
  if (open === 0) return 'Letzte 25 Fragen und deine gespeicherten Antworten.';
  const words = open === 1 ? 'offene Rückfrage' : 'offene Rückfragen';
  return `${open} ${words} · bitte beantworten. Danach folgen die letzten 25 Fragen und gespeicherte Antworten.`;
}

function questionsPanel(page: Page, questions: readonly AgentQuestion[] | undefined): TemplateResult {
  const isAsked = questions?.some(({ state }) => state === 'open');
  return panel(
    { title: 'Rückfragen & deine Antworten', health: isAsked ? 'attention' : undefined },
    questions ? html`<p class="note">${summary(questions)}</p>` : nothing,
    html`<div class="rows" role="region" tabindex="0" aria-label="Letzte 25 Fragen und alle noch offenen Rückfragen">${
      !questions
        ? html`<p class="note">Rückfragen werden geladen …</p>`
        : questions.length === 0
          ? html`<p class="note">Aktuell sind keine Rückfragen hinterlegt.</p>`
          : repeat(
              questions,
              ({ id }) => id,
              (question) => questionCard(page, question),
            )
    }</div>`,
  );
}

/** The way into the program that has the whole conversation. What stands in the field is copied, for pasting it there. */
function handOver(page: Page): TemplateResult {
  const open = () => page.call('project-chat');
  const copyAndOpen = async (event: Event) => {
    const field = (event.target as Element).closest('.body')?.querySelector('textarea');
    if (field?.value.trim()) await navigator.clipboard.writeText(field.value);
    await open();
  };
  return panel(
    { title: 'Bestehenden Projektchat öffnen' },
    html`<textarea class="input" name="hand-over" rows="4" maxlength=${HAND_OVER_LENGTH} placeholder="Text für den bestehenden Projektchat vorbereiten …"
      aria-label="Text für den bestehenden Projektchat"></textarea>
    <div class="acts"><button type="button" class="btn line small" @click=${(event: Event) => press(page, () => copyAndOpen(event))(event)}>Text kopieren &amp; Projektchat öffnen</button
      ><button type="button" class="btn quiet small" @click=${press(page, open)}>Projektchat öffnen</button></div>
    <p class="note">Der vollständige Gesprächsverlauf bleibt in Codex. Öffnen benötigt die angemeldete Codex-App auf diesem Gerät.</p>
    <a class="link" href="https://${MAKER_HOST}${REVIEW}" target="_blank" rel="noopener">Vorschau, Freigaben &amp; Änderungsvorschläge öffnen</a>`,
  );
}

const failureOf = (error: unknown): { readonly health: ShownHealth; readonly text: string } => {
  const { status = 0, message } = error instanceof UserError ? error : { message: 'Keine aktuelle Antwort' };
  return {
    health: status >= SERVER_ERROR ? 'critical' : 'attention',
    text: `Abruf unterbrochen: ${message} · Wiederholung folgt. Letzte bestätigte Werte und deine Antwortentwürfe bleiben erhalten.`,
  };
};

export const open: Open = (page) => {
  let lastState: Known = {};
  let failure: ReturnType<typeof failureOf> | undefined;

  function statusPanel(): TemplateResult {
    const { ssh, work } = projectStatus(lastState);
    const health = failure?.health ?? (ssh.health === 'critical' ? 'critical' : work.health);
    const failureLine = failure ? html`<p class="alert" role="status">${failure.text}</p>` : nothing;
    const title = 'Projektstatus · kurz';
    if (!lastState.questions) return panel({ title, ...(failure && { health }) }, failureLine);
    return panel(
      { title, health, fresh: work.fresh && !failure },
      failureLine,
      html`<strong class="verdict">${work.label}</strong>
      <p>${work.activity}</p>
      <p class="note">Arbeitsstand: ${toTheMinute(work.checkedAt)}<br>${ssh.label} · ${toTheMinute(ssh.checkedAt)}</p>
      ${
        page.mayOpen('ai')
          ? html`<div class="acts"><button type="button" class="btn quiet small" @click=${() => page.go('ai')}>KI, Kontingente &amp; alle Arbeiter öffnen</button></div>`
          : nothing
      }`,
    );
  }

  if (page.role !== 'owner') {
    return view({ draw: () => html`<p class="nothing">Dieser Projektbereich ist dem Inhaber vorbehalten.</p>` });
  }
  return view<Known>({
    wait: () => POLL_INTERVAL,
    first: lastState,
    async load() {
      lastState = await page.ask('admin-agent-state', {});
      failure = undefined;
      return lastState;
    },
    // No field is bound to what comes, so news can be drawn while somebody types: nobody loses a word.
    meanwhile: page.redraw,
    failed: (error) => (failure = failureOf(error)),
    draw: () =>
      html`<div class="agent">${statusPanel()}${sheet(questionsPanel(page, lastState.questions))}${handOver(page)}</div>`,
  });
};
