// Runs the server by itself: `node product-server/main.ts --data FOLDER [--port N] [--role NAME=moderator]`.
// `--reset-factor NAME` lets in an operator who has lost all that unlocks the console: they set it up anew.
// With `--shell`, owners may run commands of the system's from the Control Room.
// `--restore ID=FOLDER` starts no server: it fills the empty folder with what that backup holds, also beside a running one.
// `hosts.json` in its folder tells apps on this machine how to find it (`TIVORA_HOSTS`).
import { enableCompileCache } from 'node:module';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';

// Each module is compiled once, and not at every start and in every thread anew. The cache has to be on before they are
// read.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, '../.cache/compiled');
enableCompileCache(process.env.NODE_COMPILE_CACHE);
const { writeFileSafely } = await import('../platform/files/safe-write.ts');
const { restoreAs } = await import('./backup/restore.ts');
const { readCommandLine, SERVER_OPTIONS } = await import('./command-line.ts');
const { printMail } = await import('./mail.ts');
const { startProductServer } = await import('./server.ts');
const { endWithout } = await import('./storage.ts');

const { values } = readCommandLine({
  options: {
    data: { type: 'string' },
    port: { type: 'string' },
    restore: { type: 'string' },
    ...SERVER_OPTIONS,
  },
});
if (!values.data) {
  console.error('Which folder? --data FOLDER');
  process.exit(1);
}
if (values.restore !== undefined) process.exit(restoreAs(values.data, values.restore));
const server = await startProductServer({
  dataDir: values.data,
  port: Number(values.port ?? 0),
  roles: values.role ?? [],
  resetFactors: values['reset-factor'] ?? [],
  shell: values.shell,
  pages: 'build/web',
  appPages: 'build/pages',
  source: '.',
  extensions: 'build/extensions',
  onMail: printMail,
}).catch(endWithout);
// V8's room for new objects would grow with every crowd, and stay: some 50 MB that make nobody's answer quicker.
setFlagsFromString('--semi-space-growth-factor=1');
// The garbage of the start would stay for long, and V8 lets more lie beside it the more there is: some 28 MB.
setFlagsFromString('--expose-gc');
runInNewContext('gc')();
try {
  writeFileSafely(join(values.data, 'hosts.json'), JSON.stringify(server.mapping));
} catch (error) {
  console.error(`Apps on this machine can't be told where to find it: ${error}`);
}
console.log(`The product server answers on port ${server.port}.`);
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => void server.close().then(() => process.exit(0)));
}
