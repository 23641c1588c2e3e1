// A job and what came of it. A proposal is text to read: nothing of it is applied, installed or run from here.
import { html, nothing, type TemplateResult } from 'lit-html';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import {
  type JobSummary,
  mayCancel,
  mayInspect,
  RESPONSE,
  type SourceJob,
  type SourceJobResult,
} from '../../../../shared/console/source-jobs-actions.ts';
import { orSay, WrongInput } from '../blocks/attempt.ts';
import { openQuestion, openReading, type Reading } from '../blocks/dialogs.ts';
import { facts, fold } from '../blocks/panel.ts';
import type { Page } from '../page.ts';
import { openPlain, save } from './saving.ts';
import { stateName } from './words.ts';

const RESPONSE_LENGTH = 165;

function evidence(result: SourceJobResult): TemplateResult {
  const { providerShellObserved, providerShellEvidence: found = [] } = result;
  return html`<h3>Tatsächlich zurückgegebene Provider-Shell-Belege</h3>${
    providerShellObserved === true
      ? nothing
      : html`<p class="note">Kein Provider-Shell-Ausgang im Ergebnis bestätigt.</p>`
  }${found.map(({ commands = [], outcome, exitCode, stdout, stderr }, at) =>
    fold(
      `evidence-${at}`,
      commands.join(' · ') || 'Shell-Beleg',
      html`<p>Ausgang: ${outcome} · Exitcode: ${exitCode ?? 'nicht bestätigt'}</p><pre class="output" tabindex="0">${stdout}\n${stderr}</pre>`,
    ),
  )}`;
}

const proposal = (result: SourceJobResult): TemplateResult =>
  html`<h3>Vorschlag zur persönlichen Prüfung</h3><p class="said">${result.summary}</p>
    <h3>Testangabe des Modells</h3><p class="said">${result.modelTestSummary}</p>
    <p class="note">Die Modellangabe bestätigt keine vollständige Originalsuite, Windows-Abnahme oder Produktions-PHP-Prüfung. Änderungen wurden nicht angewandt.</p>
    ${(result.patches ?? []).map(({ path, beforeSha256, content }, at) =>
      fold(
        `patch-${at}`,
        path,
        html`<p class="note">Vorherige SHA-256: ${beforeSha256 || NONE}</p><pre class="output" tabindex="0">${content}</pre>`,
      ),
    )}${evidence(result)}`;

const body = (job: SourceJob): TemplateResult =>
  html`${facts(
    [
      ['Zustand', stateName(job.state)],
      ['Auftrag erteilt', toTheMinute(job.created)],
      ['Zuletzt geändert', toTheMinute(job.updated)],
      ['Fehlerkennung', job.error || NONE],
    ],
    ['Eigenschaft', 'Stand'],
    'one',
  )}<p class="said">${job.instruction}</p>${job.result ? proposal(job.result) : nothing}
    <div>${(job.events ?? []).map(({ created, event }) => html`<p class="note">${toTheMinute(created)} · ${event}</p>`)}</div>`;

function cancel(page: Page, { id, revision }: SourceJob, reading: Reading): void {
  openQuestion(page, {
    heading: 'Auftrag abbrechen',
    text: 'Diesen Entwicklungsauftrag abbrechen? Bereits entstandene API-Kosten und offene Reservierungen bleiben erhalten.',
    send: 'Diesen Auftrag abbrechen',
    async submit() {
      const otherwise = 'Abbruch nicht bestätigt. Bitte den aktuellen Auftrag neu öffnen.';
      await save(page, 'admin-development-cancel', { id, revision: Number(revision) }, otherwise);
      reading.close();
    },
  });
}

export function inspectExisting(page: Page, { id, revision }: SourceJob): void {
  openPlain(page, {
    heading: 'Vorhandenen Provider-Aufruf prüfen',
    fields:
      () => html`<label class="field"><span>Antwort-ID aus dem eigenen OpenAI-Projektprotokoll</span><input class="input" name="responseId"
        maxlength=${RESPONSE_LENGTH} autocomplete="off" spellcheck="false" placeholder="resp_…"></label>
      <p class="note">Nur ein vorhandener Aufruf wird gelesen. Der Server vergleicht Auftragskennung, Quellstand, reserviertes Budget, Modell und eigenen API-Zugang. Es wird kein neuer kostenpflichtiger Entwicklungsaufruf angelegt. Keine Schlüssel oder Logtexte einfügen.</p>`,
    send: 'Prüfung dauerhaft vormerken',
    async submit(data) {
      const responseId = String(data.get('responseId')).trim();
      if (!new RegExp(`^${RESPONSE}$`).test(responseId)) {
        throw new WrongInput('Bitte ausschließlich eine vorhandene Antwort-ID mit resp_ eingeben.', 'responseId');
      }
      const otherwise = 'Prüfung nicht bestätigt. Bitte den aktuellen Auftrag neu laden.';
      await save(page, 'admin-development-inspect', { id, revision: Number(revision), responseId }, otherwise);
    },
  });
}

export function detail(page: Page, { id, title }: Pick<JobSummary, 'id' | 'title'>): void {
  const inspect =
    (job: SourceJob, { close }: Reading) =>
    () => {
      close();
      inspectExisting(page, job);
    };
  openReading(page, {
    heading: title || 'Entwicklungsauftrag',
    load: async () => (await orSay('Auftrag nicht lesbar.', page.ask('admin-development-detail', { id }))).job,
    body,
    foot: (job, reading) =>
      html`${
        mayInspect(job.state) && page.may('admin-development-inspect')
          ? html`<button type="button" class="btn main" @click=${inspect(job, reading)}>Vorhandenen Provider-Aufruf prüfen</button>`
          : nothing
      }${
        mayCancel(job.state) && page.may('admin-development-cancel')
          ? html`<button type="button" class="btn bad" @click=${() => cancel(page, job, reading)}>Diesen Auftrag abbrechen</button>`
          : nothing
      }<button type="button" class="btn quiet out" @click=${reading.close}>Schließen</button>`,
  });
}
