// Puts the main process into one file, `build/app/main.js`: reading its 200 modules takes longer than all else that
// the app does before its window is there. `app/desktop/main.ts` starts as well, only later.
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, relative, resolve } from 'node:path';
import { build, type Plugin } from 'esbuild';
import { licencesOf } from './licences.ts';

/** Lets modules find pictures, workers and the like, which stay beside their sources. */
const places = (target: string): Plugin => ({
  name: 'places',
  setup({ onLoad }) {
    onLoad({ filter: /\.ts$/ }, ({ path }) => {
      const contents = readFileSync(path, 'utf8');
      if (!contents.includes('import.meta')) return undefined;
      const place = JSON.stringify(relative(target, path).replaceAll('\\', '/'));
      return {
        contents: contents
          .replaceAll('import.meta.url', `new URL(${place}, import.meta.url).href`)
          // No module but `main.ts` is ever started, and that one doesn't ask.
          .replaceAll('import.meta.main', 'false'),
        loader: 'ts',
      };
    });
  },
});

/** Reads `node:crypto` only at the first call. That takes 10 ms, and by then the browser is on its way. */
const laterCrypto: Plugin = {
  name: 'later',
  setup({ onResolve, onLoad }) {
    onResolve({ filter: /^node:crypto$/ }, ({ path }) => ({ path, namespace: 'later' }));
    onLoad({ filter: /^/, namespace: 'later' }, ({ path }) => ({
      contents: Object.keys(process.getBuiltinModule(path) ?? {})
        // Only functions can be put off like this. Classes are left out, and the build fails where one is imported.
        .filter((name) => /^[a-z]/.test(name))
        .map((name) => `export const ${name} = (...given) => process.getBuiltinModule('${path}').${name}(...given);`)
        .join('\n'),
    }));
  },
};

export async function buildApp(target = 'build/app'): Promise<string> {
  rmSync(target, { recursive: true, force: true });
  const { metafile } = await build({
    entryPoints: ['app/desktop/main.ts'],
    outdir: target,
    bundle: true,
    splitting: true,
    format: 'esm',
    platform: 'node',
    target: 'node24',
    charset: 'utf8',
    // These packages bring programs for each system, which can't be built in.
    external: ['koffi', '@napi-rs/keyring'],
    // Older packages ask for Node's own modules this way.
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
    plugins: [places(resolve(target)), laterCrypto],
    metafile: true,
    logLevel: 'warning',
  });
  writeFileSync(join(target, 'licences.txt'), licencesOf(metafile));
  return `${target}/main.js`;
}
