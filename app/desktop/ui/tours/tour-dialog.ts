// The frame of a tour: one at a time, for one person. It closes only once it is stored where they stopped.
import { html, render } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { giveTextCursorBack } from '../../../page/kit/text-cursor.ts';
import { t } from '../../../page/texts.ts';
import type { FirstSteps } from '../../../shared/tours/first-steps.ts';
import { appState, onState } from '../ground/state.ts';
import { ownSteps } from './steps.ts';

export interface Tour {
  readonly element: HTMLDialogElement;
  /** Ends with the tour. */
  readonly signal: AbortSignal;
  /** Says that the last write went wrong, and that the tour therefore stays where it is. */
  readonly trouble: unknown;
  redraw(): void;
  /** False when nothing was stored, or for somebody else. */
  save(change: (now: FirstSteps) => FirstSteps): Promise<boolean>;
  /** Stores where the tour stands, and closes it: for good, or to go on later. */
  dismiss(deferred?: boolean): Promise<void>;
  /** Closes the tour without storing anything. */
  close(): void;
}

export interface TourContent {
  readonly id: string;
  readonly className: string;
  /** A card lies beside what it explains; everything else covers the page. */
  readonly card?: boolean;
  heading(): string;
  /** Below the heading. */
  intro?(): unknown;
  body(tour: Tour): unknown;
  foot?(tour: Tour): unknown;
  /** What is stored when it ends early. */
  position?(): FirstSteps['position'];
}

let currentTour: Tour | undefined;
let failed = false;
ownSteps.wrote = (ok) => {
  failed = !ok;
  currentTour?.redraw();
};

export const isTourOpen = (): boolean => currentTour !== undefined;

export function openTour({ id, className, card, heading, intro, body, foot, position }: TourContent): Tour {
  const element = document.createElement('dialog');
  const ended = new AbortController();
  const { signal } = ended;
  const { owner } = ownSteps;
  let dismissing = false;
  failed = false;
  element.id = id;
  element.className = `dialog tour ${className}`;
  element.setAttribute('aria-labelledby', `${id}-title`);

  const tour: Tour = {
    element,
    signal,
    get trouble() {
      const text = t('Dein Fortschritt konnte noch nicht gespeichert werden. Bitte erneut versuchen.');
      return failed ? statusLine({ text, tone: 'bad' }) : '';
    },
    redraw() {
      if (signal.aborted) return;
      const name = t('Einführung schließen');
      render(
        // A card lies on the page: its head must not be taken for the page's.
        html`<header role="none"><h2 id="${id}-title">${heading()}</h2>${intro?.()}</header>
          <div class="rest"><div class="body" aria-live="polite">${body(tour)}</div>${foot ? html`<footer role="none">${foot(tour)}</footer>` : ''}</div>
          <button type="button" class="btn icon x" title=${name} aria-label=${name} @click=${() => tour.dismiss()}>${icon('close')}</button>`,
        element,
      );
    },
    save: async (change) => (await ownSteps.write(change)) && ownSteps.owner === owner && !signal.aborted,
    async dismiss(deferred = false) {
      if (dismissing) return;
      dismissing = true;
      const at = position?.();
      const last = { dismissed: !deferred, deferred, registrationSeen: true, ...(at ? { position: at } : {}) };
      if (await ownSteps.write(last)) tour.close();
      dismissing = false;
    },
    close() {
      element.close();
      end();
    },
  };
  function end(): void {
    if (signal.aborted) return;
    ended.abort();
    element.remove();
    currentTour = undefined;
    giveTextCursorBack();
  }

  currentTour = tour;
  // Escape, or a click beside the tour, wants to close it.
  element.addEventListener('cancel', (event) => {
    event.preventDefault();
    void tour.dismiss();
  });
  element.addEventListener('close', end);
  onState(({ profileKey }) => profileKey !== owner && tour.close(), signal);
  document.body.append(element);
  tour.redraw();
  if (card) element.show();
  else element.showModal();
  element.querySelector<HTMLElement>('.main')?.focus();
  return tour;
}

export const isGuest = (): boolean => !appState()?.account;
