// What goes to a browser's store with a package: its icons, its name and description in four languages, and how to.
import { escaped } from '../../../app/shared/escaped.ts';
import { LANGUAGE_NAMES, LANGUAGES } from '../../../app/shared/texts/language.ts';
import type { ExtensionPackage } from '../../browsers/extension-packages.ts';
import { contentsOf, DESCRIPTION, NAME, type PackageContents } from '../../browsers/package-contents.ts';
import type { ZipEntry } from '../../zip.ts';

export const STORES = {
  chromium: {
    name: 'Chrome Web Store',
    platform: 'Chromium · Chrome, Edge, Brave',
    steps: (file: string) => [
      'Öffne das Entwickler-Dashboard des Chrome Web Store, und wähle dort Tivora.',
      `Lade unter „Paket“ die Datei ${file} hoch.`,
      'Name und Kurzbeschreibung liest der Store aus dem Paket. Vergleiche sie mit den Texten unten.',
    ],
  },
  firefox: {
    name: 'Firefox Add-ons',
    platform: 'Firefox',
    steps: (file: string) => [
      'Öffne auf addons.mozilla.org den Bereich für Entwickler. Wähle dort Tivora, oder lege den Eintrag an.',
      `Lade dort die Datei ${file} hoch.`,
      'Gib den Quelltext mit, aus dem das Paket gebaut ist: Mozilla baut es zum Vergleich selbst.',
      'Übernimm Name und Beschreibung in allen vier Sprachen aus den Texten unten.',
    ],
  },
} as const;

const LAST_STEPS = [
  'Reiche die Version zur Prüfung ein.',
  'Bestätige sie danach im Control Room unter „Letzte tatsächliche Einreichung bestätigen“, mit Tag und Prüfsumme.',
];

export const packageFile = ({ platform, version }: ExtensionPackage): string => `tivora-${platform}-${version}.zip`;
export const packetFile = ({ platform, version }: ExtensionPackage): string =>
  `tivora-${platform}-${version}-einreichung.zip`;
export const GUIDE = 'anleitung.html';

const LOOK = `:root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
body { max-width: 42rem; margin: 3rem auto; padding: 0 1.25rem }
h1 { font-size: 1.6rem; line-height: 1.2 } h2 { margin-top: 2.5rem; font-size: 1.15rem } h3 { margin: 1.5rem 0 0; font-size: 1rem }
li { margin: .5rem 0 } p { margin: .25rem 0 } code { overflow-wrap: anywhere }`;

export function guideOf(extensionPackage: ExtensionPackage, { texts }: PackageContents): string {
  const { name, steps } = STORES[extensionPackage.platform];
  const allSteps = [...steps(packageFile(extensionPackage)), ...LAST_STEPS];
  const inLanguage = LANGUAGES.map((language) => {
    const { [NAME]: title = '—', [DESCRIPTION]: description = '—' } = texts[language] ?? {};
    return `<section lang="${language}"><h3>${LANGUAGE_NAMES[language]}</h3><p>${escaped(title)}</p><p>${escaped(description)}</p></section>`;
  });
  return `<!doctype html><html lang="de"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Einreichung · ${name}</title><style>${LOOK}</style>
<h1>${name}: Tivora ${escaped(extensionPackage.version)} einreichen</h1>
<ol>${allSteps.map((step) => `<li>${escaped(step)}</li>`).join('\n')}</ol>
<h2>Prüfsumme des Pakets (SHA-256)</h2><p><code>${extensionPackage.sha256}</code></p>
<h2>Name und Beschreibung</h2>
${inLanguage.join('\n')}</html>`;
}

const entry = (name: string, content: string | Buffer): ZipEntry => {
  const bytes = Buffer.from(content);
  return { name, size: bytes.length, read: () => [bytes] };
};

export function packetOf(made: ExtensionPackage, archive: Buffer): ZipEntry[] {
  const contents = contentsOf(archive);
  return [
    entry(packageFile(made), archive),
    entry(GUIDE, guideOf(made, contents)),
    ...contents.icons.map(({ file, bytes }) => entry(file, bytes)),
    ...LANGUAGES.map((language) => {
      const { [NAME]: name = '', [DESCRIPTION]: description = '' } = contents.texts[language] ?? {};
      return entry(`texte/${language}.txt`, `${name}\n\n${description}\n`);
    }),
  ];
}

const PNG = '89504e470d0a1a0a';

/** Gives width and height, where it is a picture whose size can be read. */
export const sizeOf = (bytes: Buffer): { readonly width: number; readonly height: number } | undefined =>
  bytes.length > 24 && bytes.toString('hex', 0, 8) === PNG
    ? { width: bytes.readUInt32BE(16), height: bytes.readUInt32BE(20) }
    : undefined;
