// The app opened this page so that somebody signs it in. Anybody could have sent the link: the page says what will
// happen, and who was signed in here before has to press a button.
import { html, nothing, type TemplateResult } from 'lit-html';
import { failureText } from '../../page/kit/failure.ts';
import { type Status, statusLine } from '../../page/kit/status.ts';
import { t, tAny } from '../../page/texts.ts';
import { isRequestId } from '../../shared/account/account-limits.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { APP_SIGNED_IN } from '../../shared/account/hand-off-actions.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { isUnanswered, type UserError } from '../../shared/user-error.ts';
import { type Ask, ask } from './ask.ts';

export interface HandOff {
  /** Stands above the sign-in form. */
  warning(): TemplateResult;
  /** Stands above the account that is signed in. */
  offer(user: AccountRecord): TemplateResult;
  approve(): Promise<void>;
  /** The app heard nothing of the sign-in: whoever is here goes on from here. */
  readonly failed: boolean;
}

const POLL_INTERVAL = 1000;
/** How many answers may be lost in a row. */
const MOST_LOST = 10;
const SILENT = 'Die Tivora-App antwortet nicht. Öffne sie und melde dich dort an.' satisfies Text;
/**
 * The server's answer about a request that is over, with the reason: anyone who registers first may take longer than an
 * app waits.
 */
const OVER = 410;
/**
 * The server's answer once this page's sign-in has ended: where an account may have only so many, the app's took its
 * place.
 */
const ENDED = 401;

/**
 * Gives nothing where no app waits. `stays` is asked once the app may sign in: whether somebody is still signed in
 * here.
 */
export function handOffIn(
  address: URL,
  askHere: Ask,
  redraw: () => void,
  stays: () => Promise<boolean>,
): HandOff | undefined {
  const requestId = address.searchParams.get('desktop');
  if (!isRequestId(requestId)) return undefined;
  let state: 'open' | 'busy' | 'done' = 'open';
  let status: Status = { text: '' };

  /**
   * Whether the app has come for its sign-in. An app that has just gone on to another one, or ended, looks like one
   * that waits: it never comes. A bad line tells nothing of that.
   */
  async function hasCome(): Promise<boolean> {
    for (let lost = 0; lost < MOST_LOST; lost++) {
      await new Promise((done) => setTimeout(done, POLL_INTERVAL));
      try {
        if (!(await ask('desktop-approve', { requestId: requestId as string })).awaited) return false;
        lost = -1;
      } catch (error) {
        const { status } = error as UserError;
        if (!isUnanswered(error)) return status === OVER || status === ENDED;
      }
    }
    return false;
  }

  async function approve(): Promise<void> {
    if (state !== 'open') return;
    state = 'busy';
    status = { text: t('Bitte warten …') };
    redraw();
    try {
      let problem = await askHere('desktop-approve', { requestId: requestId as string }).then(
        ({ awaited }) => (awaited ? '' : SILENT),
        (error: UserError) => (error.status === OVER ? error.message : Promise.reject(error)),
      );
      // Pressed again after a lost answer, or in another tab.
      if (problem === APP_SIGNED_IN) problem = '';
      state = 'done';
      // Loaded anew, the page has no app to sign in any more.
      address.searchParams.delete('desktop');
      history.replaceState(null, '', address);
      if (!problem && (await stays()) && !(await hasCome())) problem = SILENT;
      status = problem ? { text: tAny(problem), tone: 'bad' } : { text: t(APP_SIGNED_IN) };
    } catch (error) {
      state = 'open';
      status = { text: failureText(error), tone: 'bad' };
    }
    redraw();
  }
  const stranger = () =>
    t(
      'Hat dir jemand anders diesen Link geschickt? Dann schließe die Seite: Sonst wird sein Gerät mit deinem Konto angemeldet.',
    );

  return {
    approve,
    get failed() {
      return status.tone === 'bad';
    },
    warning: () =>
      html`<p class="note">${t('Hier meldest du auch die Tivora-App auf deinem eigenen Computer an.')} ${stranger()}</p>`,
    offer: (user) => html`<section id="account-connect" class="connect">
      ${
        state === 'done'
          ? nothing
          : html`<h2>${t('Die Tivora-App auf deinem Computer anmelden?')}</h2><p>${stranger()}</p>
            <button type="button" id="account-connect-app" class="btn main" aria-disabled=${state === 'busy' || nothing}
              @click=${approve}>${t('App mit dem Konto {name} anmelden', { name: user.username })}</button>`
      }${statusLine(status)}</section>`,
  };
}
