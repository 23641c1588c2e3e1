// How an expressly chosen test package of the extension is loaded. Nobody else needs it, so it is folded away.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { label } from '../../../page/kit/label.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { request } from '../ground/bridge.ts';

const openFolder = () =>
  request('open-extension-folder').catch(() => toast(t('Der Ordner konnte nicht geöffnet werden.'), { tone: 'bad' }));

export const testInstallation = (
  button: string,
): TemplateResult => html`<details class="fold-line"><summary>${icon('shut', 's')}${t('Testinstallation / Firefox')}</summary>
  <p>${t('Nur für ein ausdrücklich gewähltes Testpaket: In Chrome, Brave oder Edge den Entwicklermodus der Erweiterungsseite einschalten und den Ordner „chromium“ entpackt laden.')}</p>
  <p>${t('Firefox: Auf der Seite about:debugging ein temporäres Add-on laden und die Datei manifest.json im Ordner „firefox“ wählen. Es bleibt, bis Firefox neu startet.')}</p>
  <button type="button" id=${button} class="btn line" @click=${openFolder}>${label(t('Testordner öffnen ↗'))}</button></details>`;
