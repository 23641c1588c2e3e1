// How far a publication is, in a panel that is built once and then repainted every second: ages go on counting between
// two answers of the server.
//   const repaint = render(element, record, { version, refresh, receivedAt })
import { render as draw, html, nothing, type TemplateResult } from 'lit-html';
import {
  type AreaProgress,
  duration,
  model,
  type ProgressModel,
  percentage,
  type Step,
} from '../../../../../shared/console/publication-model.ts';
import type { PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import { lines } from '../../blocks/note.ts';
import { activityWords, areaStageWords, detailWords, stepWords, transferWords } from './progress-words.ts';

export interface ProgressOptions {
  /** The version to name where the record has none. */
  readonly version?: string | undefined;
  refresh?(): unknown;
  /** When the record came, in seconds on the page's steady clock. */
  readonly receivedAt?: number | undefined;
}

const MARKS: Readonly<Record<Step['state'], string>> = { done: '✓', active: '●', current: '◉', waiting: '○' };
const OPEN = 'Stand offen';

const bar = (name: string, value: number | null, words = value === null ? OPEN : percentage(value)): TemplateResult =>
  html`<progress max="100" value=${value ?? nothing} aria-label=${name} aria-valuetext=${words}></progress>`;

const step = ({ label, state, percent }: Step) =>
  html`<li data-state=${state}><i>${MARKS[state]}</i><span>${label}</span>${bar(label, percent)}<b>${
    percent === null ? '—' : percentage(percent)
  }</b></li>`;

function area(given: AreaProgress, complete: boolean): TemplateResult {
  const { label, changed, percent, transfer } = given;
  const words = percent === null ? '—' : percentage(percent);
  const stage = areaStageWords(given, complete);
  return html`<p class="gauge"><span>${label}</span><b>${changed ? words : 'Unverändert'}</b></p>${
    percent === null ? nothing : bar(`Fortschritt ${label}`, percent, `${words} · ${label}`)
  }<p class="note">${changed ? transferWords(transfer) : 'Keine Dateien zu übernehmen'}${stage ? html`<br>${stage}` : nothing}</p>`;
}

function transfers({ percent, complete, transfer, areas }: ProgressModel): TemplateResult {
  const words =
    percent === null ? 'Übernahmestand noch nicht gemeldet' : `${percentage(percent)} der gesamten Datenmenge`;
  return html`<section class="most"><p class="gauge"><b>${complete ? 'Veröffentlichung abgeschlossen' : 'Dateiübernahme gesamt'}</b><b>${
    percent === null ? '—' : percentage(percent)
  }</b></p>${bar('Dateiübernahme gesamt', percent, words)}</section>
    <section><h3>Übertragene Daten · bestätigte Dateien</h3><p>${transferWords(transfer)}</p><p class="note">${
      transfer?.known
        ? 'Prozente nach Datenmenge; jede Datei zählt einmal. Die Prüfschritte stehen separat darunter.'
        : 'Der bestätigte Übernahmestand wird noch abgeglichen.'
    }</p></section>
    <section aria-label="Fortschritt nach Produktbereichen"><h3>Dateiübernahme nach Bereichen</h3>${
      areas.length > 0
        ? areas.map((each) => area(each, complete))
        : html`<p class="note">Bereichsfortschritt wurde für diesen älteren Vorgang noch nicht gesondert gemeldet.</p>`
    }</section>`;
}

interface View {
  record: PublicationProgress;
  options: ProgressOptions;
  /** When the record came, on the page's steady clock, and what the server's said then, both in seconds. */
  received: number;
  server: number;
  readonly repaint: () => void;
}

const now = () => performance.now() / 1000;

function content({ record, options }: View, progress: ProgressModel, responseAge: number): TemplateResult {
  const { overall, steps, label, stagePercent, stagePercentText, elapsedText, ageText } = progress;
  return html`<div class="body">
    <div class="whole"><h2>Veröffentlichung gesamt</h2><b>${overall === null ? OPEN : percentage(overall)}</b>
      <p class="sr" role="status">${label}</p><p class="activity"><i class="health"></i><span>${activityWords(record, progress)}</span></p>${bar('Veröffentlichung gesamt', overall)}</div>
    <ol class="stages">${steps.map(step)}</ol>
    <div class="transfer">${transfers(progress)}
      <section><h3>Aktueller Arbeitsschritt</h3><p class="gauge"><span>${label}</span><b>${stagePercentText}</b></p>${bar('Fortschritt des aktuellen Arbeitsschritts', stagePercent)}
        <p class="note">${lines([detailWords(record, progress, options.version), ...stepWords(record)])}</p></section></div>
    <footer><p class="note">Laufzeit · ${elapsedText} | Letzter Fortschritt · vor ${ageText} | Statusantwort · vor ${duration(responseAge)}</p>
      <button type="button" class="btn line small" @click=${() => options.refresh?.()}>Status jetzt prüfen</button></footer>
  </div>`;
}

const views = new WeakMap<HTMLElement, View>();

function open(panel: HTMLElement): View {
  let stood = false;
  panel.replaceChildren();
  const view: View = {
    record: {},
    options: {},
    received: 0,
    server: 0,
    repaint() {
      if (stood && !panel.isConnected) return;
      stood ||= panel.isConnected;
      const { phase } = view.record;
      panel.hidden = !phase || phase === 'idle';
      if (panel.hidden) return;
      const responseAge = Math.max(0, now() - view.received);
      const progress = model(view.record, view.server + responseAge, responseAge);
      Object.assign(panel.dataset, {
        phase,
        attention: String(progress.attention),
        running: String(progress.worker === 'active'),
        health: progress.attention ? 'attention' : 'ok',
      });
      draw(content(view, progress, responseAge), panel);
    },
  };
  views.set(panel, view);
  return view;
}

/**
 * Shows a record in a panel, and gives the function that repaints it: the same one for the same panel, whatever it
 * shows.
 */
export function render(panel: HTMLElement, record: PublicationProgress, options: ProgressOptions = {}): () => void {
  const view = views.get(panel) ?? open(panel);
  const { receivedAt } = options;
  view.received = Number.isFinite(receivedAt) ? (receivedAt as number) : now();
  view.server = Number.isFinite(record.serverNow) ? (record.serverNow as number) : Date.now() / 1000;
  Object.assign(view, { record, options });
  view.repaint();
  return view.repaint;
}
