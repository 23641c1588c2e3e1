// "Ein Platz für dich": the app's settings. Each opening starts from what is stored.
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../page/kit/failure.ts';
import { type OpenForm, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { label } from '../../../page/kit/label.ts';
import { passwordField } from '../../../page/kit/password-field.ts';
import { sounds } from '../../../page/kit/sounds.ts';
import { toast } from '../../../page/kit/toast.ts';
import { locale, t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { OFFICIAL_CHAT } from '../../../shared/build-settings.ts';
import { NAME_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { LANGUAGE_NAMES } from '../../../shared/texts/language.ts';
import { accountSettings } from '../account/account-settings.ts';
import { request } from '../ground/bridge.ts';
import { openUsage } from '../ground/dialogues.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState, onState } from '../ground/state.ts';
import { openTours } from '../tours/tours.ts';
import { repairSettings } from '../updates/repair-settings.ts';
import { appUpdate, noticeButtons } from '../updates/update-settings.ts';
import { switchLanguage } from './language-switch.ts';
import { toneOptions } from './tones.ts';

export function openSettings(): void {
  const opened = appState();
  if (!opened) return;
  let hidden = opened.config.hiddenPages;
  const release = async (url: string, { redraw }: OpenForm) => {
    if (!(await requestOrTell('hide-page', { url, hidden: false }))) return;
    hidden = hidden.filter((page) => page !== url);
    redraw();
  };
  const form = openForm({
    into: 'settings-dialog',
    className: 'settings',
    above: t('DEIN TIVORA'),
    heading: t('Ein Platz für dich.'),
    send: t('Einstellungen speichern'),
    fields: (form) =>
      fields(
        opened,
        form,
        hiddenPages(hidden, (url) => release(url, form)),
      ),
    submit: (data) => save(opened, data),
  });
  // The dialogue also shows how far an update has come, which goes on meanwhile.
  onState(form.redraw, form.signal);
}

const DOMAIN = 'Ungültige ausgeschlossene Domain: ';

/** A refusal that contains the typed domain has no translation as a whole: the domain is put in afterwards. */
function refusal(error: string) {
  if (!error.startsWith(DOMAIN)) {
    const field = error.startsWith('Der Anzeigename') ? 'name' : /Domains/.test(error) ? 'exclude' : undefined;
    return { ok: false, error: tAny(error), field };
  }
  const domain = error.slice(DOMAIN.length);
  return { ok: false, error: t('Ungültige ausgeschlossene Domain: {domain}', { domain }), field: 'exclude' };
}

async function save({ config, capabilities }: AppState, form: FormData) {
  const text = (name: string) => String(form.get(name) ?? '');
  const reply = await request('save-settings', {
    allowInsecure: form.has('http-test'),
    name: form.has('name') ? text('name') : config.name,
    serverUrl: text('server'),
    serverToken: text('token'),
    clearToken: form.has('clear-token'),
    excluded: text('exclude'),
    autoStart: form.has('autostart') || (!capabilities.autoStart && config.autoStart),
    updateSound: form.has('update-sound'),
    notificationSound: text('tone'),
  }).catch((error) => ({ ok: false, error: failureText(error) }) as const);
  if (!reply.ok) return refusal(reply.error ?? '');
  const problem = text('language') === locale() ? undefined : await switchLanguage(text('language'));
  if (problem) return { ok: false, error: problem };
  toast(t('Einstellungen gespeichert.'));
  return { ok: true };
}

async function preview({ say }: OpenForm): Promise<void> {
  const tone = (document.getElementById('notification-sound-input') as HTMLSelectElement).value;
  if (await sounds.play(tone, true).catch(() => false)) {
    say(t('Ton abgespielt. Falls du nichts hörst: Lautstärke und Tivora im Windows-Lautstärkemixer prüfen.'));
  } else {
    say(t('Der Ton konnte nicht gestartet werden. Bitte die Audioausgabe deines Computers prüfen.'), 'bad');
  }
}

const check = (id: string, name: string, text: string, on: boolean, disabled = false) =>
  html`<label class="check"><input type="checkbox" id=${id} name=${name} ?checked=${on} ?disabled=${disabled}>
    <span>${text}</span></label>`;

const fold = (title: string, content: TemplateResult) =>
  html`<details class="fold-line"><summary>${icon('shut', 's')}${title}</summary><div class="folded">${content}</div></details>`;

function connection({ config }: AppState): TemplateResult {
  const stored = config.hasServerToken;
  return html`<label class="field"><span>${t('Chatserver')}</span>
      <input id="server-input" name="server" class="input" type="url" required value=${config.serverUrl}
        placeholder=${OFFICIAL_CHAT}></label>
    <p class="note">${t('Tivora ist bereits eingerichtet. Ändere diese Angaben nur, wenn du einen anderen Chatserver verwenden möchtest.')}</p>
    ${check('http-test-input', 'http-test', t('Unverschlüsselte HTTP-Verbindung zulassen'), config.allowInsecure)}
    ${passwordField({
      id: 'token-input',
      name: 'token',
      label: html`${t('Server-Zugangscode')} <small class="muted">${t('optional')}</small>`,
      autocomplete: 'off',
      required: false,
      placeholder: stored ? t('Gespeichert · leer lassen zum Beibehalten') : t('Nur bei geschütztem Server'),
    })}
    ${check('clear-token', 'clear-token', t('Gespeicherten Server-Zugangscode entfernen'), false)}`;
}

function hiddenPages(pages: readonly string[], release: (url: string) => unknown): TemplateResult {
  const row = (url: string) => html`<li><span class="cut grow" title=${url}>${url.replace(/^https?:\/\//, '')}</span>
    <button type="button" class="btn small quiet" aria-label=${`${t('Freigeben')}: ${url}`}
      @click=${() => release(url)}>${t('Freigeben')}</button></li>`;
  return html`<p class="note">${t('Gilt für diese Seite in allen verbundenen Browsern, auch nach einem Neustart. Andere Unterseiten bleiben sichtbar.')}</p>
    ${
      pages.length
        ? html`<ul>${pages.map(row)}</ul>`
        : html`<p class="note">${t('Noch keine Seite dauerhaft ausgeblendet. Nutze ⋯ neben einem Tab.')}</p>`
    }`;
}

function fields(opened: AppState, form: OpenForm, hidden: TemplateResult): TemplateResult {
  const { config, capabilities, account } = opened;
  const toTours = () => {
    form.close();
    openTours();
  };
  const languages = Object.entries(LANGUAGE_NAMES).map(
    ([code, name]) => html`<option value=${code} ?selected=${code === locale()}>${name}</option>`,
  );
  return html`<div class="part">${accountSettings(opened, form)}
    <div class="two">
      <label class="field"><span>${t('App-Sprache')}</span>
        <span class="pick wide"><select id="app-language" name="language">${languages}</select>${icon('open', 's')}</span></label>
      <button type="button" id="usage-preferences" class="btn line" @click=${openUsage}>${t('Freiwillige Nutzungsstatistik')}</button>
      <p id="app-language-status" class="note">${t('Ein Sprachwechsel lädt die Oberfläche neu.')}</p>
    </div>
    <label class="field"><span>${t('Dein Anzeigename')}</span>
      <input id="name-input" name="name" class="input" dir="auto" required maxlength=${NAME_LENGTH} value=${config.name}
        ?disabled=${account !== null}></label>
    ${fold(t('Erweiterte Verbindungseinstellungen'), connection(opened))}
    <label class="field"><span>${t('Diese Domains ausschließen')}</span>
      <textarea id="exclude-input" name="exclude" class="input" rows="3" placeholder=${t('arbeit.example\npraxis-sommer.example')}
        .value=${config.excluded.join('\n')}></textarea></label>
    <p class="note">${t('Eine Domain pro Zeile, einschließlich aller Unterseiten und Subdomains.')}</p>
    <div id="hidden-pages">${fold(t('Dauerhaft unsichtbare Seiten'), hidden)}</div>
    ${check('autostart-input', 'autostart', t('Beim Windows-Start im Infobereich öffnen'), config.autoStart, !capabilities.autoStart)}</div>
    <div class="part"><h3>${t('Update-Hinweise & Windows')}</h3>
    ${check('update-sound-input', 'update-sound', t('Sound bei verfügbaren Updates'), config.updateSound)}
    <div class="with">
      <label class="field grow"><span>${t('Klang für Hinweise')}</span>
        <span class="pick wide"><select id="notification-sound-input" name="tone">${toneOptions(config.notificationSound)}</select>${icon('open', 's')}</span></label>
      <button type="button" id="sound-preview" class="btn line" @click=${() => preview(form)}>${label(t('▶ Anhören'))}</button>
    </div>
    <p class="note">${t('Die Lautstärke regelt dein Computer. Änderungen bitte speichern. Chat-Sounds und das automatische Öffnen findest du rechts unter Persönlich & Gruppen → ⚙.')}</p>
    ${noticeButtons(opened)}
    <section class="tours-again"><h3>${t('Einführungen & Hilfe')}</h3>
      <p class="note">${t('Die vier Bereiche oder einzelne Rundgänge jederzeit erneut ansehen.')}</p>
      <button type="button" id="walkthrough-replay" class="btn line" @click=${toTours}>${t('Rundgänge erneut ansehen')}</button></section>
    ${appUpdate(appState() ?? opened)}
    ${repairSettings(opened, form)}</div>`;
}
