// The tour of the window: a small card beside each feature, which stays usable meanwhile. What is confirmed is kept.
import { html, nothing, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../page/kit/css-values.ts';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import {
  type AreaId,
  asConfirmed,
  confirmedFeatures,
  FEATURES,
  type FirstSteps,
  withPendingStep,
} from '../../../shared/tours/first-steps.ts';
import { type Area, GUEST, TOUR_AREAS } from './areas.ts';
import { openSpotlight, type Spotlight } from './spotlight.ts';
import { ownSteps } from './steps.ts';
import { isTourOpen, openTour, type Tour } from './tour-dialog.ts';

export type Preview = (pane: string) => () => void;

interface Page {
  readonly id: string;
  readonly title: Area['title'] | typeof GUEST.title;
  readonly tab: Area['tab'] | typeof GUEST.title;
  readonly features: Area['features'];
}
interface Place {
  readonly page: number;
  readonly feature: number;
}

const GUEST_PAGE: Page = { id: 'guest', title: GUEST.title, tab: GUEST.title, features: [] };

/** All areas, one of them, or what guests should know. */
const pagesFor = (which: string): readonly Page[] =>
  which === 'all' ? TOUR_AREAS : which === 'guest' ? [GUEST_PAGE] : TOUR_AREAS.filter(({ id }) => id === which);

function startAt(pages: readonly Page[], { position, complete }: FirstSteps): Place {
  const page = pages.findIndex(({ id }) => id === position?.area);
  const feature = position?.feature;
  const goesOn = page >= 0 && complete !== true && typeof feature === 'number' && pages[page]?.features[feature];
  return goesOn ? { page, feature } : { page: 0, feature: 0 };
}

export function openWalkthrough(which: string, preview: Preview): void {
  const pages = pagesFor(which);
  if (!pages.length || isTourOpen()) return;
  let confirmed = confirmedFeatures(ownSteps.read());
  let place = startAt(pages, ownSteps.read());
  let busy = false;
  let isTargetFound = true;
  let hidePane = () => {};
  let spotlight: Spotlight | undefined;

  const page = () => pages[place.page] as Page;
  const feature = () => page().features[place.feature];
  const confirmedIn = ({ id, features }: Page) => (features.length ? confirmed[id as AreaId].length : 0);
  const total = pages.reduce((sum, { features }) => sum + Math.max(1, features.length), 0);
  const position = () => ({ area: page().id, feature: feature() ? place.feature : null });
  const isLast = () => place.page === pages.length - 1 && place.feature >= page().features.length - 1;

  function revealPane(): void {
    hidePane();
    const shown = feature();
    hidePane = shown ? preview(shown.pane ?? page().id) : () => {};
  }
  function turnTo(next: Place): void {
    place = next;
    revealPane();
    isTargetFound = spotlight?.turnTo(feature()?.targets ?? []) ?? true;
    tour.redraw();
  }

  /** The next feature; after the last one, the first that was passed over. */
  function following(): Place | undefined {
    if (place.feature < page().features.length - 1) return { page: place.page, feature: place.feature + 1 };
    if (place.page < pages.length - 1) return { page: place.page + 1, feature: 0 };
    const left = pages.findIndex((each) => confirmedIn(each) < each.features.length);
    const open = [...Array(FEATURES).keys()].find((each) => !confirmed[pages[left]?.id as AreaId]?.includes(each));
    return left < 0 || open === undefined ? undefined : { page: left, feature: open };
  }

  async function confirm(): Promise<void> {
    if (busy) return;
    const before = confirmed;
    const step = feature() ? { program: 'workspace', step: `${page().id}:${place.feature}` } : undefined;
    if (step) {
      const id = page().id as AreaId;
      confirmed = { ...confirmed, [id]: [...new Set([...confirmed[id], place.feature])].sort() };
    }
    const [proposed, next] = [confirmed, following()];
    const at = next ? { area: pages[next.page]?.id ?? '', feature: next.feature } : position();
    // A feature isn't confirmed before that is stored.
    confirmed = before;
    busy = true;
    tour.redraw();
    const saved = await tour.save((now) => ({
      registrationSeen: true,
      ...asConfirmed(proposed, now),
      ...(step ? withPendingStep(now, step) : {}),
      position: at,
    }));
    busy = false;
    if (tour.signal.aborted) return;
    if (!saved) return tour.redraw();
    confirmed = proposed;
    void ownSteps.deliver();
    if (next) turnTo(next);
    else tour.close();
  }
  function back(): void {
    const before = pages[place.page - 1];
    if (place.feature > 0) turnTo({ page: place.page, feature: place.feature - 1 });
    else if (before) turnTo({ page: place.page - 1, feature: before.features.length - 1 });
  }

  const areas = (): TemplateResult => {
    const tab = (each: Page, at: number) => {
      const [title, words] = [t(each.title), t(each.tab)];
      const complete = each.features.length > 0 && confirmedIn(each) === each.features.length;
      const name = title.includes(words) ? title : `${words} · ${title}`;
      return html`<button type="button" aria-pressed=${at === place.page} ?disabled=${busy}
        aria-label=${complete ? t('{title} – vollständig bestätigt', { title: name }) : name}
        @click=${() => turnTo({ page: at, feature: 0 })}>${words}${complete ? icon('check', 's') : nothing}</button>`;
    };
    return html`<div class="lines" role="group" aria-label=${t('Bereich des Rundgangs')}>${pages.map(tab)}</div>`;
  };
  const numbers = (): TemplateResult => {
    const known = confirmed[page().id as AreaId];
    const tab = ({ title }: Area['features'][number], at: number) => {
      const complete = known.includes(at);
      const name = complete ? t('{title} – bestätigt', { title: t(title) }) : t(title);
      return html`<button type="button" aria-pressed=${at === place.feature} aria-label=${`${at + 1}. ${name}`} ?disabled=${busy}
        @click=${() => turnTo({ page: place.page, feature: at })}>${at + 1}${complete ? icon('check', 'xs') : nothing}</button>`;
    };
    return html`<div class="steps" role="group" aria-label=${t('Funktion auswählen')}>${page().features.map(tab)}</div>`;
  };
  function progress(): TemplateResult {
    const sum = pages.reduce((count, each) => count + confirmedIn(each), 0);
    const parts = [t('Bereich {index} / {total}', { index: place.page + 1, total: pages.length })];
    if (feature()) {
      parts.push(t('Funktion {index} / {total}', { index: place.feature + 1, total: page().features.length }));
      parts.push(t('{done} / {total} bestätigt', { done: sum, total }));
    }
    return html`<p class="note">${parts.join(' · ')}</p>
      <div class="progress" role="progressbar" aria-label=${t('Bestätigte Funktionen')} aria-valuemin="0" aria-valuemax=${total}
        aria-valuenow=${sum} aria-valuetext=${t('{done} von {total} Funktionen bestätigt', { done: sum, total })}
        ${cssValues({ at: `${(sum / total) * 100}%` })}></div>`;
  }

  const body = ({ trouble }: Tour): TemplateResult => {
    const shown = feature();
    return html`${shown ? html`<h3>${t(shown.title)}</h3><p>${t(shown.text)}</p>` : html`<p>${t(GUEST.text)}</p>`}
      ${shown && !isTargetFound ? html`<p class="note">${t('Dieser Bereich erscheint, sobald die zugehörigen Inhalte geladen sind.')}</p>` : nothing}
      <p class="note">${t('Du findest alle Rundgänge jederzeit unten links im Profil unter „Einführungen & Hilfe“.')}</p>${trouble}`;
  };
  const foot = ({ dismiss }: Tour): TemplateResult => html`
    <button type="button" class="btn line" ?disabled=${busy || (!place.page && !place.feature)} @click=${back}>${t('← Zurück')}</button>
    <button type="button" class="btn main" ?disabled=${busy} @click=${confirm}>${busy ? t('Wird gespeichert …') : isLast() ? t('Verstanden ✓') : t('Weiter →')}</button>
    <span class="later"><button type="button" class="btn quiet" title=${t('Fortschritt behalten und später über dein Profil fortsetzen')}
      ?disabled=${busy} @click=${() => dismiss(true)}>${t('Später fortsetzen')}</button>
    <button type="button" class="btn quiet" title=${t('Einführung beenden')} ?disabled=${busy} @click=${() => dismiss()}>${t('Beenden')}</button></span>`;

  const tour = openTour({
    id: 'workspace-walkthrough',
    className: 'walkthrough',
    card: true,
    heading: () => t(page().title),
    intro: () => html`${progress()}${areas()}${feature() ? numbers() : nothing}`,
    body,
    foot,
    position,
  });
  const { element, signal } = tour;
  const look = (now: boolean) => {
    isTargetFound = now;
    // A window that has become narrow has its panes elsewhere.
    if (!isTargetFound) revealPane();
    tour.redraw();
  };
  spotlight = openSpotlight(element, look, signal);
  signal.addEventListener('abort', () => hidePane());
  turnTo(place);

  document.addEventListener(
    'keydown',
    (event) => {
      // Escape first closes what is open above the card.
      if (event.key !== 'Escape' || document.querySelector('dialog:modal, [popover=auto]:popover-open')) return;
      event.preventDefault();
      void tour.dismiss();
    },
    { signal },
  );
  // This begins a moment later, so that the press which opened the tour doesn't end it, nor does the rest of a double click.
  setTimeout(() =>
    document.addEventListener(
      'mousedown',
      ({ target, detail }) => void (detail > 1 || element.contains(target as Node) || tour.dismiss()),
      { capture: true, signal },
    ),
  );
}
