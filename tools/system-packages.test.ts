import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../tests/temporary.ts';

const onLinux = { skip: process.platform !== 'linux' && 'Other systems let every browser build its sandbox' };

test(
  'no browser is fetched that can’t protect anybody from websites, and one that was fetched goes on where it can',
  onLinux,
  () => {
    const folder = temporary();
    const browsers = join(folder, 'browsers');
    const run = (words: string) =>
      spawnSync(process.execPath, ['--input-type=module', '--eval', words], {
        encoding: 'utf8',
        env: {
          ...process.env,
          PATH: folder,
          TIVORA_BROWSER: undefined,
          PLAYWRIGHT_BROWSERS_PATH: browsers,
          PLAYWRIGHT_DOWNLOAD_HOST: 'http://127.0.0.1:1',
        },
      });
    const ensure = (needsSandbox: boolean) => {
      const words = `import { ensureBrowser } from './tools/system-packages.ts'; await ensureBrowser(${needsSandbox})`;
      const { status, stderr } = run(words);
      return status === 0 ? 'goes on' : stderr;
    };
    const endWith = (program: string, status: number) =>
      writeFileSync(program, `#!/bin/sh\nexit ${status}`, { mode: 0o755 });
    const bothWays = /snap install chromium.*\n.*--no-sandbox/;

    endWith(join(folder, 'unshare'), 1);
    assert.match(ensure(true), bothWays);
    assert.equal(existsSync(browsers), false);

    const fetched = run(
      "import { chromium } from 'playwright-core'; console.log(chromium.executablePath())",
    ).stdout.trim();
    mkdirSync(dirname(fetched), { recursive: true });
    endWith(fetched, 1);
    assert.match(ensure(true), bothWays);
    assert.equal(ensure(false), 'goes on', 'without a screen, the app does without a sandbox');
    endWith(fetched, 0);
    assert.equal(ensure(true), 'goes on', 'somebody has told the system of this browser');
  },
);
