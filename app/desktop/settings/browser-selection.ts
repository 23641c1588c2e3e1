// The choice of browsers that somebody made in the installer.
import { type BrowserId, names } from '../../shared/browsers/stores.ts';
import { UserError } from '../../shared/user-error.ts';

const ids = Object.keys(names) as BrowserId[];
const REQUEST = /^[\d.-]{1,64}$/;
const LONGEST = 4096;

/** The known ids of a list, in the order in which they are always shown. */
export const selection = (list: unknown): BrowserId[] =>
  Array.isArray(list) ? ids.filter((id) => list.includes(id)) : [];

export interface InstallerBrowserSelection {
  readonly request: string;
  readonly selected: readonly BrowserId[];
}

export function parseInstallerSelection(text: unknown): InstallerBrowserSelection | null {
  if (typeof text !== 'string' || text.length > LONGEST) return null;
  const values = new Map<string, string>();
  let section = '';
  for (const line of text.replace(/^\ufeff/, '').split(/\r?\n/)) {
    const [, title] = /^\[([a-z]+)\]$/i.exec(line.trim()) ?? [];
    const [, key, value] = /^([a-z]+)=(.*)$/.exec(line.trim()) ?? [];
    if (title) section = title;
    else if (key) values.set(`${section}.${key}`, (value ?? '').trim());
  }
  const request = values.get('Setup.request') ?? '';
  if (!REQUEST.test(request)) return null;
  return { request, selected: ids.filter((id) => values.get(`Browsers.${id}`) === '1') };
}

/** Windows writes the file in another encoding than we do. */
export const decodeSelection = (bytes: Uint8Array): string =>
  new TextDecoder(bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : 'utf-8').decode(bytes);

export function selectionText({ request, selected }: InstallerBrowserSelection): string {
  if (!REQUEST.test(request)) throw new UserError('Ungültige Einrichtungsanforderung.');
  const browsers = ids.map((id) => `${id}=${selected.includes(id) ? 1 : 0}`);
  return ['[Browsers]', ...browsers, '[Setup]', `request=${request}`, ''].join('\r\n');
}
