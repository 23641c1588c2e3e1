// A browser for pages that stand alone. Starting one costs more than most tests of a page: a whole run shares two, where
// each test has its own context, and a test that runs by itself starts its own.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../platform/shell/find-browser.ts';
import { NEEDLESS_PROCESSES } from '../platform/shell/launch.ts';

const SHARED = 'TIVORA_TEST_BROWSER';
/** The flags for every browser that a test starts. */
export const TEST_FLAGS = ['--no-sandbox', `--disable-features=${NEEDLESS_PROCESSES}`];
/** These pages live for seconds: code that is made faster beside them is ready when they are gone. */
const SHORT_LIVED = '--js-flags=--no-opt --no-maglev --single-threaded';
const how = () => ({
  executablePath: findBrowser(),
  args: [...TEST_FLAGS, SHORT_LIVED, '--use-fake-ui-for-media-stream', '--use-fake-device-for-media-stream'],
});

/** Opens a browser, which has to be closed even if it is shared: its pages go then. */
export function openBrowser(): Promise<Browser> {
  const shared = process.env[SHARED]?.split(' ') ?? [];
  const address = shared[process.pid % shared.length];
  return address ? chromium.connect(address) : chromium.launch(how());
}

/** A single browser for all tests would have more to do than one core can. */
const BROWSERS = 2;

/** Shares browsers among all tests that this process starts from now on. They end with it, however it ends. */
export async function shareBrowsers(): Promise<() => Promise<void>> {
  const hosts = Array.from({ length: BROWSERS }, () =>
    spawn(process.execPath, [import.meta.filename], { stdio: ['pipe', 'pipe', 'inherit'] }),
  );
  const addresses = await Promise.all(hosts.map((host) => once(host.stdout, 'data')));
  process.env[SHARED] = addresses.map(([address]) => String(address).trim()).join(' ');
  return async () => {
    delete process.env[SHARED];
    for (const host of hosts) host.stdin.end();
    await Promise.all(hosts.map((host) => host.exitCode === null && once(host, 'exit')));
  };
}

if (import.meta.main) {
  const server = await chromium.launchServer(how());
  process.stdin.resume().once('end', () => server.close());
  console.log(server.wsEndpoint());
}
