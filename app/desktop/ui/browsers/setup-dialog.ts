// "Browser einrichten": opens the store page of the extension in the browsers that somebody chose.
import { html, type TemplateResult } from 'lit-html';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { label } from '../../../page/kit/label.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { BrowserChoice, BrowserSetup } from '../../../shared/browsers/browser-setup.ts';
import { request } from '../ground/bridge.ts';
import { openGuide } from '../support/open-guide.ts';
import { testInstallation } from './test-installation.ts';

interface View {
  readonly setup: BrowserSetup;
  said: string;
  busy: boolean;
}

function availability({ installed, storeUrl, storeVersion, storeWebApp }: BrowserChoice, same: boolean): string {
  const whereItOpens = same
    ? t('Öffnet im aktuellen Browser.')
    : installed
      ? t('Browser gefunden.')
      : t('Browser noch nicht gefunden.');
  if (!storeUrl) return `${whereItOpens} ${t('Noch kein dauerhafter Store-Eintrag. Testweg in der Anleitung.')}`;
  const webApp = storeWebApp ? t('Web-App unterstützt.') : t('Windows-App; Web-App-Update noch ausstehend.');
  return `${whereItOpens} ${['Store', storeVersion, webApp].filter(Boolean).join(' · ')}`;
}

function beforehand({ choices, sameBrowser }: BrowserSetup): string {
  const inStore = choices.filter(({ storeUrl }) => storeUrl);
  if (sameBrowser) {
    const onlyDesktop = inStore.length > 0 && !inStore.some(({ storeWebApp }) => storeWebApp);
    const more = t(
      'Die aktuelle Store-Ausgabe verbindet Tabs mit der Windows-App. Die Anleitung erklärt den Testweg für die Web-App.',
    );
    return [t('Der Store öffnet sich im aktuellen Browser.'), onlyDesktop ? more : ''].filter(Boolean).join(' ');
  }
  return inStore.length > 0
    ? t('Für die ausgewählten Browser öffnen wir die Store-Seiten. Bestätige dort die Installation.')
    : t(
        'Noch kein dauerhafter Store-Eintrag verfügbar. Für bewusst gewählte Testinstallationen findest du die Schritte in der Anleitung.',
      );
}

async function start(view: View, { element, redraw, signal }: OpenDialog): Promise<void> {
  if (view.busy) return;
  const ticked = [...element.querySelectorAll<HTMLInputElement>('#browser-setup-list input:checked')];
  view.busy = true;
  redraw();
  try {
    const { results } = await request(
      'start-browser-setup',
      ticked.map(({ value }) => value),
    );
    const said = results.map((result) => tAny(result.ok ? result.message : result.error, { name: result.name }));
    view.said =
      [...new Set(said)].join('\n') || t('Keine Browser ausgewählt. Du kannst die Einrichtung später starten.');
  } catch (error) {
    view.said = failureText(error);
  }
  view.busy = false;
  if (!signal.aborted) redraw();
}

const row = (choice: BrowserChoice, { selected, sameBrowser }: BrowserSetup): TemplateResult =>
  html`<li><label class="check"><input type="checkbox" value=${choice.id} ?checked=${selected.includes(choice.id)}>
    <span><b>${choice.name}</b><small>${availability(choice, sameBrowser === true)}</small></span></label></li>`;

/** With `now` the stores open at once, as the browsers were chosen in the installer. `pairing` opens the next step. */
export async function openBrowserSetup(pairing: () => unknown, now = false): Promise<void> {
  let setup: BrowserSetup;
  try {
    setup = await request('browser-setup');
  } catch {
    return toast(t('Bitte erneut versuchen.'), { tone: 'bad' });
  }
  const view: View = { setup, said: beforehand(setup), busy: false };
  const dialog = openDialog({
    into: 'browser-setup-dialog',
    className: 'browser-setup',
    above: t('DEINE BROWSER'),
    heading: t('Browser einrichten'),
    body: (own) => html`<p>${t('Wähle die Browser aus, die du mit Tivora verbinden möchtest.')}</p>
      <ul id="browser-setup-list">${setup.choices.map((choice) => row(choice, setup))}</ul>
      <p id="browser-setup-status" class="status" role="status">${view.said}</p>
      <div class="acts">
        <button type="button" id="start-browser-setup" class="btn main" ?disabled=${view.busy} @click=${() => start(view, own)}>${t('Store öffnen')}</button>
        <button type="button" id="setup-open-guide" class="btn line" @click=${openGuide}>${label(t('Anleitung öffnen ↗'))}</button>
      </div>
      <p class="note">${t('Store-Installationen erhalten freigegebene Updates automatisch. Bei neuen Berechtigungen kann der Browser eine Bestätigung verlangen. Eine entpackte Testkopie bleibt separat; sie wird weder gelöscht noch automatisch durch die ältere Store-Version ersetzt.')}</p>
      ${testInstallation('setup-open-folder')}
      <button type="button" id="setup-pairing" class="link" @click=${() => {
        own.close();
        pairing();
      }}>${label(t('Weiter zum Kopplungscode →'))}</button>`,
  });
  if (now) await start(view, dialog);
}

let isTaken = false;

/** Acts once in each document: later snapshots may still say that the installer's choice waits. */
export function takeInstallerChoice({ browserSetupPending }: AppState, pairing: () => unknown): void {
  if (!browserSetupPending || isTaken) return;
  isTaken = true;
  void openBrowserSetup(pairing, true);
}
