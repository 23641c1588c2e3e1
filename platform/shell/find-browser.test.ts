// Which browser a profile has, and where that keeps its folders.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browserFor } from './find-browser.ts';

const HOME = '/home/mira';
const PROFILE = `${HOME}/.config/Tivora`;
const SNAPS_PLACE = `${HOME}/snap/chromium/common/Tivora`;
/** As Ubuntu's package of this name has it. */
const CALLS_SNAP = '/usr/bin/chromium-browser';
const SCRIPT = '#!/bin/sh\nif ! [ -x /snap/bin/chromium ]; then exit 1; fi\nexec /snap/bin/chromium "$@"\n';
const MAC_CHROME = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
const EDGE = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe';
const WINDOWS = { ProgramFiles: 'C:\\Program Files', 'ProgramFiles(x86)': 'C:\\Program Files (x86)' };

interface Case {
  readonly platform?: NodeJS.Platform;
  readonly files: readonly string[];
  readonly environment?: NodeJS.ProcessEnv;
  readonly profile?: string;
  /** Program and place; without the latter, the profile folder. Nothing if there is no browser. */
  readonly found?: readonly [string, string?];
}

const CASES: Readonly<Record<string, Case>> = {
  'Linux: the first by name, and not by folder': {
    files: ['/usr/bin/google-chrome', '/opt/bin/chromium'],
    found: ['/opt/bin/chromium'],
  },
  'Linux: none': { files: [MAC_CHROME] },
  'Linux: a named one': {
    files: ['/usr/bin/chromium', '/opt/own'],
    environment: { TIVORA_BROWSER: '/opt/own' },
    found: ['/opt/own'],
  },
  'Linux: a named one that isn’t there': {
    files: ['/usr/bin/chromium'],
    environment: { TIVORA_BROWSER: '/opt/own' },
  },
  'snap: can’t write to the profile folder': {
    files: ['/snap/bin/chromium'],
    found: ['/snap/bin/chromium', SNAPS_PLACE + PROFILE],
  },
  'snap: has a /tmp of its own': {
    files: ['/snap/bin/chromium'],
    profile: '/tmp/profile',
    found: ['/snap/bin/chromium', `${SNAPS_PLACE}/tmp/profile`],
  },
  'snap: stays where it can write': {
    files: ['/snap/bin/chromium', '/usr/bin/google-chrome'],
    profile: `${HOME}/profile`,
    found: ['/snap/bin/chromium'],
  },
  'snap: called by a script': {
    files: ['/snap/bin/chromium', CALLS_SNAP],
    environment: { PATH: '/usr/bin' },
    found: [CALLS_SNAP, SNAPS_PLACE + PROFILE],
  },
  'snap: missing behind its script': { files: [CALLS_SNAP] },
  'snap: beside a browser that has the profile': {
    files: ['/snap/bin/chromium', '/usr/bin/google-chrome'],
    found: ['/usr/bin/google-chrome'],
  },
  'snap: has the profile, and another browser has come': {
    files: ['/snap/bin/chromium', '/usr/bin/google-chrome', SNAPS_PLACE + PROFILE],
    found: ['/snap/bin/chromium', SNAPS_PLACE + PROFILE],
  },
  'macOS: among the applications': { platform: 'darwin', files: [MAC_CHROME], found: [MAC_CHROME] },
  'macOS: on the path before that': {
    platform: 'darwin',
    files: [MAC_CHROME, '/opt/bin/chromium'],
    found: ['/opt/bin/chromium'],
  },
  'Windows: Edge first': {
    platform: 'win32',
    files: ['C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe', EDGE],
    environment: WINDOWS,
    profile: 'C:\\Users\\mira\\AppData\\Roaming\\Tivora',
    found: [EDGE],
  },
};

for (const [name, { platform = 'linux', files, environment, profile = PROFILE, found }] of Object.entries(CASES)) {
  test(name, () => {
    const find = () =>
      browserFor(profile, {
        platform,
        environment: { PATH: '/usr/bin:/opt/bin:/snap/bin', ...environment },
        home: () => HOME,
        exists: (path) => files.includes(path),
        script: (path) => (path === CALLS_SNAP ? SCRIPT : ''),
      });
    if (!found) return assert.throws(find, { name: 'UserError' });
    const [program, place = profile] = found;
    assert.deepEqual(find(), { program, place });
  });
}
