// Setting up the authenticator: scan, keep the codes, and show with the first code that it works.
import { html, type TemplateResult } from 'lit-html';
import type { AuthenticatorSetup } from '../../../../shared/console/factor-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { note } from '../blocks/note.ts';
import { codeForm, codeList } from './code-forms.ts';
import { messageLine, whileBusy } from './parts.ts';
import { TivoraQr } from './qr.ts';

export interface Enrolment {
  readonly setup: AuthenticatorSetup;
  enable(code: string): Promise<unknown>;
  cancel(): Promise<unknown>;
}

/** The QR code with the authenticator's key. Where it can't be drawn, the key below it does the same. */
function picture(uri: string): unknown {
  try {
    return html`<div class="qr">${TivoraQr.render(uri)}</div>`;
  } catch {
    return note(
      'Der QR-Code konnte nicht angezeigt werden. Du kannst den Einrichtungsschlüssel unten zeitbasiert in deiner Authenticator-App eintragen.',
    );
  }
}

export function enrolment({ setup, enable, cancel }: Enrolment): TemplateResult {
  let isSaved = false;
  const tick = ({ currentTarget }: Event) => {
    const box = currentTarget as HTMLInputElement;
    const form = box.closest('.last')?.querySelector('form');
    const button = form?.querySelector('button');
    if (!form || !button) return;
    isSaved = box.checked;
    button.disabled = !isSaved;
    if (isSaved && form.querySelector('input')?.value.length === 6) form.requestSubmit();
  };
  const submit = async (code: string) => {
    if (!isSaved) throw UserError.of('Bitte zuerst die Wiederherstellungscodes speichern und dies bestätigen.');
    await enable(code);
  };
  return html`<section class="panel enrolment"><h2 class="sr">Authenticator einrichten</h2>${messageLine()}
    <div class="scan"><p>1. Öffne Google Authenticator → „+“ → „QR-Code scannen“ und scanne deinen persönlichen Code.</p>
      ${picture(setup.otpauth)}${note('Persönlicher Authenticator · Tivora Control Room')}
      <label class="field"><span>Alternativ: Einrichtungsschlüssel manuell eingeben · Zeitbasiert</span><input class="input key"
        name="setup-secret" .value=${setup.secret} readonly autocomplete="off" spellcheck="false"></label>
      ${note('Der Schlüssel wird hier direkt angezeigt. Er wird an keinen QR-Dienst übertragen. Teile ihn nicht im Chat oder per E-Mail.')}</div>
    ${codeList(setup.recoveryCodes)}
    <div class="last"><label class="check"><input type="checkbox" @change=${tick}><span>Ich habe die Wiederherstellungscodes sicher und getrennt von diesem Gerät gespeichert.</span></label>
      <p>2. Bestätige mit dem aktuellen Code. Die Einrichtung läuft nach zehn Minuten ab.</p>
      ${codeForm({ send: 'Authenticator einschalten', seats: true, rests: true, submit })}
      <button type="button" class="btn quiet" @click=${whileBusy(cancel)}>Einrichtung abbrechen</button></div></section>`;
}
