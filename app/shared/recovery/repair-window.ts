// What the window that repairs profiles and the main process say to each other.

export interface CatalogueItem {
  readonly id: string;
  readonly label: string;
  readonly directory: string;
  /** ISO 8601. */
  readonly lastModified: string;
  readonly files: number;
  readonly bytes: number;
  readonly backup: boolean;
  /** Whether a profile has settings. */
  readonly settings?: boolean;
  /** Nobody can read the settings, nor their last good copy: this choice begins new ones. */
  readonly damaged?: boolean;
  /** What a backup's digest was when it was proven. */
  readonly sha256?: string;
}

export interface Catalogue {
  readonly items: readonly CatalogueItem[];
  readonly backupDirectory: string;
}

export interface RecoveryProgress {
  /** What is being done, in German. */
  readonly stage: string;
  readonly files: number;
  readonly totalFiles: number;
  readonly bytes: number;
  readonly totalBytes: number;
}

export interface Recovered {
  readonly ok: true;
  readonly directory: string;
  /** Holds the copies of this run, and the folders that were there before. */
  readonly backupDirectory: string;
  readonly files: number;
  readonly bytes: number;
  readonly sha256: string;
  readonly merged: false;
  readonly originalsRetained: true;
}

export type RepairFailure = { readonly ok: false; readonly error?: string; readonly cancelled?: true };

export interface RepairRequests {
  list: { readonly ok: true; readonly reason: string } & Catalogue;
  recover: Recovered;
  restart: { readonly ok: true };
  'open-backups': { readonly ok: true };
}
export type RepairAction = keyof RepairRequests;

export interface RepairBridge {
  request<Action extends RepairAction>(value: {
    readonly action: Action;
    /** The profile to go on with. */
    readonly id?: string;
  }): Promise<RepairRequests[Action] | RepairFailure>;
  /** Only the stage is told when nothing is counted. */
  progress(listener: (progress: Partial<RecoveryProgress> & Pick<RecoveryProgress, 'stage'>) => void): () => void;
}
