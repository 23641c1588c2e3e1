// The way out when the interface doesn't come up. It needs no page, no network and no profile.
import type { ShowBox } from '../../../platform/shell/box.ts';
import type { Translator } from '../startup/native-ui-language.ts';

const ONCE = ['--repair-profile', '--hidden', '--quit-for-update', '--updated'];
/** The argument that tells when the run before this one ended by a failure. */
export const FAILED_AT = '--failed-at=';

/** The arguments of the next start: what was meant for this one alone goes. */
export const argumentsFor = (args: readonly string[], { repair = false } = {}): string[] => [
  ...args.filter((arg) => !ONCE.includes(arg) && !arg.startsWith(FAILED_AT)),
  ...(repair ? ['--repair-profile'] : []),
];

export type RecoveryOutcome =
  | { readonly action: 'retry' | 'profile-help' | 'closed' }
  | { readonly action: 'renderer-retry'; readonly restored: boolean };

export interface RecoveryParts {
  readonly showBox: ShowBox;
  readonly t: Translator;
  readonly args: readonly string[];
  /** Why the start failed, if that is known. */
  readonly reason?: string;
  /** Whether the next start shows another interface than this one. */
  restoreInterface?(): boolean;
  relaunch(args: readonly string[]): void;
  /** Ends the app at once: nothing since the last save is worth keeping. */
  exit(code: number): void;
}

export async function recover(parts: RecoveryParts): Promise<RecoveryOutcome> {
  const { showBox, t, args, reason, relaunch, exit } = parts;
  const end = <Outcome extends RecoveryOutcome>(outcome: Outcome, next?: readonly string[]): Outcome => {
    if (next) relaunch(next);
    exit(next ? 0 : 1);
    return outcome;
  };
  const choice = await showBox({
    title: t('Tivora · Start wiederherstellen'),
    text: t('Tivora konnte die Oberfläche nicht vollständig starten.'),
    detail: [
      reason,
      t(
        'Deine Profile bleiben erhalten. Versuche den Start erneut oder verwende die mitgelieferte Reparaturhilfe. Dafür ist kein zusätzlicher Download nötig. Eine Profilübernahme erfolgt nur nach deiner ausdrücklichen Auswahl.',
      ),
    ]
      .filter(Boolean)
      .join('\n'),
    buttons: [t('Erneut starten'), t('Letzte funktionierende Oberfläche'), t('Profilhilfe öffnen'), t('Schließen')],
  }).catch(() => undefined);

  if (choice === 0) return end({ action: 'retry' }, argumentsFor(args));
  if (choice === 2) return end({ action: 'profile-help' }, argumentsFor(args, { repair: true }));
  if (choice !== 1) return end({ action: 'closed' });

  let restored = false;
  try {
    restored = parts.restoreInterface?.() ?? false;
  } catch {
    // Told below: there is no other interface to show.
  }
  if (!restored) {
    await showBox({
      title: t('Tivora · Oberfläche erneut starten'),
      text: t('Ein gesonderter Oberflächenstand ist nicht verfügbar. Der erneute Start verändert keine Profile.'),
      buttons: [t('Neu starten')],
    }).catch(() => undefined);
  }
  return end({ action: 'renderer-retry', restored }, argumentsFor(args));
}
