// Marks what stands in a page when nothing newer comes. No value is taken away, and no word speaks of an outage.
import { html, type TemplateResult } from 'lit-html';
import { liveModel } from '../../../../shared/console/live-model.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { host } from '../host.ts';
import { cockpitsIn } from './cockpit.ts';

const LOOK = 15_000;
const HOLDS = 180_000;
const SIGNED_OUT = 401;

const NOTE = 'observability-transport-note';

/** A sentence about this very moment, and what stands in its place while nothing newer comes. */
export const untilStale = (sentence: string, later: string): TemplateResult =>
  html`<span class="of-now">${sentence}</span><span class="of-before">${later}</span>`;

export function markStale(place: ParentNode, reason: string): void {
  for (const cockpit of cockpitsIn(place)) cockpit.stale(reason);
}

/** Looks at the age of all cockpits, from one timer for the whole page. */
export function watchAge(): void {
  setInterval(() => {
    if (document.hidden) return;
    for (const cockpit of cockpitsIn(document)) {
      // A clock that was set back would make it seem new for as long.
      if (Math.abs(Date.now() - cockpit.updatedAt) > HOLDS)
        cockpit.stale('Letzte Aktualisierung älter als drei Minuten');
    }
  }, LOOK);
}

/** Lets the cockpit follow an answer that isn't drawn, since somebody types or reads. */
export function followAnswer(place: ParentNode, page: string, reply: unknown): void {
  const model = liveModel(page, reply, undefined, host.preview);
  if (model.rows.length > 0) for (const cockpit of cockpitsIn(place)) cockpit.update(model);
}

type Failure = { readonly status?: unknown; readonly message?: unknown } | null | undefined;

export const reasonOf = (error: unknown): string =>
  (error as Failure)?.status === SIGNED_OUT ? 'Anmeldung nicht bestätigt' : 'Verwaltungsabruf unterbrochen';

export function transportFailure(place: Element, error: unknown): void {
  const { status, message } = (error as Failure) ?? {};
  const reason = reasonOf(error);
  markStale(place, reason);
  const explanation = `${reason}. Letzte angezeigte Dienstwerte konnten nicht erneuert werden. Das ist kein Nachweis eines Gesamtausfalls.`;
  for (const link of place.querySelectorAll<SVGElement>('.topology .link')) {
    link.dataset.health = 'attention';
    link.dataset.adminHelp = link.ariaLabel = explanation;
  }
  let note = place.querySelector(`:scope > .${NOTE}`);
  if (!note) {
    note = document.createElement('p');
    note.className = `${NOTE} note`;
    place.prepend(note);
  }
  // A technical message would help nobody who reads this.
  const isTold = error instanceof UserError || status !== undefined || !(error instanceof Error);
  const told = (isTold && String(message ?? '').replace(/[.\s]+$/, '')) || 'Keine aktuelle Antwort';
  const text = `${reason}: ${told}. Die letzten bestätigten Werte bleiben sichtbar; erneuter Abruf folgt. Kein Gesamtausfall bestätigt.`;
  if (note.textContent !== text) note.textContent = text;
}

export const isCurrentAgain = (place: Element): void => place.querySelector(`:scope > .${NOTE}`)?.remove();
