// The first four pages about Tivora. After the last one, guests find the registration.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import { WELCOME_STEPS, welcomePages, withPendingStep } from '../../../shared/tours/first-steps.ts';
import { openAccount } from '../account/account-dialog.ts';
import { onState } from '../ground/state.ts';
import { GUEST } from './areas.ts';
import { ownSteps } from './steps.ts';
import { isGuest, isTourOpen, openTour, type Tour } from './tour-dialog.ts';

const PAGES = [
  GUEST,
  {
    title: 'Deine Seite. Deine Leute.',
    text: 'Im Second Layer findest du Gedanken, Beiträge und Bewertungen. Der Webseiten-Chat bringt Menschen auf derselben öffentlichen Seite zusammen. Als Gast kannst du erste Schritte machen.',
  },
  {
    title: 'Ein Konto macht es persönlich.',
    text: 'Ein Konto sichert Favoriten, Profil und Fortschritt und verbindet deine Anmeldung auf PC und Web. Den Rundgang durch die vier Bereiche kannst du jederzeit öffnen.',
  },
  {
    title: 'Du entscheidest, was sichtbar ist.',
    text: 'Kontodaten werden durch die Anmeldung nicht öffentlich. Sichtbarkeit bestimmst du im Profil.',
  },
] as const;
const LAST = PAGES.length - 1;

export function openWelcome(): void {
  if (isTourOpen() || document.querySelector('dialog[open]')) return;
  let seenPages = welcomePages(ownSteps.read());
  let at = 0;
  let busy = false;

  function turnTo(page: number): void {
    at = page;
    tour.redraw();
  }
  /** Stores a change. Tells whether that worked, and the tour still stands. */
  async function save(change: Parameters<Tour['save']>[0]): Promise<boolean> {
    busy = true;
    tour.redraw();
    const saved = await tour.save(change);
    busy = false;
    tour.redraw();
    return saved;
  }

  async function next(): Promise<void> {
    if (busy) return;
    const step = WELCOME_STEPS[at] ?? '';
    const pages = [...new Set([...seenPages, at])].sort();
    const saved = await save((now) => ({
      ...withPendingStep(now, { program: 'onboarding', step }),
      registrationSteps: pages,
      registrationSeen: at === LAST || now.registrationSeen === true,
    }));
    if (!saved) return;
    void ownSteps.deliver();
    seenPages = pages;
    if (at < LAST) return turnTo(at + 1);
    tour.close();
    if (isGuest()) await guideToAccount();
  }
  const leaveFor = (what: () => unknown) => async () => {
    if (busy || !(await save(() => ({ registrationSeen: true, registrationSteps: seenPages })))) return;
    tour.close();
    what();
  };
  const openPage = leaveFor(() => document.getElementById('page-address')?.focus());
  const signIn = leaveFor(() => openAccount());

  const number = ({ title }: (typeof PAGES)[number], page: number) => {
    const known = seenPages.includes(page);
    const name = known ? t('{title} – bestätigt', { title: t(title) }) : t(title);
    return html`<button type="button" aria-pressed=${page === at} aria-label=${`${page + 1}. ${name}`} ?disabled=${busy}
      @click=${() => turnTo(page)}>${page + 1}${known ? icon('check', 'xs') : nothing}</button>`;
  };
  const nextWords = () => {
    if (busy) return t('Wird gespeichert …');
    if (at < LAST) return t('Weiter');
    return isGuest() ? t('Kostenloses Konto erstellen') : t('Verstanden ✓');
  };
  function body({ trouble }: Tour): TemplateResult {
    const { title, text } = PAGES[at] ?? GUEST;
    return html`<h3>${t(title)}</h3><p>${t(text)}</p>
      <p class="note">${t('Du findest alle Rundgänge jederzeit unten links im Profil unter „Einführungen & Hilfe“.')}</p>${trouble}`;
  }
  const foot = ({ dismiss }: Tour): TemplateResult => html`
    <button type="button" class="btn line" ?disabled=${busy || at === 0} @click=${() => turnTo(at - 1)}>${t('Zurück')}</button>
    <button type="button" class="btn main" ?disabled=${busy} @click=${next}>${nextWords()}</button>
    ${
      isGuest()
        ? html`<span class="ways"><button type="button" class="btn quiet" ?disabled=${busy} @click=${openPage}>${t('Als Gast eine Seite öffnen')}</button>
            <button type="button" class="btn quiet" ?disabled=${busy} @click=${signIn}>${t('Ich habe bereits ein Konto')}</button></span>`
        : nothing
    }
    <span class="later"><button type="button" class="btn quiet" ?disabled=${busy} @click=${() => dismiss(true)}>${t('Später fortsetzen')}</button>
    <button type="button" class="btn quiet" ?disabled=${busy} @click=${() => dismiss()}>${t('Beenden')}</button></span>`;

  const tour = openTour({
    id: 'registration-tour',
    className: 'welcome-tour',
    heading: () => t('Willkommen bei Tivora'),
    intro:
      () => html`<p class="note">${t('Willkommen · {index} von {total}', { index: at + 1, total: PAGES.length })}</p>
      <div class="steps" role="group" aria-label=${t('Einführungsschritte')}>${PAGES.map(number)}</div>`,
    body,
    foot,
  });
  const asGuest = isGuest();
  onState(() => asGuest && !isGuest() && tour.close(), tour.signal);
}

/** Opens the registration, and says above its fields what comes next. */
async function guideToAccount(): Promise<void> {
  await openAccount('register');
  const form = document.querySelector('#account-form:not([hidden]) .body');
  const dialog = form?.closest('dialog');
  if (!form || !dialog?.open) return;
  const hint = document.createElement('div');
  hint.className = 'account-guide';
  const end = document.createElement('button');
  end.type = 'button';
  end.className = 'btn small quiet';
  end.textContent = t('Einführung beenden');
  end.addEventListener('click', () => {
    void ownSteps.write({ dismissed: true });
    hint.remove();
  });
  const [name, steps] = [document.createElement('strong'), document.createElement('p')];
  name.textContent = t('Dein Konto in drei Schritten');
  steps.textContent = [
    t(
      '1. Wähle Benutzernamen und E-Mail-Adresse. 2. Wähle deine Anmeldemethode. 3. Bestätige deine E-Mail mit dem zugesandten Code.',
    ),
    t('Alle drei gehst du auf der Kontoseite, die sich in deinem Browser öffnet.'),
  ].join(' ');
  hint.append(name, end, steps);
  form.prepend(hint);
  dialog.addEventListener('close', () => hint.remove(), { once: true });
}
