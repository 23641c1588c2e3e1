// The backups that are there. Their lists never change, so each is looked into once.
import type { BackupInventoryEntry, InventoryState } from '../../../app/shared/console/storage-actions.ts';
import { namesIn } from '../../../platform/files/folders.ts';
import { type ManifestFile, manifestsIn, type Summary, summaryOf } from '../../backup/manifests.ts';
import { seconds } from '../../seconds.ts';

export interface WholeBackup extends ManifestFile {
  readonly summary: Summary;
}

export interface BackupInventory {
  readonly state: InventoryState;
  /** The newest backup comes first. */
  readonly backups: readonly WholeBackup[];
}

export function createInventory(place: string): () => Promise<BackupInventory> {
  let summaries: ReadonlyMap<string, Summary> = new Map();
  return async () => {
    let manifests: ManifestFile[];
    try {
      manifests = manifestsIn(place);
    } catch (error) {
      console.error(error);
      return { state: 'unreadable', backups: [] };
    }
    const summarized = await Promise.all(
      manifests.map(async (manifest) => {
        const summary = summaries.get(manifest.path) ?? (await summaryOf(manifest));
        return summary ? [{ ...manifest, summary }] : [];
      }),
    );
    const backups = summarized.flat();
    summaries = new Map(backups.map(({ path, summary }) => [path, summary]));
    const isThere = namesIn(place).length > 0;
    return { state: backups.length < manifests.length ? 'partial' : isThere ? 'ok' : 'missing', backups };
  };
}

export const entryOf = ({ id, name, summary }: WholeBackup): BackupInventoryEntry => ({
  id,
  name,
  kind: 'database',
  at: seconds(summary.at),
  bytes: summary.bytes,
  files: summary.files,
});
