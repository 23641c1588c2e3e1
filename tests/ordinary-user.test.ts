// `npm start` for somebody without rights, whose project lies below their home folder. Tests often run as root, for whom
// the browser, the folders and the keys behave in other ways than for anybody who uses the app.
import assert from 'node:assert/strict';
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { cpSync, mkdirSync } from 'node:fs';
import { join, relative } from 'node:path';
import { connect, end } from './app.ts';
import { test } from './on-screen.ts';
import { temporary } from './temporary.ts';

/** Every Linux has this user, who owns nothing. */
const NOBODY = 65_534;
const someoneElse = process.getuid?.() === 0 ? { uid: NOBODY, gid: NOBODY } : {};
const PORTS = ['--remote-debugging-port=0', '--bridge-port=0', '--relay-port=0'];
const LEFT_BEHIND = ['.git', '.cache', 'build', 'tools/bench/node_modules'];

test('somebody without rights gets a window in which nothing stands above our page', async (t) => {
  const home = temporary();
  const project = join(home, 'tivora');
  const config = join(home, '.config');
  cpSync('.', project, {
    recursive: true,
    verbatimSymlinks: true,
    filter: (path) => !LEFT_BEHIND.includes(relative('.', path)),
  });
  mkdirSync(config);
  if ('uid' in someoneElse) execFileSync('chown', ['-R', `${NOBODY}:${NOBODY}`, home]);

  const start = (...more: readonly string[]): ChildProcess =>
    spawn('node_modules/.bin/node', ['tools/run.mjs', 'start', ...PORTS, ...more], {
      cwd: project,
      env: {
        PATH: process.env.PATH,
        DISPLAY: process.env.DISPLAY,
        TIVORA_BROWSER: process.env.TIVORA_BROWSER,
        HOME: home,
      },
      stdio: ['ignore', 'inherit', 'inherit'],
      ...someoneElse,
    });
  let app = start();
  // In most containers, nobody can build the browser's sandbox: there, the app says what to start it with, and ends.
  app.once('exit', () => (app = start('--no-sandbox')));
  t.after(() => end(app.removeAllListeners('exit'), 'SIGTERM'));

  const page = await connect(join(config, 'Tivora'));
  await page.waitForSelector('#welcome');
  const [window, ours] = await page.evaluate(() => [outerHeight, innerHeight]);
  assert.equal(ours, window, 'the browser shows something of its own');
});
