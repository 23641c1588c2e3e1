// A folder says where its code runs; this proves it. Types (tsconfig) keep Node and DOM apart,
// the table below keeps the folders apart. No two modules need each other, and no two folders of the pages or the server.
import { readFileSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { dirname, join, relative } from 'node:path';
import { projectFiles } from './files.ts';

interface Rule {
  readonly from: string;
  /** Folders, packages and built-in modules that files in `from` may import. */
  readonly may: readonly string[];
}

const HARMLESS = [
  'node:path',
  'node:crypto',
  'node:buffer',
  'node:events',
  'node:url',
  'node:util',
  'node:zlib',
  'node:timers',
  'node:module',
];

/** The first rule whose folder holds the file decides. */
const RULES: readonly Rule[] = [
  { from: 'app/page', may: ['app/page', 'app/shared', 'lit-html'] },
  { from: 'app/shared', may: ['app/shared', 'valibot', 'app/release.json'] },
  // The server shows the console, too, and then there is no app around it.
  { from: 'app/desktop/ui/console', may: ['app/desktop/ui/console', 'app/page', 'app/shared', 'lit-html', 'uqr'] },
  { from: 'app/desktop/ui', may: ['app/desktop/ui', 'app/page', 'app/shared', 'lit-html', 'uqr', 'valibot'] },
  {
    from: 'app/desktop',
    may: [
      'app/desktop',
      'app/shared',
      'app/server',
      'platform',
      'valibot',
      ...HARMLESS,
      'app/release.json',
      'package.json',
    ],
  },
  { from: 'app/web', may: ['app/web', 'app/page', 'app/shared', 'lit-html', 'uqr'] },
  { from: 'app/extensions', may: ['app/extensions', 'app/page', 'app/shared', 'valibot', 'lit-html'] },
  { from: 'app/server', may: ['app/server', 'app/shared', 'platform', 'ws', 'node:'] },
  { from: 'platform', may: ['platform', 'app/shared', 'ws', 'koffi', '@napi-rs/keyring', 'node:'] },
  { from: 'product-server', may: ['product-server', 'app/shared', 'platform', 'ws', 'valibot', 'node:'] },
];
/** The main process never imports the pages in its windows. */
const PAGES = 'app/desktop/ui';

/** The folders that all areas of the main process stand on. Of each other, areas know only types. */
const GROUND = ['settings', 'windows'];
const APP = 'app/desktop/startup/app.ts';

/** The folder below the main process: an area, its ground, or the start, which knows them all. */
const partOf = (path: string) => /^app\/desktop\/(?!ui\/)([^/]+)\//.exec(path)?.[1];

function crossesAreas(file: string, target: string, onlyTypes: boolean): boolean {
  const [own, other] = [partOf(file), partOf(target)];
  if (!own || !other || own === other || own === 'startup') return false;
  // An area says in its own words what it needs; its door alone asks the app for it.
  if (target === APP) return !file.endsWith('/open.ts');
  return !onlyTypes && !GROUND.includes(other);
}

const within = (path: string, folder: string) =>
  path === folder || path.startsWith(folder.endsWith(':') ? folder : `${folder}/`);

const IMPORT = /^\s*(?:import|export)\s(?:([^'"`;]*?)\sfrom\s*)?['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/gm;
const ONLY_TYPES = /^type\s|^\{(?:\s*type\s[^,}]+,?)+\s*\}$/;

interface Import {
  readonly target: string;
  readonly onlyTypes: boolean;
  /** The import is read when somebody asks for it, and not with the module itself. */
  readonly later: boolean;
}

const importsIn = (file: string, text: string): Import[] =>
  Array.from(text.matchAll(IMPORT), ([, names = '', written, lazy]) => {
    const name = written ?? lazy ?? '';
    const path = name.startsWith('.') ? relative('.', join(dirname(file), name)).replaceAll('\\', '/') : name;
    return {
      target: isBuiltin(path) && !path.startsWith('node:') ? `node:${path}` : path,
      onlyTypes: ONLY_TYPES.test(names.trim()),
      later: written === undefined,
    };
  });

function forbiddenImports(file: string, text: string): string[] {
  const rule = RULES.find(({ from }) => within(file, from));
  if (!rule || file.endsWith('.test.ts')) return [];
  return importsIn(file, text)
    .filter(
      ({ target, onlyTypes }) =>
        // `platform/network/node-http.ts` gives this module without what it would load along.
        (target === 'node:http' && !onlyTypes) ||
        crossesAreas(file, target, onlyTypes) ||
        !rule.may.some((allowed) => within(target, allowed)) ||
        (within(target, PAGES) && !within(file, PAGES)),
    )
    .map(({ target }) => target);
}

/** The modules that are read together with this one. */
const neededBy = (file: string, text: string) =>
  importsIn(file, text)
    .filter(({ onlyTypes, later }) => !onlyTypes && !later)
    .map(({ target }) => target);

/** Modules that need each other can only be read together, and which of them runs first is chance. */
function importedInCircles(texts: ReadonlyMap<string, string>): string[] {
  const needs = new Map(Array.from(texts, ([file, text]) => [file, new Set(neededBy(file, text))]));
  // A module that needs none of the others, or is needed by none, stands in no circle: what is left in the end does.
  for (let before = -1; before !== needs.size; ) {
    before = needs.size;
    const needed = new Set([...needs.values()].flatMap((targets) => [...targets]));
    for (const [file, targets] of needs) {
      if (!needed.has(file) || ![...targets].some((target) => needs.has(target))) needs.delete(file);
    }
  }
  return [...needs.keys()];
}

/** A folder of the pages or the server, or a module beside these folders. */
const floorOf = (path: string) => /^(?:app\/(?:page|desktop\/ui)|product-server)\/[^/]+/.exec(path)?.[0];

/** These folders stand on each other, so that each can be read alone. This gives the weakest link of a circle. */
function circleOfFolders(texts: ReadonlyMap<string, string>): string[] {
  const imports = Array.from(texts, ([file, text]) =>
    neededBy(file, text).map((target) => ({ file, target, own: floorOf(file), other: floorOf(target) })),
  )
    .flat()
    .filter(({ file, own, other }) => own && other && own !== other && !file.endsWith('.test.ts'));
  const links = [...Map.groupBy(imports, ({ own, other }) => `${own} ${other}`).values()];
  const standsOn = (own?: string, other?: string, seen = new Set([own])): boolean =>
    links.some(
      ([link]) =>
        link?.own === own &&
        (link?.other === other || (!seen.has(link?.other) && standsOn(link?.other, other, seen.add(link?.other)))),
    );
  const [weakest = []] = links
    .filter(([link]) => standsOn(link?.other, link?.own))
    .sort((one, another) => one.length - another.length);
  return weakest.map(
    ({ file, target, own, other }) => `${file} must not import ${target}: ${other} stands on ${own} already`,
  );
}

if (import.meta.main) {
  const texts = new Map(projectFiles('.ts').map((file) => [file, readFileSync(file, 'utf8')]));
  const problems = [
    ...Array.from(texts, ([file, text]) =>
      forbiddenImports(file, text).map((target) => `${file} must not import ${target}`),
    ).flat(),
    ...importedInCircles(texts).map((file) => `${file} imports in a circle`),
    ...circleOfFolders(texts),
  ];
  for (const line of problems) console.error(line);
  console.log(problems.length === 0 ? 'Imports stay within their folders.' : `${problems.length} forbidden imports`);
  process.exitCode = problems.length === 0 ? 0 : 1;
}
