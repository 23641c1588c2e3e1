// The account dialogue of the member who is signed in: who they are, what they can do, and the way out.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { AskAddresses } from '../../../page/account/address-suggestions.ts';
import { appealButton } from '../../../page/account/appeal-dialog.ts';
import { createPersonalForm } from '../../../page/account/personal-form.ts';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { keepTyped } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { createSending } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { openMembership } from '../../../page/membership/open.ts';
import { t } from '../../../page/texts.ts';
import type { AccountRecord } from '../../../shared/account/account-record.ts';
import type { SavedLogin } from '../../../shared/account/account-requests.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askManage, askSignIn, done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { openProfile } from '../ground/dialogues.ts';
import { showTalks } from '../ground/show-talks.ts';
import { appState, onState } from '../ground/state.ts';
import { openControlRoom } from '../moderation/control-room.ts';
import { moderationRights } from '../moderation/rights.ts';
import { openAccountSecurity } from './account-security.ts';
import { openAppeal } from './appeal.ts';
import { companyHint, institutionPanel } from './institution-panel.ts';
import { signOut } from './sign-out.ts';

export interface YourAccountWishes {
  readonly account: AccountRecord;
  readonly saved: SavedLogin | undefined;
  /** The server doesn't know the sign-in any more. */
  signInAgain(email: string | undefined): void;
  /** The member has gone to the settings in the browser, and may come back with another address. */
  wentToSettings(): void;
}

export function openYourAccount({ account, saved, signInAgain, wentToSettings }: YourAccountWishes): void {
  const element = document.getElementById('account-dialog') as HTMLDialogElement;
  let dialog: OpenDialog | undefined;
  let hasSaved = saved?.saved === true;
  const redraw = () => dialog?.redraw();
  const sending = createSending({
    element: () => element,
    redraw,
    meanwhile: t('Bitte warten …'),
    gone: () => dialog?.signal.aborted === true,
  });
  let personal: (() => TemplateResult) | undefined;
  const ownData = ({ signal }: OpenDialog) => {
    personal ??= createPersonalForm({ ask: askManage, addresses: askSignIn as AskAddresses, redraw, signal });
    return personal();
  };

  const forget = () =>
    sending.run(async () => {
      await done(request('forget-saved-login'));
      hasSaved = false;
      sending.say(t('Gespeichertes Passwort auf diesem Computer entfernt.'));
      return { ok: true };
    });
  const leave = () =>
    sending.run(async () => {
      await signOut();
      dialog?.close();
      return { ok: true };
    });
  const showProfile = () => {
    dialog?.close();
    void openProfile({ self: true });
  };
  const openSecurity = () =>
    sending.run(async () => {
      await openAccountSecurity();
      wentToSettings();
      sending.say(t('Die Einstellungen sind im Browser geöffnet. Verwende dort dasselbe Tivora-Konto.'));
      return { ok: true };
    });

  const administer = () =>
    sending.run(async () => {
      await openControlRoom();
      dialog?.close();
      return { ok: true };
    });

  function openTalks(): void {
    dialog?.close();
    showTalks();
  }

  // The focus begins here, because the dialogue's first button signs out: a key pressed too fast only opens a form.
  const row = (sign: string, text: string, run: () => unknown, leads: 'shut' | 'ext' | '' = 'shut') =>
    html`<button type="button" class="go-row" ?autofocus=${leads !== ''} @click=${run}>${icon(sign)}<span>${text}</span>${leads ? icon(leads, 's') : nothing}</button>`;

  dialog = openDialog({
    into: 'account-dialog',
    className: 'your-account',
    above: t('DEIN TIVORA-KONTO'),
    heading: t('Dein Konto'),
    body: (opened) => html`${who(appState()?.account ?? account, { openTalks, leave })}
      <div class="doings">
        ${moderationRights().administration ? row('gear', t('Administrative Funktionen'), administer) : nothing}
        ${row('person', t('Mein öffentliches Profil bearbeiten'), showProfile)}
        ${row('lock', t('Anmeldung & Sicherheit'), openSecurity, 'ext')}
        ${hasSaved ? row('key', t('Gespeichertes Passwort auf diesem Computer entfernen'), forget, '') : nothing}
        ${institutionPanel(appState()?.account ?? account)}
        ${row('seal', t('Verifizierte Mitgliedschaft'), () => openMembership())}
      </div>
      ${ownData(opened)} ${companyHint(appState()?.account ?? account)} ${statusLine(sending.status)}`,
  });
  keepTyped(dialog);
  onState(redraw, dialog.signal);
  void refresh(dialog.signal);

  /** Asks quietly whether the sign-in still holds: nobody has to wait for that before they sign out. */
  async function refresh(signal: AbortSignal): Promise<void> {
    const { connected, paused, chatDisabled } = appState() ?? {};
    // Anyone who has switched the chats off may be connected all the same.
    if (!connected && !paused && !chatDisabled) return;
    try {
      await askManage('me', {});
    } catch (error) {
      if (signal.aborted) return;
      if (error instanceof UserError && error.status === 401) {
        dialog?.close();
        signInAgain(account.email);
      } else sending.say(failureText(error), 'bad');
    }
  }
}

function who(
  { username, email, session }: AccountRecord,
  { openTalks, leave }: Readonly<Record<'openTalks' | 'leave', () => unknown>>,
): TemplateResult {
  return html`<section class="who">
    <p id="account-identity"><b>${username}</b>${email ? ` · ${email}` : nothing}</p>
    <p class="note">${howLong(session)}</p>
    <p class="note">${t('Dein Benutzername ist öffentlich. E-Mail-Adresse, Name und Anschrift bleiben privat.')}</p>
    <div class="acts"><button type="button" class="btn line" @click=${openTalks}>${t('Persönliche & Gruppenchats')}</button>
      <button type="button" id="account-logout" class="btn line" @click=${leave}>${t('Abmelden')}</button>
      ${appealButton(openAppeal)}</div>
  </section>`;
}

function howLong(session: AccountRecord['session']): string {
  if (session?.preview) {
    return t('Diese geschützte Vorschau verwendet weiterhin eine zeitlich begrenzte Testanmeldung.');
  }
  if (session?.untilLogout === false) {
    const days = session.lifetimeDays ?? 0;
    return t('Der Betreiber begrenzt Anmeldungen auf {days} Tage. Du kannst dich jederzeit selbst abmelden.', { days });
  }
  return t(
    'Deine Anmeldung bleibt auch nach dem Schließen von Tivora oder des Browsers bestehen, bis du dich abmeldest. Gelöschte Browserdaten, private Fenster oder eine Sicherheitsabmeldung können eine erneute Anmeldung nötig machen.',
  );
}
