// "Bring deine Tabs mit": how the browser extension is installed and coupled with this app.
import { html, nothing, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { label } from '../../../page/kit/label.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { openBrowserSetup } from '../browsers/setup-dialog.ts';
import { testInstallation } from '../browsers/test-installation.ts';
import { request } from '../ground/bridge.ts';
import { appState } from '../ground/state.ts';

interface View {
  code: string;
  /** What the last press of a button led to. While it is empty, the state of the connection stands there. */
  said: string;
}

let view: View | undefined;
let dialog: OpenDialog | undefined;
const draw = () => dialog?.redraw();

const isWeb = (state: AppState | undefined) => state?.capabilities.platform === 'web';

function connection(state: AppState): string {
  const { pluginConnected, bridgeReady, bridgeError } = state;
  if (isWeb(state)) {
    return pluginConnected
      ? t('Browser-Plugin verbunden. Die Web-App übernimmt deine freigegebenen Tabs.')
      : t(
          'Für die Tab-Übernahme brauchst du eine Erweiterung mit Web-App-Verbindung. Webseiten kannst du auch manuell hinzufügen.',
        );
  }
  if (bridgeError) return tAny(bridgeError);
  if (pluginConnected) return t('Browser-Plugin verbunden · Tabs werden erkannt.');
  return bridgeReady
    ? t('App bereit. Diesen Code in der installierten Tivora-Erweiterung eintragen.')
    : t('Die lokale Verbindung wird vorbereitet …');
}

export async function openPairing(): Promise<void> {
  const ownView: View = { code: t('Code wird geladen …'), said: '' };
  view = ownView;
  dialog = openDialog({
    into: 'pair-dialog',
    className: 'pairing',
    above: t('EINMAL VERBINDEN. IMMER DABEI.'),
    heading: t('Bring deine Tabs mit.'),
    body: () => steps(ownView),
  });
  // The web app has no code to show, nor to fail with.
  if (isWeb(appState())) return;
  try {
    const { code } = await request('pairing-code');
    ownView.code = code;
  } catch {
    ownView.said = t('Code konnte nicht geladen werden. Bitte die App erneut öffnen.');
  }
  draw();
}

/** To be called with every snapshot: a connection that comes up takes the place of what was said last. */
export function updatePairing(before: AppState | undefined, state: AppState): void {
  if (!view || !dialog || dialog.signal.aborted) return;
  if (before && connection(before) !== connection(state)) view.said = '';
  draw();
}

async function copy(): Promise<void> {
  if (!view) return;
  try {
    await request('copy-pairing-token');
    view.said = t('Code kopiert. In der Erweiterung einfügen und Mit der App verbinden wählen.');
    toast(t('Kopplungscode kopiert.'));
  } catch {
    (document.getElementById('pairing-code') as HTMLTextAreaElement).select();
    view.said = t('Bitte den markierten Code mit Strg+C kopieren.');
  }
  draw();
}

async function reset(): Promise<void> {
  const code = await request('replace-pairing-token').catch(() => undefined);
  if (!view || code === undefined) return toast(t('Bitte erneut versuchen.'), { tone: 'bad' });
  view.code = code;
  draw();
  toast(t('Code erneuert. Browser bitte erneut koppeln.'));
}

/** Closes this dialogue for the setup, which leads back here. */
function openSetup(): void {
  dialog?.close();
  void openBrowserSetup(openPairing);
}

function steps({ code, said }: View): TemplateResult | typeof nothing {
  const state = appState();
  if (!state) return nothing;
  const web = isWeb(state);
  const step = (heading: string, content: unknown) => html`<li><h3>${heading}</h3>${content}</li>`;
  return html`<p>${t('Die kleine Browser-Erweiterung verbindet deine freigegebenen Webseiten mit Tivora.')}</p>
    <ol class="steps">
      ${step(
        t('Aus dem Browser-Store installieren'),
        html`<p>${t('Chrome, Brave und Edge: Browser auswählen, die offizielle Store-Seite öffnen und „Hinzufügen“ bestätigen. Kein Entpacken und kein Entwicklermodus nötig.')}</p>
          <p>${t('Die Browserliste zeigt die bestätigte Store-Version und die unterstützte Verbindung. Testpakete werden separat angeboten.')}</p>
          <button type="button" id="browser-setup" class="btn line" @click=${openSetup}>${t('Browser auswählen & einrichten')}</button>
          ${web ? nothing : testInstallation('extension-folder')}`,
      )}
      ${step(
        t('Mit dieser App koppeln'),
        html`<p>${t('Öffne im Browser das Puzzleteil → Tivora → „Mit der App verbinden“. Füge bei Bedarf diesen Code ein. Eine bestehende Kopplung bleibt erhalten.')}</p>
          <label class="field" ?hidden=${web}><span>${t('Dein Browser-Kopplungscode')}</span>
            <textarea id="pairing-code" class="input code" rows="3" readonly spellcheck="false"
              aria-label=${t('Sichtbarer Browser-Kopplungscode')} .value=${code}></textarea></label>
          <p id="pairing-status" class="status" role="status">${said || connection(state)}</p>
          <button type="button" id="copy-code" class="btn main" ?hidden=${web} @click=${copy}>${t('Kopplungscode kopieren')}</button>`,
      )}
      ${step(
        t('Schon da.'),
        html`<p>${t('Deine Webseiten erscheinen links in der App. Mit „Tabs übertragen“ in der Erweiterung schaltest du jeden Browser einzeln an oder aus. Private Fenster bleiben außen vor.')}</p>`,
      )}
    </ol>
    <button type="button" id="reset-code" class="link muted" ?hidden=${web} @click=${reset}>${t('Bestehende Kopplungen zurücksetzen')}</button>`;
}

/** The button stands out for the first browser, because that is what a newcomer needs most. */
export const pairButton = (first: boolean) =>
  html`<button type="button" id="pair" class="add ${first ? 'first' : ''}" @click=${openPairing}>${label(t('＋ Neuen Browser hinzufügen'))}</button>`;
