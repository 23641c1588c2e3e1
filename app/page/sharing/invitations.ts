// "Freunde einladen": by one's own link, and by mail to people who have agreed to it.
//   write → review → sent; what was typed stays until the mails are on their way
import { html, nothing, type TemplateResult } from 'lit-html';
import { invitationText, JOIN_PAGE, ourWords } from '../../shared/account/invitation-text.ts';
import { isMailAddress, splitAddresses } from '../../shared/account/mail-addresses.ts';
import { mailLinkIn } from '../../shared/addresses/links-in-mail.ts';
import type { Language } from '../../shared/texts/language.ts';
import { UserError } from '../../shared/user-error.ts';
import { type OpenDialog, openDialog } from '../kit/dialog.ts';
import { keepTyped } from '../kit/form.ts';
import { sendingIn } from '../kit/sending.ts';
import { statusLine } from '../kit/status.ts';
import { newId } from '../new-id.ts';
import { locale, t } from '../texts.ts';
import { createContactChoice, MOST_RECIPIENTS } from './contact-choice.ts';
import type { FindApp } from './handing-over.ts';
import { lastInvitation, rememberInvitation } from './last-invitation.ts';
import { createShareOptions } from './share-options.ts';

export const joinTitle = (): string => t('Tivora · Gespräche zu jeder Seite');

export interface Invitation {
  readonly recipients: readonly string[];
  readonly message: string;
  readonly consent: boolean;
  /** The sender's language: the mail says what the preview shows. */
  readonly language: Language;
  /** Stays the same for each attempt to send the same invitation. */
  readonly requestId: string;
}

interface Answer {
  readonly ok: boolean;
  readonly error?: string;
}
type InvitationResult = Answer & Partial<Record<'accepted' | 'pending' | 'skipped' | 'failed', number>>;

export interface InvitationParts {
  readonly authenticated: boolean;
  /** The user's name, which stands in the mail. */
  readonly from: string;
  send(invitation: Invitation): Promise<Answer>;
  login(): unknown;
  status?(invitation: Pick<Invitation, 'requestId'>): Promise<InvitationResult>;
}

interface ContactPicker {
  select(properties: string[], options: { multiple: boolean }): Promise<readonly { readonly email?: string[] }[]>;
}
const contactPicker = () =>
  isSecureContext && window.top === window
    ? (navigator as unknown as { readonly contacts?: ContactPicker }).contacts
    : undefined;

/** Among a hundred addresses, the one that is none gets selected. */
function toWrong(field: HTMLTextAreaElement): void {
  field.focus();
  const wrong = [...field.value.matchAll(/[^\s,;]+/g)].find(([each]) => !isMailAddress(each));
  if (wrong) field.setSelectionRange(wrong.index, wrong.index + wrong[0].length);
}

export function openInvitations(app: FindApp, parts: InvitationParts): OpenDialog {
  const options = createShareOptions(app, JOIN_PAGE, joinTitle());
  const { authenticated, status } = parts;
  const lastRequestId = authenticated && status ? lastInvitation() : undefined;
  let step: 'write' | 'review' | 'sent' = 'write';
  let reviewed: Invitation | undefined;

  const sending = sendingIn(() => dialog, {
    async send(data) {
      const message = String(data.get('message') ?? '').trim();
      const link = mailLinkIn(message);
      if (link) {
        const field = dialog.element.querySelector('[name=message]') as HTMLTextAreaElement;
        const start = field.value.indexOf(link);
        field.setSelectionRange(start, start + link.length);
        const error = t('Bitte schreib ohne Link: Der Weg zu Tivora steht schon in der E-Mail.');
        return { ok: false, error, field: 'message' };
      }
      review(message);
      return undefined;
    },
    // The button that sends them has rested until now.
    done: () => step === 'review' && dialog.element.querySelector<HTMLElement>('footer .btn.main')?.focus(),
  });
  const contacts = createContactChoice(
    () => dialog.redraw(),
    (chosen) => {
      const all = [...new Set([...splitAddresses(recipients().value), ...chosen])];
      if (all.length > MOST_RECIPIENTS) {
        sending.say(t('Bitte höchstens 250 Adressen auswählen.'), 'bad');
        return false;
      }
      recipients().value = all.join('\n');
      recipients().dispatchEvent(new Event('input', { bubbles: true }));
      sending.say(t('Auswahl übernommen. Bitte prüfe die Empfänger.'));
      return true;
    },
  );
  const recipients = () => dialog.element.querySelector('[name=recipients]') as HTMLTextAreaElement;

  function review(message: string): void {
    const wanted = { recipients: splitAddresses(recipients().value), message, consent: true, language: locale() };
    const { requestId = '', ...before } = reviewed ?? {};
    const same = JSON.stringify(before) === JSON.stringify(wanted);
    reviewed = { ...wanted, requestId: same ? requestId : newId() };
    go('review');
  }
  const go = (next: typeof step) => {
    step = next;
    dialog.redraw();
  };

  async function hand(invitation: Invitation): Promise<Answer> {
    sending.say(t('Einladungen werden übergeben …'));
    rememberInvitation(invitation.requestId);
    const answer = await parts.send(invitation);
    if (!answer.ok) return answer;
    delete dialog.element.dataset.explicitClose;
    step = 'sent';
    sending.say(t('Fertig. Du kannst dieses Fenster schließen.'));
    return answer;
  }

  function submit(event: SubmitEvent): void {
    if (step === 'write') {
      const typed = splitAddresses(recipients().value);
      if (typed.length > 0 && typed.length <= MOST_RECIPIENTS && typed.every(isMailAddress)) {
        void sending.submit(event);
        return;
      }
      toWrong(recipients());
      sending.say(t('Bitte 1 bis 250 gültige E-Mail-Adressen eingeben.'), 'bad');
    } else if (step === 'review' && reviewed) {
      const invitation = reviewed;
      void sending.run(() => hand(invitation), { repeats: true });
    }
    event.preventDefault();
  }

  /** Asks how the mails of a sending fared. */
  const ask = (requestId: string, describe: (fate: InvitationResult) => string, refused = '', unreachable = '') =>
    sending.run(async () => {
      const fate = await status?.({ requestId }).catch((error) => {
        throw unreachable ? UserError.of(unreachable, { cause: error }) : error;
      });
      if (!fate?.ok) return { ok: false, error: refused || fate?.error };
      sending.say(describe(fate));
      return fate;
    });
  const askLast = (requestId: string) =>
    ask(
      requestId,
      ({ accepted = 0, pending = 0, skipped = 0 }) =>
        t('{accepted} übergeben · {pending} ausstehend · {skipped} übersprungen', { accepted, pending, skipped }),
      t('Dieser Versand gehört nicht zu dieser Anmeldung.'),
      t('Status gerade nicht erreichbar. Bitte erneut versuchen.'),
    );
  const askThis = (requestId: string) =>
    ask(requestId, ({ accepted = 0, pending = 0, skipped = 0, failed = 0 }) => {
      const fate = t(
        '{accepted} an den Mailserver übergeben · {pending} ausstehend · {skipped} bereits berücksichtigt',
        { accepted, pending, skipped },
      );
      return failed > 0
        ? `${fate} · ${t('{failed} nicht bestätigt. Bitte den Support kontaktieren.', { failed })}`
        : fate;
    });

  async function fromFile({ target }: Event): Promise<void> {
    const input = target as HTMLInputElement;
    const [file] = input.files ?? [];
    if (file) await contacts.read(file).catch(({ message }: Error) => sending.say(message, 'bad'));
    input.value = '';
  }
  async function fromDevice(picker: ContactPicker): Promise<void> {
    try {
      const picked = await picker.select(['email'], { multiple: true });
      contacts.offer(picked.flatMap(({ email = [] }) => email));
    } catch {
      sending.say(t('Kontaktauswahl abgebrochen oder nicht verfügbar.'), 'bad');
    }
  }

  function writing(): TemplateResult {
    const picker = contactPicker();
    const file = () => dialog.element.querySelector<HTMLInputElement>('input[type=file]')?.click();
    return html`<div class="write" ?hidden=${step !== 'write'}>
      ${lastRequestId ? html`<button type="button" class="btn small line" @click=${() => askLast(lastRequestId)}>${t('Letzten Versandstatus wieder öffnen')}</button>` : nothing}
      <label class="field"><span>${t('E-Mail-Adressen deiner Freunde')}</span><textarea class="input" name="recipients" rows="3" maxlength="65000"
        required autofocus autocomplete="off" spellcheck="false" placeholder="jo@post.example, ada@post.example"></textarea></label>
      <p class="note">${t('Bis zu 250 auf einmal, getrennt durch Komma, Semikolon oder Zeilenumbruch. Insgesamt 500 Empfänger pro Tag. Jede Person erhält eine eigene E-Mail.')}</p>
      <div class="row"><button type="button" class="btn small line" @click=${file}>${t('Kontakte aus Datei auswählen')}</button>
        <input type="file" hidden accept=".csv,.vcf,.txt,text/csv,text/vcard,text/plain" @change=${fromFile}>
        ${picker ? html`<button type="button" class="btn small line" @click=${() => fromDevice(picker)}>${t('Kontakte vom Gerät auswählen')}</button>` : nothing}</div>
      <p class="note">${t('CSV, vCard oder Textdatei. Die Datei bleibt auf deinem Gerät. Nur die ausgewählten Adressen werden beim Senden übertragen.')}</p>
      ${contacts.template}
      <label class="field"><span>${t('Deine Nachricht (freiwillig)')}</span><textarea class="input" name="message" rows="4" maxlength="1000"
        placeholder=${ourWords(locale())}></textarea></label>
      <label class="check"><input type="checkbox" name="consent" required><span>${t('Die Empfänger haben dieser Einladung per E-Mail vorher ausdrücklich zugestimmt.')}</span></label>
    </div>`;
  }
  const preview = ({ recipients: people, message, language }: Invitation): TemplateResult =>
    html`<section class="preview"><h3>${t('So sieht deine Einladung aus')}</h3>
      <p>${t('Einzeln an: {addresses}', { addresses: people.join(', ') })}</p>
      <blockquote>${invitationText(parts.from, message, language)}</blockquote>
      <p class="note">${t('Absender: Tivora. Dein Benutzername steht in der Nachricht. Jede E-Mail enthält außerdem den Anbieter, Datenschutzhinweise und einen Link, um weitere Einladungen zu sperren.')}</p></section>`;
  const sent = (): TemplateResult =>
    html`<section class="preview"><h3>${t('Deine Einladungen sind angenommen.')}</h3>
      <p>${t('Der Server versendet sie normalerweise innerhalb weniger Minuten. Bereits eingeladene oder gesperrte Adressen erhalten keine weitere E-Mail. Eine Annahme bestätigt noch nicht die Zustellung ins Postfach.')}</p>
      ${status && reviewed ? html`<button type="button" class="btn line" ?disabled=${sending.busy} @click=${() => askThis(reviewed?.requestId ?? '')}>${t('Versandstatus prüfen')}</button>` : nothing}</section>`;

  const guest = (): TemplateResult => html`<p>${t('Melde dich an, um Freunde persönlich per E-Mail einzuladen.')}</p>`;
  const signIn = () => {
    dialog.close();
    parts.login();
  };
  const edit = () => {
    go('write');
    recipients().focus();
  };

  function foot({ close }: OpenDialog): TemplateResult {
    const out = html`<button type="button" class="btn quiet out" ?disabled=${sending.holds} @click=${close}>${t('Schließen')}</button>`;
    if (!authenticated) {
      return html`<button type="button" class="btn main" @click=${signIn}>${t('Anmelden / Konto erstellen')}</button>${out}`;
    }
    const count = reviewed?.recipients.length ?? 0;
    const main = {
      write: () => html`<button class="btn main">${t('Einladung prüfen')}</button>`,
      review: () =>
        html`<button class="btn main" ?disabled=${sending.busy}>${count === 1 ? t('1 Einladung senden') : t('{count} Einladungen senden', { count })}</button>
          <button type="button" class="btn line" ?disabled=${sending.busy} @click=${edit}>${t('Bearbeiten')}</button>`,
      sent: () => nothing,
    }[step]();
    return html`${main}${out}${statusLine(sending.status)}`;
  }

  const dialog: OpenDialog = openDialog({
    above: t('GEMEINSAM IST DAS WEB SPANNENDER'),
    heading: t('Deine Leute. Eure Webseiten.'),
    label: t('Freunde einladen'),
    className: 'share invite',
    submit,
    stays: () => sending.holds,
    body: () =>
      html`${options}${authenticated ? html`${step === 'sent' ? nothing : writing()}${step === 'review' && reviewed ? preview(reviewed) : nothing}${step === 'sent' ? sent() : nothing}` : guest()}`,
    foot,
  });
  // Anyone who leaves while an invitation is sent would not learn whether it was.
  const stay = (event: Event) => sending.holds && event.preventDefault();
  dialog.element.addEventListener('cancel', stay, { signal: dialog.signal });
  if (authenticated) keepTyped(dialog);
  return dialog;
}
