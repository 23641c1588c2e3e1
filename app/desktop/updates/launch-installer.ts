// Starts the worker that installs an update once the app has ended: the native one, or the script where that can't run.
import { join } from 'node:path';
import { startProgram } from '../../../platform/system/started-program.ts';
import { HandoffError, type HandoffTask, type Installation, type LaunchInstaller } from './handoff.ts';
import { digestOfApp, newAttempt, READY_TIMEOUT, takeBack, waitForWorker } from './handoff-attempt.ts';
import { launchNativeInstaller } from './native-update-worker.ts';

/** After these failures, another worker would fail as well, or meet the first one. */
const FINAL = ['UPDATE_NATIVE_INVALID_METADATA', 'UPDATE_NATIVE_CANCEL_UNCONFIRMED'];

/** PowerShell's full path: by its bare name, a planted file might start. */
const powerShell = () =>
  join(process.env.SystemRoot ?? 'C:\\Windows', 'System32\\WindowsPowerShell\\v1.0\\powershell.exe');

async function launchPowerShellInstaller(
  installer: string,
  { size, sha256, restartExecutable, onStatus }: HandoffTask,
  { worker: folder }: Pick<Installation, 'worker'>,
  start: typeof startProgram,
): Promise<string> {
  const attempt = newAttempt(installer);
  const { receipt, token } = attempt;
  onStatus({ phase: 'prepare-restart' });
  const restartSha256 = await digestOfApp(restartExecutable);
  const phase = 'start-update-worker';
  onStatus({ phase });
  const how = ['-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden', '-ExecutionPolicy', 'Bypass'];
  const task = ['-ParentId', String(process.pid), '-Installer', installer, '-Size', String(size), '-Sha256', sha256];
  const answers = ['-Receipt', receipt, '-Token', token, '-Launch'];
  const restart = ['-RestartExecutable', restartExecutable, '-RestartSha256', restartSha256];
  const script = ['-File', join(folder, 'update-handoff.ps1')];
  // A detached PowerShell would end before it has read the script. This one starts the worker by itself, and ends.
  const bootstrap = start(powerShell(), [...how, ...script, ...task, ...answers, ...restart], { detached: false });
  const failure = (message: string, code: string, at?: string) =>
    new HandoffError(message, { code: `UPDATE_${code}`, ...(at && { phase: at }) });
  try {
    await waitForWorker(attempt, {
      every: 75,
      within: READY_TIMEOUT,
      refuseEnded() {
        const problem = bootstrap.problem();
        if (problem) throw problem;
        if (!bootstrap.exitCode()) return;
        throw failure('Der Windows-Updateprozess konnte nicht gestartet werden.', 'BOOTSTRAP_EXITED', phase);
      },
      invalid: failure('Ungültige Update-Übergabe.', 'RECEIPT_INVALID'),
      failed: (at = phase) => failure('Die Windows-Übergabe konnte nicht vorbereitet werden.', 'WORKER_FAILED', at),
      late: failure(
        'Die Windows-Übergabe ist nicht bereit. Die bisherige App bleibt geöffnet.',
        'WORKER_TIMEOUT',
        'wait-worker',
      ),
    });
  } catch (error) {
    takeBack(attempt);
    bootstrap.stop();
    throw error;
  }
  bootstrap.leave();
  onStatus({ phase: 'worker-ready' });
  return receipt;
}

export const openLauncher =
  (installation: Installation, platform: string = process.platform, start = startProgram): LaunchInstaller =>
  async (installer, task) => {
    try {
      const receipt = await launchNativeInstaller(installer, task, installation, start);
      return { receipt, worker: 'native-v1' };
    } catch (error) {
      const { code, nativeStopped } = error as HandoffError;
      const hopeless = !nativeStopped || code === undefined || FINAL.includes(code);
      if (hopeless || platform !== 'win32') throw error;
      task.onStatus({ phase: 'native-worker-fallback', code, worker: 'powershell-v1' });
    }
    const receipt = await launchPowerShellInstaller(installer, task, installation, start);
    return { receipt, worker: 'powershell-v1' };
  };
