// What the page is there for: all that stands in the way of the publication, the button that starts it, and how far it
// is.
import { html, nothing, type TemplateResult } from 'lit-html';
import { failureText } from '../../../../../page/kit/failure.ts';
import type { ReviewRelease, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import type { DevelopmentPage } from '../ground/controls.ts';
import { pageLink } from '../ground/links.ts';
import { isExactly } from '../ground/publication-rules.ts';
import { reported } from './blockers.ts';
import { blockers, safetySummary, workLock } from './readiness.ts';
import { lastFailure, storeGate } from './store-gate.ts';

function modeOf({ alreadyPublished, automaticPublication }: ReviewRelease): string {
  if (alreadyPublished) {
    return 'Dieser vollständige Stand ist jetzt die veröffentlichte Basis. Neue Änderungen erscheinen erst mit dem nächsten Arbeitsstand.';
  }
  return automaticPublication
    ? 'Automatische Veröffentlichung: für alle geänderten Bereiche erlaubt. Unveränderte manuelle Bereiche werden übersprungen.'
    : 'Manuelle Veröffentlichung: mindestens ein geänderter Bereich benötigt deine Entscheidung.';
}

function belowButton({ publicationState, ready }: ReviewRelease, isAllowed: boolean): string {
  if (publicationState?.running) return 'Der bestätigte Vorgang läuft. Der Fortschritt wird automatisch aktualisiert.';
  if (!ready) return 'Die konkreten offenen Punkte stehen unmittelbar über diesem Knopf.';
  // The server is ready, and only this page waits: the reason stands above.
  return isAllowed ? 'Alles geprüft. Bereit für deinen nächsten Schritt.' : '';
}

/** Why the button is locked by now, while the page still shows an earlier reading. */
function newestNote(shown: ReviewWorkspace, { working, release }: ReviewWorkspace): string {
  if (!isExactly(working, shown.working)) {
    return 'Ein neuer Arbeitsstand ist vorhanden. Veröffentlichung ist gesperrt, bis die Ansicht nach deiner Eingabe gewechselt hat. Deine Eingabe und Häkchen bleiben erhalten.';
  }
  if (release.ready || release.publicationState?.running) return '';
  const { developmentGuard, blockers: points = [], errors = [] } = release;
  const texts = points.map(reported).map(({ detail, message }) => detail || message);
  return (
    (developmentGuard?.active && developmentGuard.message) ||
    texts.join(' · ') ||
    errors.join(' · ') ||
    'Aktuelle Serverprüfung: Veröffentlichung noch nicht bereit.'
  );
}

function publishing(workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult {
  const { working, release } = workspace;
  const { publication, newest } = page;
  const { autoReleaseState: auto, errors = [] } = release;
  const version = working?.version ?? '…';
  const publish = () => publication.publish().catch((error) => page.say(failureText(error)));
  const isAllowed = publication.publicationAllowed(working);
  const below = belowButton(newest.release, isAllowed);
  const reason = newest === workspace ? '' : newestNote(workspace, newest);
  return html`<div class="publish"><button type="button" class="btn main huge" ?disabled=${!isAllowed} @click=${publish}>${
    release.alreadyPublished ? `Version ${version} ist veröffentlicht` : `Version ${version} veröffentlichen`
  }</button>
    ${reason ? html`<p class="status" role="status">${reason}</p>` : nothing}
    ${below ? html`<p class="note">${below}</p>` : nothing}<p class="note">${modeOf(release)}</p>
    ${auto?.ok === false ? html`<p class="note">Automatische Veröffentlichung angehalten: ${auto.message}</p>` : nothing}
    ${errors.length > 0 ? html`<p class="note">${errors.join(' · ')}</p>` : nothing}
    <button type="button" class="btn quiet small" @click=${page.act(page.refresh)}>Ansicht neu laden</button></div>`;
}

/** The column beside all changes, with what is open, and the button. */
export const summary = (workspace: ReviewWorkspace, page: DevelopmentPage): TemplateResult =>
  html`<div class="brief">${workLock(page.newest.release)}${safetySummary(page.newest.release)}${storeGate(workspace, page)}${lastFailure(workspace)}${blockers(page.newest, page)}${publishing(workspace, page)}</div>`;

export const progress = (_: ReviewWorkspace, { publication }: DevelopmentPage): TemplateResult =>
  html`${publication.panel}${
    publication.disconnected && !publication.panel.hidden
      ? html`<p class="disconnected status" role="status">Statusverbindung unterbrochen. Der Server kann weiterarbeiten; erneuter Abruf folgt.</p>`
      : nothing
  }`;

export const explanation = (): TemplateResult =>
  html`<p class="note how">1. Änderungen ansehen → 2. Einzelpunkte oder Gruppen abhaken → 3. Arbeitsstand gemeinsam veröffentlichen. Unveränderte Bereiche brauchen keine Freigabe. Sind alle geänderten Bereiche automatisch, wird nach bestandenen Prüfungen ohne weiteren Klick gemeinsam veröffentlicht. Sobald ein geänderter Bereich manuell bleibt, ist der letzte Veröffentlichungsklick nötig.</p>`;

export const elsewhere = (_: ReviewWorkspace, { console }: DevelopmentPage): TemplateResult =>
  html`<div class="elsewhere">${pageLink(console, 'ai', 'KI, API & Arbeiter')}${pageLink(console, 'storage', 'Speicher & Sicherungen')}${pageLink(console, 'stores', 'Store-Pakete')}</div>`;

/**
 * The button that goes on with a publication that broke off: it asks its owner, and publishes nothing but what was
 * approved.
 */
export function resume(
  { transaction, progress }: ReviewWorkspace,
  page: DevelopmentPage,
): TemplateResult | typeof nothing {
  if (!transaction.txid || progress?.running) return nothing;
  const ask = () => page.confirm({ action: 'component-recover' }, 'Nur den bereits freigegebenen Vorgang fortsetzen.');
  return html`<div class="resume"><button type="button" class="btn main big" @click=${page.act(ask)}>Unterbrochenen freigegebenen Wechsel fortsetzen</button></div>`;
}
