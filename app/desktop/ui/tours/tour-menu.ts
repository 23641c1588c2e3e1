// All tours, and how far one has come in them.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { ALL_FEATURES, confirmedFeatures, countOf, FEATURES } from '../../../shared/tours/first-steps.ts';
import { GUEST, TOUR_AREAS } from './areas.ts';
import { ownSteps } from './steps.ts';
import { isTourOpen, openTour, type Tour } from './tour-dialog.ts';

export interface TourChoices {
  welcome(): unknown;
  walkthrough(which: string): unknown;
}

export function openTourMenu({ welcome, walkthrough }: TourChoices): void {
  if (isTourOpen()) return;
  const confirmed = confirmedFeatures(ownSteps.read());
  const confirmedCount = countOf(confirmed);

  function body({ close, trouble }: Tour): TemplateResult {
    const row = (name: string, open: () => unknown, complete = false) => {
      const choose = () => {
        close();
        open();
      };
      return html`<li><button type="button" @click=${choose}>${name}${complete ? icon('check', 's') : ''}${icon('shut', 's')}</button></li>`;
    };
    return html`<ul>
        ${row(t('Erste Schritte · Onboarding'), welcome)}
        ${row(confirmedCount > 0 && confirmedCount < ALL_FEATURES ? t('Rundgang fortsetzen') : t('Alle vier Bereiche'), () => walkthrough('all'))}
        ${row(t(GUEST.title), () => walkthrough('guest'))}
        ${TOUR_AREAS.map(({ id, title }) => row(t(title), () => walkthrough(id), confirmed[id].length === FEATURES))}
      </ul>${trouble}`;
  }
  openTour({
    id: 'tour-replay-menu',
    className: 'tour-menu',
    heading: () => t('Dein Tivora-Rundgang'),
    intro:
      () => html`<p class="note">${t('{done} von {total} Funktionen bestätigt', { done: confirmedCount, total: ALL_FEATURES })}.
      ${
        confirmedCount === ALL_FEATURES
          ? t('Alles geschafft! Du kannst jeden Bereich erneut ansehen.')
          : t('Du entscheidest, welchen Bereich du fortsetzen oder erneut ansehen möchtest.')
      }</p>`,
    body,
  });
}
