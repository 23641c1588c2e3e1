// How far a publication is, as the server tells it.

/** The stages in their order. The band is what a stage covers of the whole, in percent; 100 is its end alone. */
export const PUBLICATION_STAGES = [
  { id: 'prepare', label: 'Freigaben prüfen', band: [0, 3] },
  { id: 'verify', label: 'Paket prüfen', band: [3, 23] },
  { id: 'baseline', label: 'Ausgangsbasis prüfen', band: [23, 32] },
  { id: 'backup', label: 'Rückkehrstand sichern', band: [32, 52] },
  { id: 'reverify', label: 'Gesichertes Paket prüfen', band: [52, 65] },
  { id: 'rebaseline', label: 'Dateikonflikte ausschließen', band: [65, 70] },
  { id: 'copy', label: 'Übernehmen und prüfen', band: [70, 97] },
  { id: 'finalize', label: 'Veröffentlichung abschließen', band: [97, 99] },
] as const;
export type PublicationStage = (typeof PUBLICATION_STAGES)[number]['id'];

/** The areas in the order in which they are shown. */
export const PUBLISHED_AREAS = [
  { id: 'website', label: 'Website' },
  { id: 'webapp', label: 'Web-App' },
  { id: 'pcapp', label: 'PC-App' },
  { id: 'controlroom', label: 'Control Room' },
  { id: 'server', label: 'Servertechnik' },
  { id: 'plugin', label: 'Browser-Plugin' },
] as const;
export type PublishedArea = (typeof PUBLISHED_AREAS)[number]['id'];

export interface TransferCount {
  /** The counts of what is done are confirmed. */
  readonly known?: boolean;
  readonly filesDone?: number;
  readonly filesTotal?: number;
  readonly bytesDone?: number;
  readonly bytesTotal?: number;
}

export interface AreaProgress {
  /** The area has files to publish. */
  readonly changed?: boolean;
  readonly transfer?: TransferCount;
  readonly stage?: { readonly phase?: string; readonly filesDone?: number; readonly filesTotal?: number };
}

/** Times are Unix seconds. */
export interface PublicationProgress {
  /** Id and digest are those of the working state. */
  readonly id?: string;
  readonly digest?: string;
  readonly phase?: PublicationStage | 'idle' | 'complete' | 'failed' | 'interrupted' | 'stopped';
  /** The stage in which it stopped. */
  readonly failedPhase?: PublicationStage;
  readonly workerState?: 'queued' | 'active' | 'unknown' | 'inactive';
  readonly recoverable?: boolean;
  readonly running?: boolean;
  /** The percentage of the whole publication. */
  readonly operationPercent?: number;
  /** These five are about the current stage: percent, bytes and files. */
  readonly stagePercent?: number;
  readonly bytesDone?: number;
  readonly bytesTotal?: number;
  readonly done?: number;
  readonly total?: number;
  readonly started?: number;
  readonly updated?: number;
  /** Orders records of the same time. */
  readonly sequence?: number;
  readonly serverNow?: number;
  readonly version?: string;
  readonly txid?: string;
  readonly message?: string;
  readonly file?: string;
  readonly transfer?: TransferCount;
  readonly areas?: Readonly<Partial<Record<PublishedArea, AreaProgress>>>;
  /** Never from the server: the page shows this one until its first answer. */
  readonly localPending?: boolean;
}
