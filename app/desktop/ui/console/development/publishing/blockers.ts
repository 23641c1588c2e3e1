// Everything that still stands before a publication, once each: what the server names, and what the page sees itself.
import type { BlockerRow, ReleaseArea, ReviewWorkspace } from '../../../../../shared/console/review-workspace.ts';
import { areaLabel } from '../approval/areas.ts';
import { when } from '../ground/links.ts';
import type { ReleaseFailure } from '../ground/publication-rules.ts';

export interface OpenPoint extends BlockerRow {
  readonly code: string;
  readonly message: string;
  readonly detail?: string;
  /** What to do next about it. */
  readonly action: string;
}

const CHECKS = ['component-check', 'checks-open'];
const CHECKS_OPEN = ': Prüfungen noch offen';

const NEXT_STEPS: readonly (readonly [RegExp, string])[] = [
  [/wechsel|transaktion/i, 'Den unterbrochenen freigegebenen Wechsel fortsetzen und danach den Status erneut prüfen.'],
  [
    /abhängigkeit|vergleichsbasis|datei|änderungsliste|gesamtprüfung/i,
    'Diesen Arbeitsstand korrigieren und die Prüfungen erneut ausführen lassen. Die Sicherheitssperre bleibt bis dahin aktiv.',
  ],
  [/./, 'Den beschriebenen Nachweis oder Prüfschritt vervollständigen und den Status erneut prüfen.'],
];
const nextStep = (text: string) => NEXT_STEPS.find(([words]) => words.test(text))?.[1] ?? '';

/** An open point that the server names, in its own words. */
export function reported(given: string | BlockerRow): OpenPoint {
  const { detail, ...row } = typeof given === 'string' ? { message: given } : given;
  const message = row.message || row.title || 'Prüfung noch offen';
  return {
    ...row,
    code: row.code || 'release-gate',
    message,
    ...(detail && { detail: typeof detail === 'string' ? detail : JSON.stringify(detail) }),
    action: row.action || nextStep(message),
  };
}

export interface Readiness {
  readonly points: readonly OpenPoint[];
  /** Said where the state is neither ready nor published, and nobody names a reason. */
  readonly unconfirmed: OpenPoint | undefined;
}

/** Collects open points, each once: several sources may name the same one. */
function collectPoints() {
  const points: OpenPoint[] = [];
  return {
    points,
    add(point: OpenPoint): void {
      const isKnown = points.some(
        ({ area, item, message }) => area === point.area && item === point.item && message === point.message,
      );
      if (!isKnown) points.push(point);
    },
    isSaid: (text: string) => points.some(({ message, detail }) => message === text || detail === text),
  };
}
type Collected = ReturnType<typeof collectPoints>;

/** Adds changes that the owner hasn't approved, and areas whose checks haven't passed. */
function addAreas({ points, add }: Collected, { release, components }: ReviewWorkspace): void {
  for (const area of release.areas.filter(({ changed }) => changed)) {
    for (const item of area.items) {
      if (item.approved || points.some((point) => point.area === area.id && point.item === item.id)) continue;
      add({
        code: 'owner-approval',
        area: area.id,
        item: item.id,
        message: `${areaLabel(area)} · ${item.title}`,
        detail: 'Dein Prüfhäkchen für diesen konkreten Änderungspunkt fehlt.',
        action: 'Änderung und Prüfanleitung öffnen; nach deiner Prüfung freigeben.',
        severity: 'attention',
      });
    }
    if (area.checksPassed || points.some((point) => isCheckOf(area, point))) continue;
    add({
      code: 'component-check',
      area: area.id,
      message: `${areaLabel(area)} · technische Prüfung noch offen`,
      detail:
        area.components.flatMap((id) => components[id]?.checks.note || []).join(' · ') ||
        'Die vorgeschriebene Bereichsprüfung ist nicht als bestanden bestätigt.',
      action: 'Prüfergebnis und Einzelheiten im Bereich ansehen; ein Freigabehäkchen ersetzt keine technische Prüfung.',
    });
  }
}

function addErrors({ points, add, isSaid }: Collected, { release }: ReviewWorkspace): void {
  for (const error of release.errors ?? []) {
    const isChecked = release.areas.some(
      ({ id, label }) =>
        error === label + CHECKS_OPEN && points.some(({ area, code }) => area === id && CHECKS.includes(code)),
    );
    if (!isSaid(error) && !isChecked) add({ code: 'release-gate', message: error, action: nextStep(error) });
  }
}

/** Adds the last publication of this working state, if it broke off. */
function addStopped({ add, isSaid }: Collected, { working, progress }: ReviewWorkspace): void {
  if (!working || (progress?.phase !== 'failed' && progress?.phase !== 'interrupted')) return;
  const { id, digest, file, updated, recoverable } = progress;
  if (id !== working.id || (digest && digest !== working.digest)) return;
  const message = progress.message || 'Der letzte Veröffentlichungsversuch wurde unterbrochen.';
  if (isSaid(message)) return;
  const phase =
    progress.phase === 'failed' ? 'Veröffentlichung angehalten' : 'Unterbrochener Wechsel · Wiederaufnahme möglich';
  add({
    code: 'publication-failed',
    message,
    detail: [`Phase: ${phase}`, file && `Datei: ${file}`, updated && when(updated)].filter(Boolean).join(' · '),
    action: recoverable
      ? 'Den bereits freigegebenen Wechsel fortsetzen. Es wird kein neuer Vorgang gestartet.'
      : 'Fehler beheben lassen und den Veröffentlichungsstatus erneut prüfen.',
  });
}

/** Adds the last attempt from this page, if it was refused, or nobody knows how it went. */
function addFailure({ add, isSaid }: Collected, failure: ReleaseFailure): void {
  if (isSaid(failure.message)) return;
  const detail = `Letzte Antwort: ${failure.message} · ${when(failure.at)}`;
  if (failure.outcome === 'unknown') {
    add({
      code: 'publication-outcome-unknown',
      message: 'Veröffentlichungsstatus noch offen · Serverstatus wird automatisch geprüft.',
      detail,
      action: 'Es wird ausschließlich der vorhandene Servervorgang gelesen. Keine erneute Veröffentlichung auslösen.',
    });
  } else {
    const action = 'Die Ursache anhand des bestätigten Serverstatus prüfen.';
    add({ code: 'last-attempt', message: failure.message, detail, action });
  }
}

export function openPoints(workspace: ReviewWorkspace, failure: ReleaseFailure | undefined): Readiness {
  const { working, release } = workspace;
  const { ready = false, alreadyPublished = false, publicationState } = release;
  const collected = collectPoints();
  const { points, add } = collected;
  for (const blocker of release.blockers ?? []) add(reported(blocker));
  addAreas(collected, workspace);
  addErrors(collected, workspace);
  addStopped(collected, workspace);
  if (failure) addFailure(collected, failure);

  const isIdle = !ready && !alreadyPublished && !publicationState?.running;
  if (points.length === 0 && isIdle && !release.changed) {
    add({
      code: 'no-change',
      message: working
        ? 'Dieser Arbeitsstand enthält noch keine veröffentlichbaren Änderungen.'
        : 'Es ist noch kein vollständiger Arbeitsstand zur Freigabe vorbereitet.',
      action: 'Den nächsten vollständig geprüften Arbeitsstand abwarten.',
      severity: 'attention',
    });
  }
  const unconfirmed = points.length === 0 && isIdle ? UNCONFIRMED : undefined;
  return { points, unconfirmed };
}

const UNCONFIRMED: OpenPoint = {
  code: 'unconfirmed-gate',
  message: 'Der Server hat die Veröffentlichungsbereitschaft noch nicht bestätigt.',
  action: 'Ansicht neu laden und die Serverprüfung erneut abrufen.',
};

const isCheckOf = ({ id }: ReleaseArea, { area, item, code }: OpenPoint) =>
  area === id && (!item || CHECKS.includes(code));
