// `npm test`: checks everything, quick things first. With words after it, only the test files that hold one of them.
import { spawnSync } from 'node:child_process';
import { check } from './check.ts';
import { projectFiles } from './files.ts';
import { ensureBrowser, ensureFirefox } from './system-packages.ts';

const wanted = process.argv.slice(2);
/** Elsewhere they run in wine. */
const onWindows = process.platform === 'win32';
const files = projectFiles('.test.ts').filter(
  (file) =>
    (onWindows || !file.endsWith('.windows.test.ts')) &&
    (wanted.length === 0 || wanted.some((word) => file.includes(word))),
);
const roads = files.filter((file) => file.startsWith('tests/'));
const others = files.filter((file) => !file.startsWith('tests/'));

ensureBrowser();
ensureFirefox();
const results: boolean[] = [];
if (wanted.length === 0) results.push(await check());
results.push(node('--test', '--test-timeout=120000', ...others));
if (wanted.length === 0) results.push(node('tools/wine.ts'));
// Roads start whole apps: few at a time, or they disturb each other.
results.push(node('--test', '--test-timeout=240000', '--test-concurrency=2', ...roads));
process.exitCode = results.every(Boolean) ? 0 : 1;

function node(...args: string[]): boolean {
  if (args.at(-1)?.startsWith('--')) return true;
  return spawnSync(process.execPath, args, { stdio: 'inherit' }).status === 0;
}
