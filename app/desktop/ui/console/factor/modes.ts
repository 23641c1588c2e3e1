// What the authenticator is needed for, new recovery codes, and the end of the second factor.
import { html, nothing, type TemplateResult } from 'lit-html';
import { supportedHost } from '../../../../page/account/passkey-ceremony.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { note } from '../blocks/note.ts';
import { fold, panel } from '../blocks/panel.ts';
import { codeForm, codeList, recoveryForm } from './code-forms.ts';
import { deviceButton, passkeyHelp, proof, usable } from './devices.ts';
import {
  type FactorView,
  managesByCode,
  messageLine,
  passkeysOf,
  type Status,
  unlocksByCode,
  whileBusy,
} from './parts.ts';

const VERIFY = 'admin-twofactor-verify';

function turnButton(view: FactorView, words: string, operation: string): TemplateResult {
  return deviceButton(view, words, {
    action: VERIFY,
    operation,
    async done(proof) {
      await view.request(VERIFY, { passkeyOperation: `${operation}-finish`, ...proof });
      await view.changed();
    },
  });
}

const acts = (content: unknown) => html`<div class="acts">${content}</div>`;

function signInMode(view: FactorView): TemplateResult {
  const { status } = view;
  const isOn = unlocksByCode(status);
  const isAllowed = isOn ? status.canDisableAuthenticator : status.canEnableAuthenticator;
  const needsPasskey =
    isOn && status.mandatory && supportedHost() && status.passkeysAvailable && passkeysOf(status).length === 0;
  const turn = () =>
    isOn
      ? turnButton(view, 'Bei der Anmeldung ausschalten', 'authenticator-off')
      : turnButton(view, 'Bei der Anmeldung einschalten', 'authenticator-on');
  return panel(
    { title: 'Anmeldung' },
    messageLine(),
    html`<b class="stand">${isOn ? 'Authenticator bei der Anmeldung aktiv' : 'Anmeldung mit Passkey'}</b>
      <p>${
        isOn
          ? 'Deine Authenticator-App kann den Control Room nach der Anmeldung entsperren.'
          : 'Beim Öffnen entsperrst du den Control Room mit einem Passkey. Ein Wiederherstellungscode steht als Ersatz zur Verfügung.'
      }</p>`,
    isAllowed
      ? usable()
        ? acts(turn())
        : passkeyHelp(status)
      : needsPasskey
        ? note('Richte zuerst einen Control-Room-Passkey ein. Damit bestätigst du die Umstellung.')
        : nothing,
  );
}

function managementMode(view: FactorView): TemplateResult {
  const { status, request, changed } = view;
  const byCode = managesByCode(status);
  const what = 'management-authenticator-off';
  const toPasskey = () =>
    fold(
      'management',
      'Für die Verwaltung auf Passkey wechseln',
      html`${messageLine()}${note('Diese Änderung bestätigst du mit einem frischen Authenticator-Code und deinem bestehenden Passkey.')}
        ${codeForm({
          send: 'Mit App und Passkey bestätigen',
          automatic: false,
          async submit(code) {
            const answer = await proof(request, VERIFY, `${what}-options`);
            await request(VERIFY, { passkeyOperation: `${what}-finish`, code, ...answer });
            await changed();
          },
        })}`,
    );
  const toCode = () => acts(turnButton(view, 'Authenticator für Verwaltung verlangen', 'management-authenticator-on'));
  const turn = () => (usable() ? (byCode ? toPasskey() : toCode()) : passkeyHelp(status));
  return panel(
    { title: 'Passkey-Verwaltung' },
    messageLine(),
    html`<b class="stand">${byCode ? 'Authenticator erforderlich' : 'Vorhandener Passkey erforderlich'}</b>
      <p>Diese Einstellung gilt beim Hinzufügen, Umbenennen und Entfernen von Passkeys.</p>`,
    status.canConfigurePasskeyManagement
      ? turn()
      : passkeysOf(status).length === 0
        ? note('Sobald ein Passkey eingerichtet ist, kannst du die Bestätigung für seine Verwaltung wählen.')
        : nothing,
  );
}

export const modePanels = (view: FactorView): TemplateResult =>
  html`<div class="row">${signInMode(view)}${
    typeof view.status.passkeyManagementRequiresAuthenticator === 'boolean' ? managementMode(view) : nothing
  }</div>`;

/** Forms for new recovery codes. `show` puts the codes in place of the form that asked for them. */
export function renewal(view: FactorView, show: (codes: TemplateResult) => void): TemplateResult {
  const { status, request, changed } = view;
  const renew = async (fields: object) => {
    const { recoveryCodes = [] } = await request('admin-twofactor-recovery', fields);
    show(html`${messageLine()}${codeList(recoveryCodes)}
      <button type="button" class="btn main" @click=${whileBusy(changed)}>Sicher gespeichert · schließen</button>`);
  };
  const byPasskey = () =>
    deviceButton(view, 'Mit Passkey bestätigen', {
      action: 'admin-twofactor-recovery',
      operation: 'recovery',
      done: (proof) => renew({ passkeyOperation: 'recovery-finish', ...proof }),
    });
  const ways = () => (usable() && status.passkeysAvailable ? byPasskey() : passkeyHelp(status));
  return html`${messageLine()}${note('Ein neuer Satz macht alle bisherigen Wiederherstellungscodes ungültig.')}
    ${unlocksByCode(status) ? codeForm({ submit: (code) => renew({ code }) }) : ways()}`;
}

export const canSwitchOff = ({ canDisable, passkeyOnly }: Status): boolean => canDisable !== false && !passkeyOnly;

export function switchOff({ request, changed }: FactorView): TemplateResult {
  let isConfirmed = false;
  const tick = ({ currentTarget }: Event) => {
    isConfirmed = (currentTarget as HTMLInputElement).checked;
  };
  const disable = async (fields: object) => {
    if (!isConfirmed) throw UserError.of('Bitte die Deaktivierung ausdrücklich bestätigen.');
    await request('admin-twofactor-disable', { ...fields, confirmed: true });
    await changed();
  };
  return fold(
    'switch-off',
    'Zwei-Faktor-Schutz deaktivieren',
    html`${messageLine()}${note(
      'Dadurch ist der Control Room wieder allein mit deiner gewöhnlichen Anmeldung zugänglich. Zum Abschalten ist ein frischer Sicherheitscode erforderlich.',
    )}
      <label class="check"><input type="checkbox" @change=${tick}><span>Ich möchte den Zwei-Faktor-Schutz deaktivieren.</span></label>
      ${codeForm({ send: 'Schutz deaktivieren', danger: true, submit: (code) => disable({ code }) })}
      ${recoveryForm('Kein Zugriff auf den Authenticator?', (recoveryCode) => disable({ recoveryCode }))}`,
  );
}
