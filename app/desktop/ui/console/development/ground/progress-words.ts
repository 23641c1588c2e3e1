// What the panel of a publication says beside its bars.
import { number } from '../../../../../shared/console/formats.ts';
import {
  type AreaProgress,
  megabytes,
  type ProgressModel,
  SILENT_FOR,
  type Transfer,
} from '../../../../../shared/console/publication-model.ts';
import { PUBLICATION_STAGES, type PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import { BYTES } from '../../../../../shared/formats.ts';

const NONE = '—';

export function transferWords(count: Transfer | null): string {
  if (!count) return 'Noch nicht gesondert gemeldet';
  const [files, data] = count.known ? [number(count.filesDone), megabytes(count.bytesDone)] : [NONE, NONE];
  return `${files} von ${number(count.filesTotal)} Dateien · ${data} von ${megabytes(count.bytesTotal)}`;
}

export function areaStageWords({ changed, stage }: AreaProgress, complete: boolean): string {
  if (changed && complete) return 'Abgeschlossen';
  const known = PUBLICATION_STAGES.find(({ id }) => id === stage?.phase);
  if (!stage || !known) return '';
  if (stage.filesTotal === 0) return `${known.label} · für diesen Bereich kein Dateischritt`;
  return `${known.label} · ${number(stage.filesDone)} von ${number(stage.filesTotal)} Dateien`;
}

export function detailWords(record: PublicationProgress, { complete, percent }: ProgressModel, version = ''): string {
  if (complete) return `Version ${record.version || version} ist vollständig veröffentlicht.`;
  if (record.phase === 'failed') return record.message || 'Der gesicherte Vorgang wurde angehalten.';
  if (record.phase === 'interrupted') {
    return 'Der bestätigte Vorgang kann fortgesetzt werden. Es wird keine neue Veröffentlichung automatisch gestartet.';
  }
  if (percent === 100) {
    return 'Dateien vollständig übertragen. Die Veröffentlichung wird noch geprüft und abgeschlossen.';
  }
  return 'Große PC-Pakete zählen bei der Datenmenge entsprechend stärker. Die Veröffentlichung ist erst nach dem Abschluss aller Schritte fertig.';
}

function stageBytes(value: number): string {
  if (value < BYTES.MiB) return `${number(value)} Bytes`;
  return `${(value / BYTES.MiB).toLocaleString('de-DE', { maximumFractionDigits: 1 })} MiB`;
}

/** What the server tells of the step that runs; nothing is guessed. */
export function stepWords({ file, bytesDone = 0, bytesTotal = 0, done = 0, total = 0 }: PublicationProgress): string[] {
  const across = Math.min(bytesTotal, Math.max(0, bytesDone));
  return [
    file ? `Aktuelle Datei: ${file}` : '',
    bytesTotal > 0 ? `In diesem Schritt: ${stageBytes(across)} von ${stageBytes(bytesTotal)}` : '',
    total > 0 ? `${number(done)} von ${number(total)} Dateien in diesem Schritt` : '',
  ].filter(Boolean);
}

export function activityWords({ localPending }: PublicationProgress, { worker, age, ageText }: ProgressModel): string {
  if (localPending) return 'Veröffentlichung angefragt · Serverbestätigung wird abgerufen.';
  const active = age >= SILENT_FOR ? `letzter Fortschritt vor ${ageText}.` : 'Status wird regelmäßig geprüft.';
  const words: Readonly<Record<typeof worker, string>> = {
    complete: 'Alle Veröffentlichungsschritte abgeschlossen.',
    failed: 'Die Veröffentlichung ist angehalten.',
    queued: 'Auftrag gespeichert · wartet auf den Serverarbeiter.',
    active: `Serverarbeiter aktiv · ${active}`,
    unknown: 'Aktivität derzeit unbestätigt · letzter bestätigter Fortschritt bleibt sichtbar.',
    interrupted: 'Serverarbeiter inaktiv · eine bestätigte Wiederaufnahme ist möglich.',
    stopped: 'Serverarbeiter inaktiv · letzter bestätigter Stand.',
  };
  return words[worker];
}
