// What a package of the extension asks of a browser, and says to people, in each of its languages.
import { fieldsOf, recordIn } from '../../app/shared/is-record.ts';
import { unzip } from '../zip.ts';

export interface PackageContents {
  readonly version: string;
  readonly permissions: readonly string[];
  /** Web sites that it reads or asks. */
  readonly sites: readonly string[];
  /** What Firefox tells people that it sends. */
  readonly data: readonly string[];
  /** The oldest browser that it runs in. */
  readonly browser: string;
  /** The texts by language, and then by their keys. */
  readonly texts: Readonly<Record<string, Readonly<Record<string, string>>>>;
  readonly icons: readonly { readonly file: string; readonly bytes: Buffer }[];
}

const LOCALE = /^_locales\/([\w-]+)\/messages\.json$/;
const listOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : []);

function textsIn(bytes: Buffer): Record<string, string> {
  const messages = Object.entries(recordIn(String(bytes)) ?? {});
  return Object.fromEntries(messages.map(([key, message]) => [key, String(fieldsOf(message).message)]));
}

export function contentsOf(archive: Buffer): PackageContents {
  const files = unzip(archive);
  const manifest = recordIn(String(files.get('manifest.json'))) ?? {};
  const gecko = fieldsOf(fieldsOf(manifest.browser_specific_settings).gecko);
  const scripts = Array.isArray(manifest.content_scripts) ? manifest.content_scripts : [];
  const sites = [manifest.host_permissions, ...scripts.map((script) => fieldsOf(script).matches)].flatMap(listOf);
  const locales = Array.from(files, ([name, bytes]) => ({ language: LOCALE.exec(name)?.[1], bytes }));
  return {
    version: String(manifest.version),
    permissions: listOf(manifest.permissions),
    sites: [...new Set(sites)],
    data: listOf(fieldsOf(gecko.data_collection_permissions).required),
    browser: String(manifest.minimum_chrome_version ?? gecko.strict_min_version ?? ''),
    texts: Object.fromEntries(
      locales.flatMap(({ language, bytes }) => (language === undefined ? [] : [[language, textsIn(bytes)]])),
    ),
    icons: listOf(Object.values(fieldsOf(manifest.icons))).flatMap((file) => {
      const bytes = files.get(file);
      return bytes ? [{ file, bytes }] : [];
    }),
  };
}

/** The keys of the name and the description that the stores show. */
export const NAME = 'extensionName';
export const DESCRIPTION = 'extensionDescription';
