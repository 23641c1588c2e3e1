// Packages for Windows: the last published versions of the app, and the Control Room as a program of its own. Times are
// seconds since 1970, sizes are bytes.
import type { Traits } from '../action-traits.ts';
import { rightsIn } from './rights.ts';
import type { Health } from './shell-actions.ts';

export const PACKAGE_KINDS = ['installer', 'zip'] as const;
export type PackageKind = (typeof PACKAGE_KINDS)[number];

export interface PackageFile {
  readonly name: string;
  readonly bytes: number;
  readonly sha256: string;
  readonly url: string;
}

export interface ControlProgramItem {
  readonly version: string;
  readonly state: 'prepared' | 'published';
  readonly publishedAt?: number;
  /** The version of the console that the program shows. */
  readonly controlVersion?: string;
  readonly build?: string | number;
  readonly installer?: PackageFile;
  readonly zip?: PackageFile;
}

export interface ControlProgramCatalog {
  readonly items: readonly ControlProgramItem[];
  readonly protectedUpdateFeed?: string;
  readonly protectedUpdateStatus?: string;
  readonly updateFeed?: string;
  readonly publicationPending?: boolean;
}

export interface AppVersionDownload {
  readonly version: string;
  readonly current: boolean;
  readonly health?: Health;
  readonly publishedAt: number;
  readonly issues?: readonly string[];
  /** The files by their kinds. */
  readonly files: Readonly<Record<string, PackageFile>>;
}

export interface DownloadsReport {
  readonly controlRoom?: ControlProgramCatalog;
  readonly controlProgramOnly?: boolean;
  readonly automatic?: string;
  readonly at: number;
  /** False until the newest publication is proven. When it is missing, it says nothing. */
  readonly currentPublicationConfirmed?: boolean;
  readonly items: readonly AppVersionDownload[];
  readonly checksumSource?: string;
}

export interface DownloadsActions {
  'admin-downloads': { in: object; out: DownloadsReport };
}

const development = rightsIn('development');

export const DOWNLOADS_ACTIONS = {
  'admin-downloads': { ...development('admin', 'App-Versionen herunterladen'), again: true },
} as const satisfies Traits<DownloadsActions>;

/** Each package lies below this path: by its version, a slash and its kind. */
export const APP_DOWNLOADS = '/review.php/app-download/';
