// The window that repairs profiles: what is the matter, what there is to choose, and one button.

import { html, nothing, render } from 'lit-html';
import { count } from '../../page/kit/count.ts';
import { wishForCursor } from '../../page/kit/cursor.ts';
import { startHabits } from '../../page/kit/habits.ts';
import { exactTime } from '../../page/kit/time.ts';
import { locale, t, tAny } from '../../page/texts.ts';
import { inUnits } from '../../shared/formats.ts';
import type {
  CatalogueItem,
  RecoveryProgress,
  RepairBridge,
  RepairFailure,
} from '../../shared/recovery/repair-window.ts';

declare global {
  interface Window {
    readonly TivoraRepair: RepairBridge;
  }
}

const MOST_ROWS = 6;

const { TivoraRepair: bridge } = window;

let reason = '';
let items: readonly CatalogueItem[] = [];
let chosenProfile = '';
let status = t('Profile werden geprüft …');
let failed = false;
let busy = true;
let complete = false;
/** How much is done, in per cent; without a value, nobody knows. */
let progress: { readonly value?: number } | undefined;

function factsOf({ backup, bytes, damaged, directory, files, settings }: CatalogueItem): string {
  const size = `${inUnits(bytes, 'GiB', 2, locale())} GiB`;
  const kind = backup
    ? t('Vollständig SHA-geprüfte Sicherung')
    : damaged
      ? t('Einstellungen beschädigt: Tivora hebt sie auf und beginnt neue')
      : settings
        ? t('App-Einstellungen vorhanden')
        : t('Kein settings.json; bitte besonders sorgfältig prüfen');
  return [directory, t('{count} Dateien', { count: count(files) }), size, kind].join(' · ');
}

function draw(): void {
  const item = items.find(({ id }) => id === chosenProfile);
  const rows = items.map(
    ({ id, label, lastModified }) =>
      html`<option value=${id} ?selected=${id === chosenProfile}>${tAny(label)} · ${exactTime(Date.parse(lastModified))}</option>`,
  );
  const choose = (event: Event) => {
    chosenProfile = (event.target as HTMLSelectElement).value;
    say(chosenProfile ? '' : t('Es wurde noch kein Profil ausgewählt.'));
  };
  const bar = progress && html`<progress max="100" value=${progress.value ?? nothing} aria-label=${status}></progress>`;
  const page = html`<main>
    <h1>${t('Tivora-Profil reparieren')}</h1>
    ${reason && html`<p class="status">${tAny(reason)}</p>`}
    <p>${t('Wähle ausdrücklich das Profil, das Tivora künftig verwenden soll. Es gibt keine automatische Auswahl nach Alter oder Größe. Vor der Übernahme werden beide Profile vollständig und getrennt gesichert und jede Datei geprüft.')}</p>
    <p ?hidden=${complete}>${t('Schließe vorher alle anderen Tivora-Fenster und beende Tivora auch im Infobereich der Taskleiste. Dieses Reparaturfenster bleibt geöffnet.')}</p>
    <label class="field"><span>${t('Profil auswählen')}</span>
      <select size=${Math.min(Math.max(items.length + 1, 3), MOST_ROWS)} ?disabled=${busy} @change=${choose}>
        <option value="" ?selected=${!chosenProfile}>${t('Bitte ausdrücklich auswählen …')}</option>${rows}
      </select></label>
    <div class="under">
      ${item && !complete ? html`<p class="note">${factsOf(item)}</p>` : ''}
      <p role="status" class=${failed ? 'bad' : ''}>${status}</p>
      ${bar}
    </div>
    <div class="acts">
      <button id="restart" class="btn main big" ?hidden=${!complete} @click=${() => bridge.request({ action: 'restart' })}>
        ${t('Tivora mit diesem Profil neu starten')}</button>
      <button id="use" class="btn main big" ?hidden=${complete} ?disabled=${busy || !chosenProfile} @click=${use}>
        ${t('Ausgewähltes Profil verwenden')}</button>
      <button id="check" class="btn line big" ?disabled=${busy} @click=${load}>${t('Profile neu prüfen')}</button>
      <button id="backups" class="btn quiet big" ?disabled=${busy && !complete} @click=${openBackups}>
        ${t('Sicherungen öffnen')}</button>
    </div>
    <p class="note">${t('Die Sicherungen enthalten persönliche App-Daten. Bewahre sie privat auf. Du kannst eine verifizierte Sicherung später erneut auswählen. Bestehende Nachrichten auf dem Server werden durch die lokale Reparatur nicht gelöscht.')}</p>
  </main>`;
  render(page, document.body);
}

function say(text: string, isFailure = false): void {
  status = text;
  failed = isFailure;
  draw();
}

const failureOf = ({ error, cancelled }: RepairFailure) =>
  cancelled ? t('Die Auswahl wurde abgebrochen.') : tAny(error ?? '');

async function load(): Promise<void> {
  busy = true;
  chosenProfile = '';
  say(t('Profile werden geprüft …'));
  const reply = await bridge.request({ action: 'list' });
  busy = false;
  if (!reply.ok) return say(failureOf(reply), true);
  ({ items, reason } = reply);
  say(
    items.length > 0
      ? t('Es wurde noch kein Profil ausgewählt.')
      : t('Kein übernehmbares Profil gefunden. Bestehende Daten wurden nicht verändert.'),
  );
}

async function use(): Promise<void> {
  busy = true;
  const wish = wishForCursor();
  progress = {};
  say(t('Auswahl bestätigen …'));
  const reply = await bridge.request({ action: 'recover', id: chosenProfile });
  if (!reply.ok) {
    busy = false;
    progress = undefined;
    say(failureOf(reply), !reply.cancelled);
    return wish.give(document.querySelector<HTMLElement>('#use'));
  }
  complete = true;
  progress = { value: 100 };
  const size = inUnits(reply.bytes, 'GiB', 2, locale());
  say(
    t(
      'Profil vollständig geprüft und übernommen. {count} Dateien · {size} GiB. Originale und getrennte Sicherungen bleiben erhalten.',
      { count: count(reply.files), size },
    ),
  );
  wish.give(document.querySelector<HTMLElement>('#restart'));
}

async function openBackups(): Promise<void> {
  const reply = await bridge.request({ action: 'open-backups' });
  if (!reply.ok) say(failureOf(reply), true);
}

function follow({ stage, files, totalFiles, bytes = 0, totalBytes = 0 }: Partial<RecoveryProgress>): void {
  // The end may overtake the last report of how far it has come.
  if (complete || !busy) return;
  const mib = (value: number) => inUnits(value, 'MiB', 1, locale());
  const counts = [
    t('{count} Dateien', { count: `${count(files ?? 0)}/${count(totalFiles ?? 0)}` }),
    `${mib(bytes)}/${mib(totalBytes)} MiB`,
  ];
  progress = totalBytes > 0 ? { value: Math.min(100, (bytes * 100) / totalBytes) } : {};
  say([tAny(stage ?? ''), ...(totalFiles === undefined ? [] : counts)].join(' · '));
}

document.documentElement.lang = locale();
document.title = t('Tivora · Profil reparieren');
const dark = matchMedia('(prefers-color-scheme: dark)');
const showTheme = () => {
  document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light';
};
dark.addEventListener('change', showTheme);
showTheme();
startHabits();
bridge.progress(follow);
void load();
