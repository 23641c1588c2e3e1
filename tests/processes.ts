// Which processes have to do with a folder: on Linux and macOS, `ps` tells.
import { execFileSync } from 'node:child_process';

/** Those whose command line names the folder. */
export function processesOf(folder: string): { id: number; command: string }[] {
  const list = execFileSync('ps', ['-e', '-ww', '-o', 'pid=', '-o', 'args='], { encoding: 'utf8' });
  return list
    .split('\n')
    .filter((line) => line.includes(folder))
    .map((line) => ({ id: Number.parseInt(line, 10), command: line }));
}
