// `npm run format`: formats every file, and sorts its imports.
import { spawnSync } from 'node:child_process';
import { bin } from './check.ts';

const options = { stdio: 'inherit', shell: process.platform === 'win32' } as const;
process.exitCode = spawnSync(bin('biome'), ['check', '--write', '.'], options).status ?? 1;
