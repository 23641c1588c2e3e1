// Notices: as Windows' own toasts, else as a balloon at the tray's icon.
import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import type { Notice } from '../system.ts';
import type { WindowsTray } from './tray.ts';

const LONGEST = 10_000;
/** Exit codes of the process that shows a toast; with any other it did not work. */
export const SHOWN = 0;
/** The user, or the firm, wants no notifications from us. */
export const UNWANTED = 3;

/** Gives the exit code of the process that shows the toast, or null when it never came to its end. */
function showToast(appId: string, xml: string): Promise<number | null> {
  return new Promise((done) => {
    const program = fileURLToPath(new URL('./toast.ts', import.meta.url));
    const child: ChildProcess = spawn(process.execPath, [program], {
      stdio: ['pipe', 'ignore', 'ignore'],
      windowsHide: true,
      timeout: LONGEST,
    });
    child.unref();
    child.once('error', () => done(null));
    child.once('exit', done);
    child.stdin?.on('error', () => {});
    child.stdin?.end(JSON.stringify({ appId, xml }));
  });
}

export async function notify(
  { title, body, toastXml, onClick }: Notice,
  appId: string | undefined,
  tray: WindowsTray | undefined,
): Promise<(() => void) | undefined> {
  const outcome = toastXml && appId ? await showToast(appId, toastXml) : null;
  if (outcome === UNWANTED) return undefined;
  if (outcome !== SHOWN && !tray?.balloon({ title, body, onClick })) return undefined;
  // There is nothing to take back: toasts and balloons go by themselves, and a click on an old one does no harm.
  return () => {};
}
