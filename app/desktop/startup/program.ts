// Where the installed program's own files lie.
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import program from '../../../package.json' with { type: 'json' };

const desktop = dirname(dirname(fileURLToPath(import.meta.url)));

export const PROGRAM = {
  executable: process.execPath,
  /** The app's own folder; its `package.json` lies beside it. */
  folder: dirname(desktop),
  version: program.version,
  /** An installation has its pages beside the program; a checkout builds them. */
  pages: process.env.TIVORA_PAGES || join(desktop, '../../build/pages'),
  /** The browser extension's builds, one folder for each kind of browser. */
  extensions: process.env.TIVORA_EXTENSIONS || join(desktop, '../../build/extensions'),
  /** The user guide, a page for each language. */
  guide: process.env.TIVORA_GUIDE || join(desktop, '../../build/web'),
  connection: join(desktop, 'connection.json'),
  /** Only an installation may change what the desktop starts and opens. */
  installed: process.env.TIVORA_INSTALLED === '1',
  /** What starts an installation, such as "…/Tivora.exe". */
  starter: process.env.TIVORA_PROGRAM ?? '',
  /** The folder with what installs an update once the app has ended. */
  worker: process.env.TIVORA_WORKER ?? '',
  /** Runs Windows programs where the system doesn't. */
  runner: process.env.TIVORA_RUNNER ?? '',
} as const;

export type Program = typeof PROGRAM;
