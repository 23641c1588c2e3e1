// When the installer archive is saved: on request, when somebody wants it to be there always, and then once for each
// new version.
import { fieldsOf } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { answer, type HandlersOf } from '../windows/handlers.ts';
import { emptyOr, noPayload } from './app-repair.ts';
import type { ArchiveProof } from './installer-archive.ts';

export interface ProvideParts {
  readonly config: Pick<AppSettings, 'recoveryZipAuto' | 'lastRecoveryZipBuild'>;
  /** The build of a newer release, if one is known. */
  newBuild(): number | undefined;
  download(): Promise<ArchiveProof>;
  readonly t: Translator;
  save(): void;
  push(): void;
}

export type ArchiveReply =
  | { readonly ok: true; readonly skipped: true }
  | { readonly ok: true; readonly download: ArchiveProof; readonly message: string }
  | { readonly ok: false; readonly error: string };

export interface ProvideArchive {
  readonly requests: HandlersOf<'download-archive' | 'archive-automatic'>;
  /** An update was loaded, or couldn't be. */
  afterStaging(): void;
}

export function createProvideArchive(parts: ProvideParts): ProvideArchive {
  const { config, t } = parts;
  let running = false;

  function isDue(): boolean {
    const build = parts.newBuild();
    return config.recoveryZipAuto && build !== undefined && !(config.lastRecoveryZipBuild >= build);
  }

  async function downloadRecoveryZip(force: boolean): Promise<ArchiveReply> {
    if (running) return { ok: false, error: 'Ein Installationsarchiv wird bereits vorbereitet.' };
    if (!force && !isDue()) return { ok: true, skipped: true };
    running = true;
    try {
      const download = await parts.download();
      config.lastRecoveryZipBuild = download.build;
      parts.save();
      const message = t('Das geprüfte Archiv {file} liegt im Downloads-Ordner. Es wurde nicht ausgeführt.', {
        file: download.fileName,
      });
      return { ok: true, download, message };
    } catch (error) {
      console.error(error);
      return {
        ok: false,
        error:
          'Das aktuelle Installationsarchiv konnte nicht vollständig geprüft und gespeichert werden. Bestehende Dateien wurden nicht überschrieben.',
      };
    } finally {
      running = false;
    }
  }
  const downloadSoon = (force: boolean) => void setImmediate(() => void downloadRecoveryZip(force));

  return {
    afterStaging: () => downloadSoon(false),
    requests: {
      'download-archive': {
        check: emptyOr('Diese Downloadaktion nimmt keine Parameter an.'),
        run: () => downloadRecoveryZip(true),
      },
      'archive-automatic': {
        check(value) {
          const { enabled, ...more } = fieldsOf(value);
          if (typeof enabled === 'boolean' && noPayload(more)) return { enabled };
          throw new UserError('Ungültige Download-Einstellung.');
        },
        run: ({ enabled }) =>
          answer(() => {
            config.recoveryZipAuto = enabled;
            parts.save();
            parts.push();
            if (enabled) downloadSoon(true);
            return { ok: true, enabled };
          }),
      },
    },
  };
}
