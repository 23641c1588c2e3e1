// One's passkeys for the console: adding one, renaming it, and removing it. Where a device is asked next, no form sends
// by itself.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { PasskeyAnswer } from '../../../../shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../../../shared/build-settings.ts';
import { type ConsolePasskey, PASSKEY_LABEL } from '../../../../shared/console/factor-actions.ts';
import { note } from '../blocks/note.ts';
import { fold, panel } from '../blocks/panel.ts';
import { codeForm } from './code-forms.ts';
import { ceremony, deviceButton, passkeyHelp, proof, usable } from './devices.ts';
import { confirmsByCode, type FactorView, hasNames, messageLine, passkeysOf, whileBusy } from './parts.ts';

const ENABLE = 'admin-twofactor-enable';
const CHANGE = 'admin-twofactor-recovery';

const day = (seconds: number) =>
  new Date(seconds * 1000).toLocaleDateString('de-DE', { day: '2-digit', month: '2-digit', year: 'numeric' });

const nameField = (value = '') =>
  html`<label class="field"><span>Name des Passkeys</span><input class="input" name="passkey-label" .value=${value}
    maxlength=${PASSKEY_LABEL} autocomplete="off" placeholder="z. B. Windows-PC"></label>`;

function passkeyCount(count: number): string {
  if (count === 0) return 'Für den Control Room ist noch kein Passkey eingerichtet.';
  return count === 1 ? '1 Passkey eingerichtet.' : `${count} Passkeys eingerichtet.`;
}

/** Reads a passkey's name from its field, at the moment of sending. */
function labelIn(key: string, view: FactorView): { readonly label?: string } {
  if (!hasNames(view.status)) return {};
  const field = document.querySelector<HTMLInputElement>(`[data-state-key="${CSS.escape(key)}"] [name=passkey-label]`);
  return { label: field?.value.trim() ?? '' };
}

function adding(view: FactorView): TemplateResult {
  const { status, request, changed } = view;
  const key = 'new-passkey';
  async function add(confirmation: object, label: object): Promise<void> {
    const question = await request(ENABLE, { passkeyOperation: 'enroll-options', ...label, ...confirmation });
    const created = await ceremony('create', question);
    await request(ENABLE, { passkeyOperation: 'enroll-finish', ...label, ...created });
    await changed();
  }
  const byPasskey = async () => {
    const label = labelIn(key, view);
    await add(await proof(request, ENABLE, 'enroll-authorize-options', label), label);
  };
  const words = passkeysOf(status).length > 0 ? 'Weiteren Passkey hinzufügen' : 'Passkey einrichten';
  return fold(
    key,
    words,
    html`${messageLine()}<div class="rename">${hasNames(status) ? nameField() : nothing}${
      confirmsByCode(status)
        ? codeForm({
            send: 'Bestätigen und Passkey speichern',
            automatic: false,
            submit: (code) => add({ code }, labelIn(key, view)),
          })
        : html`<button type="button" class="btn main" @click=${whileBusy(byPasskey)}>Vorhandenen Passkey bestätigen</button>`
    }</div>${note(
      confirmsByCode(status)
        ? 'Gib einen frischen Authenticator-Code ein. Danach fragt dein Gerät, wo es den Passkey speichern soll.'
        : 'Bestätige zuerst einen vorhandenen Passkey. Danach kannst du einen weiteren hinzufügen.',
    )}`,
  );
}

function entry(view: FactorView, passkey: ConsolePasskey, at: number): TemplateResult {
  const { status, request, changed } = view;
  const { credentialId, label, createdAt, lastUsedAt } = passkey;
  const byCode = confirmsByCode(status);
  const finish = async (passkeyOperation: string, fields: object) => {
    await request(CHANGE, { passkeyOperation, credentialId, ...fields });
    await changed();
  };
  let named: object = {};
  const renaming = () =>
    byCode
      ? codeForm({
          send: 'Namen speichern',
          automatic: false,
          submit: (code) => finish('rename', { ...labelIn(credentialId, view), code }),
        })
      : deviceButton(view, 'Namen mit Passkey speichern', {
          action: CHANGE,
          operation: 'rename',
          fields() {
            named = labelIn(credentialId, view);
            return { credentialId, ...named };
          },
          done: (proof: PasskeyAnswer) => finish('rename', { ...named, ...proof }),
        });
  const removing = () =>
    byCode
      ? codeForm({
          send: 'Passkey entfernen',
          automatic: false,
          danger: true,
          submit: (code) => finish('remove', { code }),
        })
      : deviceButton(view, 'Passkey entfernen und bestätigen', {
          action: CHANGE,
          operation: 'remove',
          fields: () => ({ credentialId }),
          look: 'bad',
          done: (proof: PasskeyAnswer) => finish('remove', proof),
        });
  const isNeeded = passkeysOf(status).length === 1 && (status.passkeyOnly || !byCode);
  const lastUse = lastUsedAt ? html`Zuletzt verwendet am ${day(lastUsedAt)}.<br>` : nothing;
  return fold(
    credentialId,
    label || `Passkey ${at + 1}`,
    html`${note(`Eingerichtet am ${day(createdAt)}.`)}
      ${hasNames(status) ? html`<div>${messageLine()}<div class="rename">${nameField(label)}${renaming()}</div></div>` : nothing}
      <div class="remove">${messageLine()}${
        isNeeded
          ? note(
              html`${lastUse}Füge einen weiteren Passkey hinzu oder aktiviere den Authenticator für Anmeldung und Passkey-Verwaltung, bevor du diesen Passkey entfernst.`,
            )
          : html`${note(html`${lastUse}Beim Entfernen wird der Control Room in deinen Sitzungen gesperrt.`)}${removing()}`
      }</div>`,
  );
}

const INTRO = 'Entsperre den Control Room mit deinem Gerät oder Sicherheitsschlüssel.';
const SIGN_IN = `https://${PRODUCT_HOST}/konto.html#account-security`;
const noSignIn = () =>
  note(
    html`Anmelden kannst du dich mit diesen Passkeys nicht. Die Passkeys für die Anmeldung stehen im Tivora-Konto unter
      <a class="link" href=${SIGN_IN} target="_blank" rel="noopener noreferrer">Anmeldung & Sicherheit ↗</a>`,
  );

export function passkeyPanels(view: FactorView, title: string): TemplateResult | readonly TemplateResult[] {
  const { status, redraw } = view;
  const alone = (...content: readonly unknown[]) =>
    panel({ title }, messageLine(), html`<p>${INTRO}</p>`, noSignIn(), ...content);
  if (!usable()) return alone(passkeyHelp(status));
  if (!status.enabled) {
    return alone(
      note('Richte zuerst deine Authenticator-App ein. Damit bestätigst du später deinen ersten Control-Room-Passkey.'),
    );
  }
  if (status.required) return alone(note('Entsperre diese Sitzung, um Passkeys einzurichten oder zu verwalten.'));
  if (!status.passkeysAvailable) {
    return alone(
      note('Der Server hat die Passkey-Funktion für diese Sitzung gerade nicht bestätigt.'),
      html`<button type="button" class="btn line" @click=${whileBusy(redraw)}>Passkey-Verfügbarkeit erneut prüfen</button>`,
    );
  }
  const all = passkeysOf(status);
  return [
    panel(
      { title },
      html`<p>${INTRO} <b>${passkeyCount(all.length)}</b></p>`,
      note(
        confirmsByCode(status)
          ? 'Ein frischer Authenticator-Code bestätigt Änderungen an deinen Passkeys.'
          : 'Ein vorhandener Passkey bestätigt Änderungen in der Passkey-Verwaltung.',
      ),
      noSignIn(),
    ),
    html`<section class="panel folds">${adding(view)}</section>`,
    ...all.map((passkey, at) => html`<section class="panel folds">${entry(view, passkey, at)}</section>`),
  ];
}

const example = (key: string, title: string, text: string, more: unknown = nothing) =>
  html`<section class="panel folds">${fold(key, title, html`${note(text)}${more}`)}</section>`;

/** Examples of passkeys, for an isolated copy of the console: they send nothing. */
export const previewPanels = (explainsSignIn: boolean): readonly TemplateResult[] => [
  panel(
    { title: 'Passkeys' },
    html`<p>${INTRO}</p>`,
    note('Deinen persönlichen Passkey richtest du im veröffentlichten Control Room unter „Sicherheit → Passkey“ ein.'),
  ),
  example(
    'preview-new',
    'Passkey einrichten und benennen',
    'Vergib einen eigenen Namen, etwa „Windows-PC“. Danach bestätigst du die Einrichtung und speicherst den Passkey auf deinem Gerät.',
  ),
  example(
    'preview-name',
    'Windows-PC · Beispiel',
    'Den Namen kannst du später in der Passkey-Verwaltung ändern.',
    nameField('Windows-PC'),
  ),
  example(
    'preview-unlock',
    'Mit Passkey entsperren',
    'Öffne den Control Room und bestätige einen eigenen Passkey auf deinem Gerät.',
  ),
  ...(explainsSignIn
    ? [
        example(
          'preview-modes',
          'Authenticator getrennt einstellen',
          'Die Anmeldung und die Passkey-Verwaltung haben eigene Einstellungen. Du kannst dich mit dem Passkey anmelden und Änderungen an deinen Passkeys weiterhin mit der Authenticator-App bestätigen.',
        ),
      ]
    : []),
];
