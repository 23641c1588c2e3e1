// "Ein Platz für dich": the app's settings. Each opening starts from what is stored.
import { html, render, type TemplateResult } from 'lit-html';
import type { AppState } from '../../../shared/app-state.ts';
import { OFFICIAL_CHAT } from '../../../shared/build-settings.ts';
import { NAME_LENGTH } from '../../../shared/chat/chat-protocol.ts';
import { closeButton } from '../../../shared/page/kit/dialog.ts';
import { icon } from '../../../shared/page/kit/icon.ts';
import { label } from '../../../shared/page/kit/label.ts';
import { sounds } from '../../../shared/page/kit/sounds.ts';
import { toast } from '../../../shared/page/kit/toast.ts';
import { request } from '../bridge.ts';
import { locale, t, tAny } from '../i18n/runtime.ts';
import { requestOrTell } from '../request-or-tell.ts';
import { appState } from '../state.ts';
import { switchLanguage } from './language-switch.ts';

const LANGUAGES = [
  ['de', 'Deutsch'],
  ['en', 'English'],
  ['es', 'Español'],
  ['fr', 'Français'],
] as const;

const toneName = (tone: string): string =>
  ({ klar: t('Klar'), sanft: t('Sanft'), perle: t('Perle'), impuls: t('Impuls'), welle: t('Welle') })[tone] ?? tone;

interface View {
  readonly opened: AppState;
  hidden: readonly string[];
  error: string;
  /** The line also tells how a tone went. */
  failed: boolean;
  language: string;
  saving: boolean;
}

const dialog = () => document.getElementById('settings-dialog') as HTMLDialogElement;

/** A late answer to an earlier opening neither draws nor closes this one. */
let current: View | undefined;

export function openSettings(): void {
  const opened = appState();
  if (!opened) return;
  const language = t('Ein Sprachwechsel lädt die Oberfläche neu.');
  const view: View = { opened, hidden: opened.config.hiddenPages, error: '', failed: true, language, saving: false };
  // What was typed and not saved is gone with the earlier form.
  render('', dialog());
  current = view;
  draw(view);
  dialog().showModal();
}

const DOMAIN = 'Ungültige ausgeschlossene Domain: ';

/** The one refusal that names what was typed can't be looked up whole. */
const refusal = (error: string): string =>
  error.startsWith(DOMAIN)
    ? t('Ungültige ausgeschlossene Domain: {domain}', { domain: error.slice(DOMAIN.length) })
    : tAny(error);

async function save(view: View, event: SubmitEvent): Promise<void> {
  event.preventDefault();
  const form = new FormData(event.target as HTMLFormElement);
  const text = (name: string) => String(form.get(name) ?? '');
  const { config } = view.opened;
  const show = (change: Partial<View>) => draw(Object.assign(view, change));

  show({ saving: true, error: '' });
  const reply = await request('save-settings', {
    allowInsecure: form.has('http-test'),
    name: form.has('name') ? text('name') : config.name,
    serverUrl: text('server'),
    serverToken: text('token'),
    clearToken: form.has('clear-token'),
    excluded: text('exclude'),
    autoStart: form.has('autostart') || (!view.opened.capabilities.autoStart && config.autoStart),
    updateSound: config.updateSound,
    notificationSound: text('tone'),
  }).catch((error: Error) => ({ ok: false, error: error.message }) as const);
  if (!reply.ok) return show({ saving: false, failed: true, error: refusal(reply.error ?? '') });
  const language = text('language');
  if (language !== locale()) {
    const problem = await switchLanguage(language);
    return show({ saving: false, ...(problem ? { language: problem } : {}) });
  }
  show({ saving: false });
  if (view === current) dialog().close();
  toast(t('Einstellungen gespeichert.'));
}

async function preview(view: View): Promise<void> {
  const tone = (document.getElementById('notification-sound-input') as HTMLSelectElement).value;
  const played = await sounds.play(tone, true).catch(() => false);
  view.failed = !played;
  view.error = played
    ? t('Ton abgespielt. Falls du nichts hörst: Lautstärke und Tivora im Windows-Lautstärkemixer prüfen.')
    : t('Der Ton konnte nicht gestartet werden. Bitte die Audioausgabe deines Computers prüfen.');
  draw(view);
}

async function release(view: View, url: string): Promise<void> {
  if (!(await requestOrTell('hide-page', { url, hidden: false }))) return;
  view.hidden = view.hidden.filter((page) => page !== url);
  draw(view);
}

const check = (id: string, name: string, text: string, on: boolean, disabled = false) =>
  html`<label class="check"><input type="checkbox" id=${id} name=${name} ?checked=${on} ?disabled=${disabled}>
    <span>${text}</span></label>`;

/** A field that needs the user must be in sight. */
const unfold = {
  handleEvent: (event: Event) => ((event.currentTarget as HTMLDetailsElement).open = true),
  capture: true,
};

const fold = (title: string, content: TemplateResult) =>
  html`<details class="fold-line" @invalid=${unfold}><summary>${icon('shut', 's')}${title}</summary><div class="folded">${content}</div></details>`;

function connection({ config }: AppState): TemplateResult {
  const stored = config.hasServerToken;
  return html`<label class="field"><span>${t('Chatserver')}</span>
      <input id="server-input" name="server" class="input" type="url" required value=${config.serverUrl}
        placeholder=${OFFICIAL_CHAT}></label>
    <p class="note">${t('Tivora ist bereits eingerichtet. Ändere diese Angaben nur, wenn du einen anderen Chatserver verwenden möchtest.')}</p>
    ${check('http-test-input', 'http-test', t('Unverschlüsselte HTTP-Verbindung zulassen'), config.allowInsecure)}
    <label class="field"><span>${t('Server-Zugangscode')} <small class="muted">${t('optional')}</small></span>
      <input id="token-input" name="token" class="input" type="password" autocomplete="off"
        placeholder=${stored ? t('Gespeichert · leer lassen zum Beibehalten') : t('Nur bei geschütztem Server')}></label>
    ${check('clear-token', 'clear-token', t('Gespeicherten Server-Zugangscode entfernen'), false)}`;
}

function hiddenPages(view: View): TemplateResult {
  const row = (url: string) => html`<li><span class="cut grow" title=${url}>${url.replace(/^https?:\/\//, '')}</span>
    <button type="button" class="btn small quiet" aria-label=${`${t('Freigeben')}: ${url}`}
      @click=${() => release(view, url)}>${t('Freigeben')}</button></li>`;
  return html`<p class="note">${t('Gilt für diese Seite in allen verbundenen Browsern, auch nach einem Neustart. Andere Unterseiten bleiben sichtbar.')}</p>
    ${
      view.hidden.length
        ? html`<ul>${view.hidden.map(row)}</ul>`
        : html`<p class="note">${t('Noch keine Seite dauerhaft ausgeblendet. Nutze ⋯ neben einem Tab.')}</p>`
    }`;
}

function draw(view: View): void {
  if (view !== current) return;
  const { opened } = view;
  const { config, capabilities, account } = opened;
  const languages = LANGUAGES.map(
    ([code, name]) => html`<option value=${code} ?selected=${code === locale()}>${name}</option>`,
  );
  const tones = sounds.choices.map(
    (tone) =>
      html`<option value=${tone} ?selected=${tone === (config.notificationSound || 'klar')}>${toneName(tone)}</option>`,
  );
  render(
    html`<form @submit=${(event: SubmitEvent) => save(view, event)}>
        <header><span class="eyebrow">${t('DEIN TIVORA')}</span><h2 id="settings-title">${t('Ein Platz für dich.')}</h2></header>
        <div class="two">
          <label class="field"><span>${t('App-Sprache')}</span>
            <span class="pick wide"><select id="app-language" name="language">${languages}</select>${icon('open', 's')}</span></label>
          <button type="button" id="usage-preferences" hidden></button>
          <p id="app-language-status" class="note" role="status">${view.language}</p>
        </div>
        <label class="field"><span>${t('Dein Anzeigename')}</span>
          <input id="name-input" name="name" class="input" required maxlength=${NAME_LENGTH} value=${config.name}
            ?disabled=${account !== null}></label>
        ${fold(t('Erweiterte Verbindungseinstellungen'), connection(opened))}
        <label class="field"><span>${t('Diese Domains ausschließen')}</span>
          <textarea id="exclude-input" name="exclude" class="input" rows="3" placeholder=${'arbeit.example\npraxis-sommer.example'}
            .value=${config.excluded.join('\n')}></textarea></label>
        <p class="note">${t('Eine Domain pro Zeile, einschließlich aller Unterseiten und Subdomains.')}</p>
        <div id="hidden-pages">${fold(t('Dauerhaft unsichtbare Seiten'), hiddenPages(view))}</div>
        ${check('autostart-input', 'autostart', t('Beim Windows-Start im Infobereich öffnen'), config.autoStart, !capabilities.autoStart)}
        <div class="with">
          <label class="field grow"><span>${t('Klang für Hinweise')}</span>
            <span class="pick wide"><select id="notification-sound-input" name="tone">${tones}</select>${icon('open', 's')}</span></label>
          <button type="button" id="sound-preview" class="btn line" @click=${() => preview(view)}>${label(t('▶ Anhören'))}</button>
        </div>
        <p id="settings-error" class="status ${view.failed ? 'err' : ''}" role="alert" ?hidden=${!view.error}>${view.error}</p>
        <div class="acts"><button class="btn main big" ?disabled=${view.saving}>${t('Einstellungen speichern')}</button></div>
        <p id="app-version" class="note">${t('Installierte Version: {version}', { version: opened.displayVersion || opened.version })}</p>
      </form>
      ${closeButton(() => dialog().close())}`,
    dialog(),
  );
}
