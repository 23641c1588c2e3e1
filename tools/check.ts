// Types, lint, format and the rules between folders, side by side.
import { spawn } from 'node:child_process';
import { join } from 'node:path';

export const bin = (name: string): string =>
  join('node_modules/.bin', process.platform === 'win32' ? `${name}.cmd` : name);
/** Checks a project's types. From the second time on, only what has changed is looked at. */
const typed = (project: string): [string, string[]] => {
  const known = join('.cache/types', `${project.replaceAll(/[./]/g, '_')}.json`);
  return [bin('tsc'), ['-p', project, '--incremental', '--tsBuildInfoFile', known]];
};
const CHECKS: Readonly<Record<string, [string, string[]]>> = {
  'lint and format': [bin('biome'), ['ci', '--colors=off', '--error-on-warnings', '.']],
  imports: [process.execPath, ['tools/check-imports.ts']],
  'who gets the focus': [process.execPath, ['tools/check-focus.ts']],
  'types of the main process': typed('.'),
  'types of what runs everywhere': typed('app/shared'),
  'types of the pages': typed('app/desktop/ui'),
  'types of the extension': typed('app/extensions'),
  'types of the tests': typed('tests'),
};

async function run(name: string, [command, args]: [string, string[]]): Promise<boolean> {
  const child = spawn(command, args, { shell: process.platform === 'win32' });
  const output: Buffer[] = [];
  child.stdout.on('data', (part: Buffer) => output.push(part));
  child.stderr.on('data', (part: Buffer) => output.push(part));
  const status = await new Promise<number | null>((resolve) => child.on('close', resolve));
  console.log(`${status === 0 ? '✔' : '✖'} ${name}`);
  if (status !== 0) console.log(Buffer.concat(output).toString().trim());
  return status === 0;
}

export async function check(): Promise<boolean> {
  const results = await Promise.all(Object.entries(CHECKS).map(([name, command]) => run(name, command)));
  return results.every(Boolean);
}

if (import.meta.main) process.exitCode = (await check()) ? 0 : 1;
