// What the owner tells their PC. Each order names the state that it was based on, so that nobody steers by an old
// picture.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { LocalMirrorState, MirrorCommand, MirrorOrder } from '../../../../shared/console/mirror-actions.ts';
import { takesOrder } from '../../../../shared/console/mirror-rules.ts';
import type { SystemBackupJob } from '../../../../shared/console/storage-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { chosen, optionsOf } from '../blocks/follow.ts';
import { press } from '../blocks/press.ts';
import type { Page } from '../page.ts';

export const ORDERS: Readonly<Record<MirrorOrder, string>> = {
  start: 'Start',
  pause: 'Pausieren',
  resume: 'Weiterführen',
  retry: 'Erneut versuchen',
  verify: 'Vollständige Prüfung starten',
  cancel: 'Auftrag abbrechen',
};
const BUTTONS = ['pause', 'resume', 'retry', 'verify', 'cancel'] as const;

type About = Pick<LocalMirrorState, 'worker' | 'desired' | 'controlRevision'>;

function commandOf(
  { worker, desired, controlRevision }: About,
  command: MirrorCommand['command'],
  chosen?: string,
): MirrorCommand {
  const snapshotId = command === 'start' ? chosen : worker?.snapshotId;
  return {
    command,
    controlRevision,
    confirmed: true,
    jobId: worker?.jobId ?? null,
    revision: worker?.revision ?? null,
    runNonce: worker?.runNonce ?? null,
    ...(snapshotId && { snapshotId }),
    ...(desired && { commandId: desired.commandId }),
  };
}

const confirm = (page: Page, heading: string, command: MirrorCommand) =>
  openEdit(page, {
    heading,
    className: 'small',
    send: 'Bestätigen',
    fields: () =>
      html`<p>Es wird eine gezielte Anforderung an den registrierten PC-Arbeiter gestellt. Ohne erreichbaren PC bleibt sie vorgemerkt. Bestehende Sicherungen und Originaldaten werden nicht gelöscht. Start, Weiterführung und Prüfung warten zusätzlich auf das gemeinsame Sicherungsfenster und freie Arbeitszeit. Pausieren und Abbrechen bleiben erreichbar.</p>`,
    async submit() {
      await page.ask('admin-backup-mirror-command', command);
      await page.refresh();
    },
    conflict: 'Nichts wurde überschrieben. Bitte schließen und den aktuellen Stand neu laden.',
  });

export function commands(
  page: Page,
  mirror: LocalMirrorState,
  jobs: readonly SystemBackupJob[],
  preview: boolean,
): TemplateResult {
  const { worker, desired, commandExpired, canEdit } = mirror;
  const isLocked = preview || !canEdit;
  // The PC takes one order at a time.
  const rests = isLocked || (desired !== undefined && !commandExpired);
  const complete = jobs.filter(({ state, manifestSha256 }) => state === 'completed' && manifestSha256);
  const options = complete.map(({ id, created, files }): readonly [id: string, words: string] => [
    id,
    `${toTheSecond(created)} · ${number(files)} Dateien`,
  ]);
  if (options.length === 0) options.push(['', 'Noch keine Systemsicherung']);
  const start = ({ currentTarget }: Event) => {
    const list = (currentTarget as Element).closest('.commands')?.querySelector('select');
    confirm(page, 'Lokale Sicherung anfordern', commandOf(mirror, 'start', list?.value));
  };
  const takeBack = () =>
    confirm(page, 'Noch nicht übergebenen Auftrag zurücknehmen', commandOf(mirror, 'cancel-pending'));
  return html`<div class="commands">
    <span class="pick wide"><select aria-label="Vollständige Serversicherung für lokale Kopie" ?disabled=${complete.length === 0}
      >${optionsOf(Object.fromEntries(options))}${chosen(complete[0]?.id ?? '')}</select>${icon('open', 's')}</span>
    <button type="button" class="btn line small" ?disabled=${rests || !takesOrder(worker, 'start') || complete.length === 0}
      @click=${start}>Lokale Kopie starten / vormerken</button>
    ${BUTTONS.map(
      (order) =>
        html`<button type="button" class="btn ${order === 'cancel' ? 'bad' : 'line'} small" ?disabled=${rests || !takesOrder(worker, order)}
          @click=${() => confirm(page, ORDERS[order], commandOf(mirror, order))}>${ORDERS[order]}</button>`,
    )}
    ${
      desired
        ? html`<button type="button" class="btn line small" ?disabled=${isLocked} @click=${takeBack}>Vormerkung zurücknehmen</button>`
        : nothing
    }
    <button type="button" class="btn quiet small" @click=${press(page, page.refresh)}>Status aktualisieren</button></div>`;
}
