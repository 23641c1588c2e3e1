// What this build is, and how versions are shown.
import release from '../../release.json' with { type: 'json' };

export interface ReleaseInfo {
  readonly version: string;
  readonly build: number;
  /** The core that interface bundles have to name. */
  readonly technicalVersion: string;
  readonly designVersion?: string;
}

export const releaseInfo: ReleaseInfo = release;

export const prefixes: Readonly<Record<string, string>> = {
  win32: 'WIN',
  darwin: 'MAC',
  android: 'AND',
  ios: 'IOS',
  web: 'WEB',
  chromium: 'CHR',
  firefox: 'FOX',
};

/** "1.9.0" of the year 2026 reads "WIN.1.26.9.0". */
export function versionLabel(version: string, build: number, platform = 'win32'): string {
  const [, year] = /^20(\d\d)/.exec(String(build)) ?? [];
  const prefix = prefixes[platform];
  if (!prefix || !year || !/^\d+(?:\.\d+){2,3}$/.test(version)) return version;
  const [first, ...rest] = version.split('.');
  return [prefix, first, year, ...rest].join('.');
}
