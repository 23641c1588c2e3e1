// For tests: a recovery whose process is killed at a given step. Only steps that make, move or remove something count.
// The arguments are the folder with the profiles, the choice, and the number of the step.
import { type Writing, writing } from '../../../platform/files/safe-write.ts';
import { loadInspectProcess } from '../../../platform/system/processes.ts';
import { recover } from './recover.ts';

const [appData = '', choice = '', killStep = ''] = process.argv.slice(2);
let steps = 0;
const io: Writing = { ...writing };
for (const name of ['mkdirSync', 'renameSync', 'rmSync'] as const) {
  const real = writing[name] as (...values: unknown[]) => unknown;
  Object.assign(io, {
    [name](...values: unknown[]) {
      if (++steps === Number(killStep)) process.kill(process.pid, 'SIGKILL');
      return real(...values);
    },
  });
}
const inspect = await loadInspectProcess();
recover({ appData, choice, inspect, canMigrate: () => true, secure() {}, context() {} }, io);
