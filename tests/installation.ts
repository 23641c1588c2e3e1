// An installation of the test's own: a starter, a program that an installer can replace, and the update worker.
import { execFileSync, spawn } from 'node:child_process';
import { cpSync, globSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { releaseInfo } from '../app/shared/updates/release-info.ts';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { buildApp } from '../tools/build-app.ts';
import { buildWorker, compileForWindows } from '../tools/build-worker.ts';
import { feedKey, releaseOf, trustFeeds } from '../tools/feed.ts';
import { pages } from './built-pages.ts';
import { until } from './waiting.ts';

const INSTALLER_SOURCE = 'app/desktop/updates/worker/fake-program.cs';
const INSTALLER_SIZE = 2_000_000;

export interface Installation {
  readonly dataDir: string;
  /** Starts the app as a person does. Settles when what was started has ended: a second start ends at once. */
  start(...args: readonly string[]): Promise<unknown>;
  /** Makes a release with a build number that is higher by so much. Its installer puts it in place, or fails. */
  release(number: number, fails?: 'fails'): ReturnType<typeof releaseOf>;
  /** How the installers were called. */
  installed(number: number): string | undefined;
  remove(): Promise<void>;
}

const script = (file: string, ...lines: readonly string[]) =>
  writeFileSync(file, ['#!/bin/sh', ...lines, ''].join('\n'), { mode: 0o755 });

export async function createInstallation(mapping: HostMapping): Promise<Installation> {
  mkdirSync('build', { recursive: true });
  // The folder lies below the checkout, where the program finds its packages.
  const folder = mkdtempSync(resolve('build/installation-'));
  const place = (name: string) => join(folder, name);
  const [starter, dataDir, updates] = [place('tivora.exe'), place('profile'), place('profile/updates')];
  mkdirSync(updates, { recursive: true });
  const key = feedKey(place('key'));
  cpSync(await pages(), place('pages'), { recursive: true });
  trustFeeds(place('pages'), key);
  await buildApp(place('program'));
  buildWorker(place('worker'));
  compileForWindows(INSTALLER_SOURCE, place('installer.exe'));
  writeFileSync(place('hosts.json'), JSON.stringify(mapping));
  const settings = {
    TIVORA_INSTALLED: '1',
    TIVORA_PROGRAM: starter,
    TIVORA_WORKER: place('worker'),
    TIVORA_RUNNER: 'mono',
    TIVORA_PAGES: place('pages'),
    TIVORA_DATA_DIR: dataDir,
    TIVORA_HOSTS: place('hosts.json'),
    // What the app tells the desktop stays in this folder.
    XDG_CONFIG_HOME: place('config'),
    XDG_DATA_HOME: place('data'),
    LANGUAGE: 'de',
  };
  script(
    starter,
    ...Object.entries(settings).map(([name, value]) => `export ${name}='${value}'`),
    `cd '${resolve('.')}'`,
    `exec '${process.execPath}' '${place('program/main.js')}' --headless --remote-debugging-port=0 --bridge-port=0 --relay-port=0 "$@"`,
  );

  const start = (...args: readonly string[]) =>
    new Promise((done) => spawn(starter, args, { stdio: 'ignore' }).once('exit', done));
  const installerOf = (number: number) => join(updates, `Tivora-Setup-1.9.${number}.exe`);
  return {
    dataDir,
    start,
    release(number, fails) {
      const build = releaseInfo.build + number;
      const installer = place(`installer-${number}.exe`);
      writeFileSync(installer, Buffer.concat([readFileSync(place('installer.exe')), Buffer.alloc(INSTALLER_SIZE)]));
      if (fails) writeFileSync(`${installerOf(number)}.exit`, '1');
      else {
        const next = place(`program-${number}`);
        cpSync(place('program'), next, { recursive: true });
        for (const file of globSync(join(next, '*.js'))) {
          writeFileSync(file, readFileSync(file, 'utf8').replaceAll(String(releaseInfo.build), String(build)));
        }
        const install = place(`install-${number}`);
        const replace = `rm -r '${place('program')}' && mv '${next}' '${place('program')}'`;
        // A shell waits for the app: in containers, nobody else may do that, and an ended app still counts as a running one.
        script(install, replace, `('${starter}' --updated; :) > /dev/null 2>&1 &`);
        writeFileSync(`${installerOf(number)}.runs`, install);
      }
      return releaseOf(installer, key, { version: `1.9.${number}`, build });
    },
    installed(number) {
      try {
        return readFileSync(`${installerOf(number)}.started`, 'utf8');
      } catch {
        return undefined;
      }
    },
    async remove() {
      await start('--quit-for-update');
      const list = () => execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' });
      await until(() => !list().includes(folder));
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
