// What still stands between the working state and its publication, in one place.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../../page/kit/icon.ts';
import type { ReviewRelease, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { areaLabel, isReady } from '../approval/areas.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { goToArea } from '../ground/jump.ts';
import { when } from '../ground/links.ts';
import { publishedWorkspace } from '../ground/publication-rules.ts';
import { type OpenPoint, openPoints } from './blockers.ts';

export const workLock = ({ developmentGuard: guard }: ReviewRelease): TemplateResult | typeof nothing =>
  guard?.active
    ? html`<div class="alert" role="status" data-health="attention"><h3>Arbeits-/Bearbeitungssperre aktiv · Veröffentlichung gesperrt</h3><p>${
        guard.message || 'Der Arbeitsstand wird bearbeitet und benötigt eine neu vorbereitete und geprüfte Revision.'
      }</p></div>`
    : nothing;

export function safetySummary({ areas, remaining = 0 }: ReviewRelease): TemplateResult {
  const all = areas.length;
  const approved = areas.filter(({ changed, approved }) => !changed || approved).length;
  const ready = areas.filter(isReady).length;
  const unchecked = areas.filter(({ changed, checksPassed }) => changed && !checksPassed).length;
  const gate = (isOpen: boolean, figure: string, words: string) =>
    html`<li data-health=${isOpen ? 'attention' : 'ok'}><i class="health"></i><span>${figure ? html`<b>${figure}</b> ` : nothing}${words}</span></li>`;
  return html`<ul class="gates">
    ${gate(approved < all, `${approved} von ${all}`, 'Bereichen freigegeben oder unverändert')}
    ${gate(ready < all, `${ready} von ${all}`, 'Bereichen einschließlich Prüfungen bereit')}
    ${
      remaining
        ? gate(true, String(remaining), `${remaining === 1 ? 'Änderungspunkt' : 'Änderungspunkte'} noch ohne Häkchen`)
        : gate(false, '', 'Alle erforderlichen Häkchen gesetzt')
    }
    ${
      unchecked
        ? gate(true, String(unchecked), `${unchecked === 1 ? 'Bereich' : 'Bereiche'} mit offener Prüfung`)
        : gate(false, '', 'Alle erforderlichen Bereichsprüfungen bestanden')
    }</ul>`;
}

/** Where an open point may lead: a page of this console or of the review interface. */
const CONSOLE_ADDRESS = /^(?:\/control-room\/|\/review\.php\/api|\/review\.php\/control\/[^?#]*)(?:#[a-z-]+)?$/;

function row({ areas }: ReviewRelease, point: OpenPoint): TemplateResult {
  const { severity, message, detail, action, files = [], area: id, item, url, code } = point;
  const area = areas.find((each) => each.id === id);
  const go = area && `Zu ${areaLabel(area)}`;
  return html`<li data-health=${severity === 'attention' ? 'attention' : 'critical'} data-code=${code}><i class="health"></i><b>${message}</b>
    <p class="note">${detail ? html`${detail}<br>` : nothing}Nächster Schritt: ${action}${files.map(
      (file) => html`<code>${typeof file === 'string' ? file : JSON.stringify(file)}</code>`,
    )}${
      url && CONSOLE_ADDRESS.test(url)
        ? html`<br><a class="link" href=${url}>Zugehörigen Verwaltungsbereich öffnen</a>`
        : nothing
    }</p>${
      area
        ? html`<button type="button" class="btn icon small" title=${go} aria-label=${go} @click=${() => goToArea(area.id, item)}>${icon('forward', 's')}</button>`
        : nothing
    }</li>`;
}

const BASE_HELP =
  'Zeitpunkt des letzten vollständigen SHA-256-Vergleichs mit der veröffentlichten Ausgangsbasis. Programm- und Steuerdateien sowie Dateien bis 1 MiB werden bei jedem Statusabruf nach ihrem Inhalt geprüft. Vollständige Prüfsummen großer Pakete können höchstens 60 Sekunden zwischengespeichert bleiben; erkennbare Dateiänderungen erneuern die Prüfung. Beim Veröffentlichen werden unabhängig davon immer alle Dateien vollständig neu geprüft.';

const baseOf = ({ baseline, diagnostics }: ReviewRelease) => baseline ?? diagnostics?.baseline;

function baselineStamp(release: ReviewRelease): TemplateResult | typeof nothing {
  const { checkedAt, paths } = baseOf(release) ?? {};
  if (!checkedAt) return nothing;
  const files = Number.isInteger(paths) ? ` · ${paths} Dateien` : '';
  return html`<p class="note" tabindex="0" data-admin-help=${BASE_HELP}>Veröffentlichte Basis geprüft: ${when(checkedAt)}${files}</p>`;
}

function running(release: ReviewRelease): TemplateResult {
  const { alreadyUpdated, files } = baseOf(release)?.transaction ?? {};
  return html`<strong class="verdict">Veröffentlichung läuft · gesicherter Versionswechsel</strong>
    <p class="note">Deine Freigaben bleiben gespeichert. Bereits übertragene Dateien dieses bestätigten Vorgangs sind regulärer Fortschritt. Ein zweiter Veröffentlichungsstart bleibt gesperrt.<br>Der Fortschrittsbereich zeigt den aktuellen Schritt. Wirkliche Dateikonflikte werden weiterhin einzeln angezeigt.${
      files === undefined
        ? nothing
        : html`<br>${alreadyUpdated} von ${files} geänderten Dateien entsprechen bereits dem freigegebenen Zielstand.`
    }</p>`;
}

function verdict({ alreadyPublished, ready }: ReviewRelease, open: number): readonly [string, string] {
  const words = alreadyPublished
    ? 'Dieser Stand ist bereits die öffentliche Basis.'
    : ready && open === 0
      ? 'Alle erforderlichen Freigaben und Serverprüfungen für diesen konkreten Arbeitsstand sind erfüllt.'
      : 'Hier stehen die Freigaben, Prüfungen und Betriebsfehler getrennt. Deine bereits gesetzten Häkchen bleiben sichtbar.';
  if (alreadyPublished) return ['Arbeitsstand veröffentlicht', words];
  if (open > 0) return [`${open} ${open === 1 ? 'offener Punkt' : 'offene Punkte'} vor der Veröffentlichung`, words];
  return [ready ? 'Veröffentlichung bereit · keine Sperren' : 'Veröffentlichungsprüfung', words];
}

export function blockers(workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { release } = workspace;
  const { points, unconfirmed } = openPoints(workspace, page.publication.failure);
  const [heading, words] = verdict(release, points.length);
  // The heading and the colour count only what is known to be open.
  const rows = unconfirmed ? [unconfirmed] : points;
  const isRunning = release.publicationState?.running === true && points.length === 0;
  return html`<section class="ready" data-health=${points.length > 0 ? 'attention' : 'ok'} aria-label="Veröffentlichungsbereitschaft">${
    isRunning
      ? running(release)
      : html`<strong class="verdict">${heading}</strong><p class="note">${words}</p>${
          rows.length > 0
            ? html`<ol>${repeat(
                rows,
                ({ code, area, item, message }) => JSON.stringify([code, area, item, message]),
                (point) => row(release, point),
              )}</ol>`
            : nothing
        }${baselineStamp(release)}`
  }</section>`;
}

/** Problems that the server finds after everything is published. */
export const reports = (workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult | typeof nothing =>
  publishedWorkspace(workspace) && workspace.release.blockers?.length
    ? html`<section class="panel"><div class="body">${blockers(workspace, page)}</div></section>`
    : nothing;
