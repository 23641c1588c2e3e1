// A screen that exists only in memory, with a window manager, for tests of real windows.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';

export interface TestScreen {
  /** Runs a program that controls the screen, and gives what it printed. */
  control(program: string, ...args: string[]): string;
  close(): void;
}

/** `npm test` installs what is missing. */
export const SCREEN_PROGRAMS = ['Xvfb', 'openbox', 'xdotool', 'xprop', 'xwininfo'];

const has = (program: string) => spawnSync('which', [program]).status === 0;

/** Opens a screen and sets `DISPLAY` to it. Gives nothing when the programs for it are missing. */
export async function openTestScreen(): Promise<TestScreen | undefined> {
  if (!SCREEN_PROGRAMS.every(has)) return undefined;
  const children: ChildProcess[] = [];
  // Without `-noreset`, Xvfb starts anew whenever its last client leaves, and throws out whoever is just coming.
  const flags = ['-noreset', '-nolisten', 'tcp'];
  // Without auto-repeat: on a busy machine a key is released late, and would write its letter twice.
  const server = spawn('Xvfb', ['-displayfd', '3', '-r', '-screen', '0', '1440x900x24', ...flags], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  children.push(server);
  const display = await new Promise<string>((resolve) =>
    server.stdio[3]?.once('data', (data) => resolve(`:${data}`.trim())),
  );
  process.env.DISPLAY = display;
  children.push(spawn('openbox', [], { stdio: 'ignore' }));
  const control = (program: string, ...args: string[]) => spawnSync(program, args, { encoding: 'utf8' }).stdout;
  for (let tries = 0; tries < 1000; tries++) {
    if (control('xprop', '-root', '_NET_CLIENT_LIST').includes('window id')) break;
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  const close = () => {
    for (const child of children.splice(0).reverse()) child.kill();
  };
  // The screen ends with the tests, also when they break off.
  process.once('exit', close);
  return { control, close };
}
