// The start that repairs: nothing of the app but one window, in which somebody chooses the profile to go on with.
import { join } from 'node:path';
import { entryAt, removeFolder } from '../../../platform/files/folders.ts';
import type { Caller, PageShell, Shell, ShellOptions, ShellWindow } from '../../../platform/shell/shell.ts';
import { ThreadGone } from '../../../platform/system/thread.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { Catalogue, Recovered, RecoveryProgress, RepairFailure } from '../../shared/recovery/repair-window.ts';
import { BASE } from '../settings/recovery-lock.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { createPageServer } from '../windows/serve-pages.ts';

const PAGE = '/desktop/ui/repair-window.html';
const LONGEST_ID = 100;
const LONGEST_FAILURE = 600;

export interface RepairParts {
  /** The browser that shows the window, in a folder that is nobody's profile. */
  openShell(options: Pick<ShellOptions, 'preload' | 'serve' | 'dataDir'>): Promise<Shell>;
  readonly dataDir: string;
  /** The installed program's pages: an interface that came later may be what is wrong. */
  readonly pages: string;
  readonly appData: string;
  /** Why the app couldn't start, or that somebody wanted the repair. */
  readonly reason: string;
  readonly language: string;
  readonly t: Translator;
  /** Lists the profiles, or takes one over. */
  run<Choice extends string | undefined>(
    choice: Choice,
    onProgress: (progress: RecoveryProgress) => void,
  ): Promise<Choice extends string ? Recovered : Catalogue>;
  openPath(path: string): Promise<void>;
  relaunch(): void;
  exit(code: number): void;
  /** Calls `end` when somebody outside wants the app to end. */
  onSignal(end: () => void): void;
}

/** The text of this function runs in the page before its own scripts. */
function installBridge(): void {
  const page = globalThis as unknown as { readonly shell: PageShell; readonly top: unknown; readonly self: unknown };
  const { shell } = page;
  if (page.top !== page.self) return;
  const bridge = Object.freeze({
    request: (value: unknown) => shell.invoke('repair', value),
    progress: (listener: (value: unknown) => void) => shell.on('repair-progress', listener),
  });
  Object.defineProperty(page, 'TivoraRepair', { value: bridge });
}

const refusal = (error: string): RepairFailure => ({ ok: false, error });

export async function openRepair(parts: RepairParts): Promise<void> {
  const { appData, dataDir, t } = parts;
  const shell = await parts.openShell({
    dataDir,
    preload: `(${installBridge})();`,
    serve: createPageServer(
      () => parts.pages,
      () => shell.mediaOrigin,
    ),
  });
  let busy = false;
  let complete = false;
  const tell = (progress: Pick<RecoveryProgress, 'stage'>) => {
    if (!window.closed) window.send('repair-progress', progress);
  };

  async function recover(id: unknown): Promise<Recovered | RepairFailure> {
    if (busy || typeof id !== 'string' || id.length > LONGEST_ID) return refusal(t('Bitte ein Profil auswählen.'));
    busy = true;
    try {
      const choice = await shell.ask(window, {
        title: t('Profil ausdrücklich auswählen'),
        text: t('Dieses Profil künftig verwenden?'),
        detail: t(
          'Beide vorhandenen Profile werden vollständig und getrennt gesichert. Es werden keine Profile zusammengeführt und keine Originaldaten gelöscht. Das ausgewählte Profil wird nach erfolgreicher SHA-Prüfung als Tivora-Profil übernommen.',
        ),
        buttons: [t('Ausgewähltes Profil verwenden'), t('Abbrechen')],
        careful: true,
      });
      if (choice !== 0) return { ok: false, cancelled: true };
      const recovered = await parts.run(id, tell);
      complete = true;
      return recovered;
    } finally {
      busy = false;
      if (window.closed) void end();
    }
  }

  async function openBackups() {
    const folder = join(appData, BASE);
    if (!entryAt(folder)) return refusal(t('Es wurde noch keine Sicherung angelegt.'));
    try {
      await parts.openPath(folder);
      return { ok: true };
    } catch {
      return refusal(t('Der Sicherungsordner konnte nicht geöffnet werden.'));
    }
  }

  async function answer({ window: from, mainFrame }: Caller, value: unknown): Promise<unknown> {
    const { action, id } = isRecord(value) && from === window && mainFrame ? value : {};
    if (action === 'list') {
      if (busy) return refusal(t('Die Reparatur läuft bereits.'));
      return { ok: true, ...(await parts.run(undefined, tell)), reason: parts.reason };
    }
    if (action === 'recover') return recover(id);
    if (action === 'restart' && complete && !busy) {
      // A double click must start only one app.
      complete = false;
      parts.relaunch();
      // The page gets its answer first.
      setImmediate(() => void end());
      return { ok: true };
    }
    if (action === 'open-backups' && !busy) return openBackups();
    return refusal('Nicht zugelassen.');
  }
  shell.handle('repair', (from, value) =>
    answer(from, value).catch((error) => {
      if (error instanceof ThreadGone) {
        return refusal(t('Der Reparaturprozess wurde unterbrochen. Alle vorhandenen Sicherungen bleiben erhalten.'));
      }
      return refusal(String(error instanceof Error ? error.message : error).slice(0, LONGEST_FAILURE));
    }),
  );

  let ending = false;
  // Even in the middle of a recovery this is safe: the next start finds its way.
  parts.onSignal(() => void end());
  async function end(): Promise<void> {
    if (ending) return;
    ending = true;
    await shell.quit().catch(() => {});
    removeFolder(dataDir);
    parts.exit(0);
  }

  const window: ShellWindow = await shell.open({
    path: `${PAGE}?lang=${parts.language}`,
    place: ([screen]) => {
      const { x, y, width, height } = screen?.work ?? { x: 0, y: 0, width: 760, height: 660 };
      const size = { width: Math.min(width, 760), height: Math.min(height, 660) };
      return { x: x + (width - size.width) / 2, y: y + (height - size.height) / 3, ...size };
    },
    minSize: { width: 480, height: 480 },
  });
  window.onCloseRequest(() => {
    if (busy) tell({ stage: 'Die geprüfte Übernahme läuft. Bitte das Fenster geöffnet lassen.' });
    return !busy;
  });
  // The window's browser may die. A recovery goes on to its end all the same: folders may be on their way.
  const closed = () => {
    if (!busy) void end();
  };
  window.on('closed', closed);
  shell.on('gone', closed);
}
