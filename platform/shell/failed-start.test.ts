// What a browser that doesn't come up is said to lack.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';
import { explainFailure, MissingSandbox } from './failed-start.ts';

const FIRST = new Error('The browser ended at once');
const BUS = '[7:9:0102/133246.1:ERROR:dbus/bus.cc:405] Failed to connect to the bus';

/** Stands in for a browser that writes these lines and ends. */
async function explain(code: number, ...lines: readonly string[]): Promise<unknown> {
  const script = `console.error(${JSON.stringify(lines.join('\n'))}); process.exit(${code})`;
  const browser = spawn(process.execPath, ['--eval', script, '--'], { stdio: 'ignore' });
  await once(browser, 'exit');
  return explainFailure(browser, FIRST);
}

test('a browser that doesn’t come up says why, in short', async () => {
  const noSandbox = '[7:7:0102/133246.2:FATAL:zygote_host_impl_linux.cc:130] No usable sandbox! If this is a …';
  assert.ok((await explain(1, BUS, noSandbox, '#0 0x55d0c0ffee')) instanceof MissingSandbox);

  const noScreen = '[7:7:0102/133246.2:ERROR:ozone_platform_x11.cc:257] Missing X server or $DISPLAY';
  const told = await explain(1, noScreen, BUS, '#0 0x55d0c0ffee', '  r8: 0000000000000000  r9: 0000000000000001');
  assert.equal((told as Error).message, `${process.execPath}: Missing X server or $DISPLAY`);

  assert.equal(await explain(0, noScreen), FIRST, 'this time it came up');
});
