// The extension's own way into the store, and what became of the last attempt to publish.
import { html, nothing, type TemplateResult } from 'lit-html';
import { PUBLICATION_STAGES } from '../../../../../shared/console/publication-progress.ts';
import type { ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { ownOf } from '../../../../../shared/word-for.ts';
import { pluginChecks, separateStoreDelivery } from '../approval/areas.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { when } from '../ground/links.ts';
import { isExactly } from '../ground/publication-rules.ts';

const PACKAGES: Readonly<Record<string, string>> = {
  submitted: 'Neues Store-Paket: bei Google zur Prüfung eingereicht.',
  approved: 'Neues Store-Paket: externe Freigabe gemeldet; eine Veröffentlichung im Store ist noch nicht bestätigt.',
};
const PREPARED = 'Neues Store-Paket: vorbereitet; Einreichung und externe Freigabe sind noch nicht bestätigt.';

export function storeGate(workspace: ReviewWorkspace, { console }: DevelopmentPage): TemplateResult | typeof nothing {
  const { release, working } = workspace;
  const plugin = release.areas.find(({ id }) => id === 'plugin');
  const { externalStoreReview, localPassed = false, note } = pluginChecks(workspace);
  if (!plugin?.changed || externalStoreReview !== false) return nothing;
  const { status = '', publishedVersion, targetVersion } = release.storeSubmission ?? {};
  const isSeparate = separateStoreDelivery(release, working) && localPassed && plugin.checksPassed;
  const heading = isSeparate
    ? 'Softwarefreigabe und Chrome Web Store werden getrennt geführt'
    : `Veröffentlichung blockiert · ${localPassed ? 'externe' : 'lokale'} Plugin-Prüfung offen`;
  const blocked = localPassed
    ? 'Die noch offene externe Prüfung verhindert zurzeit die gemeinsame Veröffentlichung.'
    : 'Vor einer Veröffentlichung müssen zuerst die lokalen Paketprüfungen bestanden sein.';
  const words = isSeparate
    ? [
        'Software und lokales Testpaket sind technisch geprüft. Die offene Google-Prüfung blockiert die Softwareveröffentlichung für genau diesen freigegebenen Arbeitsstand nicht.',
        'Der normale Installationslink in App und Web-App führt zum aktuell veröffentlichten Store-Plugin. Das neuere Testpaket bleibt gesondert verfügbar; ein neues Store-Plugin wird erst nach Googles Freigabe veröffentlicht.',
        ownOf(PACKAGES, status) ?? PREPARED,
      ]
    : [`Deine Freigabehäkchen sind gespeichert. ${blocked}`, ...(note ? [note] : [])];
  const facts = [
    `Lokale Plugin-Paketprüfung: ${localPassed ? 'bestanden' : 'nicht bestätigt'}.`,
    'Externe Storefreigabe: noch nicht bestätigt.',
    `Im Chrome Web Store veröffentlicht: ${publishedVersion || 'nicht bestätigt'} · vorbereitetes Plugin-Paket: ${targetVersion || 'nicht ermittelt'}`,
  ];
  return html`<div class="alert" role="status" data-health="attention"><h3>${heading}</h3>${[...facts, ...words].map((line) => html`<p>${line}</p>`)}
    ${console.mayOpen('stores') ? html`<a class="link" href="/control-room/#stores">Store-Pakete und Einreichungsstatus öffnen</a>` : nothing}</div>`;
}

export function lastFailure({ release, working }: ReviewWorkspace): TemplateResult | typeof nothing {
  const last = release.diagnostics?.lastFailure;
  if (!last || release.alreadyPublished || !isExactly(last, working)) return nothing;
  const { message, at, updated, phase, file } = last;
  const stage = PUBLICATION_STAGES.find(({ id }) => id === phase)?.label ?? phase;
  const line = [when(at ?? updated), stage && `Phase: ${stage}`, file && `Datei: ${file}`].filter(Boolean).join(' · ');
  return html`<div class="alert" data-health="attention"><h3>Letzter Veröffentlichungsversuch</h3><p>${
    message || 'Der vorherige Versuch wurde angehalten.'
  }</p><p class="note">${line}<br>Das ist der gespeicherte Verlauf. Ob die Ursache noch blockiert, steht in den aktuellen Prüfungen darunter.</p></div>`;
}
