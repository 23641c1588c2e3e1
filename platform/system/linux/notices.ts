// Notifications through the desktop's own service. A small program waits beside each one for its click.
import { type ChildProcess, spawn } from 'node:child_process';
import { Socket } from 'node:net';
import type { Notice, System } from '../system.ts';

/** Some desktops keep a notification for days: the oldest give way. */
const MOST = 20;
/** Milliseconds. Without a notification service the program gives up sooner. */
const REFUSED = 300;

export function createNotify(environment: NodeJS.ProcessEnv): System['notify'] {
  const openNotices = new Set<ChildProcess>();
  const withdraw = (child: ChildProcess) => {
    openNotices.delete(child);
    // On SIGINT the program takes its notification back. After any other signal it would stay, with a dead click.
    child.kill('SIGINT');
  };
  process.once('exit', () => openNotices.forEach(withdraw));

  return (notice) =>
    new Promise((done) => {
      const child: ChildProcess = spawn('notify-send', argumentsOf(notice), {
        env: environment,
        stdio: ['ignore', 'pipe', 'ignore'],
      });
      child.unref();
      if (child.stdout instanceof Socket) child.stdout.unref();
      openNotices.add(child);
      for (const old of openNotices) if (openNotices.size > MOST) withdraw(old);
      const taken = setTimeout(() => done(() => withdraw(child)), REFUSED);
      const finish = (code: number | null) => {
        clearTimeout(taken);
        openNotices.delete(child);
        done(code === 0 ? () => {} : undefined);
      };
      child.once('error', () => finish(1));
      child.once('exit', finish);
      child.stdout?.on('data', (chosen: Buffer) => {
        if (chosen.toString().trim() === 'default') notice.onClick();
      });
    });
}

function argumentsOf({ title, body, silent, icon }: Notice): string[] {
  // The desktop reads the text as simple HTML, and the program before it undoes backslashes.
  const text = body.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\\', '\\\\');
  return [
    '--app-name=Tivora',
    '--wait',
    '--action=default=Tivora',
    ...(icon ? [`--icon=${icon}`] : []),
    ...(silent ? ['--hint=boolean:suppress-sound:true'] : []),
    '--',
    title,
    text,
  ];
}
