// Builds the browser extension into `build/extensions`, one folder for each kind of browser.
import { cpSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { TEXT_KEYS, textIn } from '../app/extensions/i18n.ts';
import { manifestFor } from '../app/extensions/manifest.ts';
import { BRIDGE_PORT } from '../app/shared/build-settings.ts';
import { LANGUAGES, type Language } from '../app/shared/texts/language.ts';
import { licencesOf } from './licences.ts';

const SOURCE = 'app/extensions';
const PLATFORMS = ['chromium', 'firefox'] as const;

export const EXTENSION_BUILDS = 'build/extensions';

/** Tests have an app of their own, on another port. */
export async function buildExtension(target = EXTENSION_BUILDS, bridgePort = BRIDGE_PORT): Promise<string> {
  const bridge = `ws://127.0.0.1:${bridgePort}`;
  rmSync(target, { recursive: true, force: true });
  const [firstFolder, ...otherFolders] = PLATFORMS.map((platform) => join(target, platform));
  if (!firstFolder) return target;
  const { metafile } = await build({
    entryPoints: {
      background: join(SOURCE, 'background.ts'),
      protocol: join(SOURCE, 'protocol.page.ts'),
      'web-bridge': join(SOURCE, 'web-bridge.page.ts'),
      popup: join(SOURCE, 'popup/popup.ts'),
      'popup-style': join(SOURCE, 'popup/popup.css'),
    },
    inject: [join(SOURCE, 'older-browsers.ts')],
    outdir: firstFolder,
    bundle: true,
    format: 'iife',
    target: ['chrome120', 'firefox140'],
    // The stores' reviewers read the code.
    minify: false,
    charset: 'utf8',
    assetNames: '[name]',
    loader: { '.woff2': 'file' },
    define: { BRIDGE: JSON.stringify(bridge) },
    metafile: true,
    logLevel: 'warning',
  });
  writeFileSync(join(firstFolder, 'licences.txt'), licencesOf(metafile));
  for (const language of LANGUAGES) {
    const folder = join(firstFolder, '_locales', language);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'messages.json'), JSON.stringify(messages(language), null, 2));
  }
  cpSync('app/desktop/icons/window-icon.png', join(firstFolder, 'icon.png'));
  cpSync(join(SOURCE, 'icons/icon-active.png'), join(firstFolder, 'icon-active.png'));
  for (const other of otherFolders) cpSync(firstFolder, other, { recursive: true });

  const markup = readFileSync(join(SOURCE, 'popup/popup.html'), 'utf8').replace(/<!-- insert (\S+) -->\n/g, (_, part) =>
    readFileSync(join(SOURCE, 'popup', part), 'utf8'),
  );
  for (const platform of PLATFORMS) {
    const folder = join(target, platform);
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifestFor(platform, bridge), null, 2));
    writeFileSync(join(folder, 'popup.html'), only(platform, markup));
  }
  return target;
}

const messages = (language: Language) =>
  Object.fromEntries(
    TEXT_KEYS.map((key) => {
      const message = textIn(language, key) ?? '';
      return [key, message.includes('$ARG1$') ? { message, placeholders: { arg1: { content: '$1' } } } : { message }];
    }),
  );

/** Leaves out what stands between the marks of the other browser. */
const only = (platform: string, markup: string) =>
  markup.replace(/<!-- (\w+) -->\n([\s\S]*?)<!-- \/\1 -->\n/g, (_, name, part) => (name === platform ? part : ''));

if (import.meta.main) console.log(`Extension built in ${await buildExtension()}`);
