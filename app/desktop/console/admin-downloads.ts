// Where the pages of the protected console may lead: to others of the same host, which open beside it, and to files, which
// are saved.
import type { SiteWindow } from '../../../platform/shell/site-window.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';

const VERSION = String.raw`\d{1,5}(?:\.\d{1,5}){2}`;
const FILES = [
  `/review\\.php/(?:control-room-program|app-download)/${VERSION}/(?:installer|zip)`,
  `/control-room/releases/${VERSION}/Tivora-Control-Room-[A-Za-z0-9.-]+\\.(?:exe|zip)`,
  '/review\\.php/storage/download/[0-9a-f]{64}',
  '.*\\.[zZ][iI][pP]',
].map((path) => new RegExp(`^${path}$`));

export function ownURL(address: string): URL | undefined {
  const url = URL.parse(address);
  return url?.origin === `https://${MAKER_HOST}` && !url.username && !url.password ? url : undefined;
}

export function downloadURL(address: string): boolean {
  const url = ownURL(address);
  return url !== undefined && !/[?#]/.test(url.href) && FILES.some((path) => path.test(url.pathname));
}

export interface DownloadOptions {
  /** Takes the addresses that the window may not open itself. */
  elsewhere?(address: string): void;
  /** A download could not begin. */
  onFailure?(message: string): void;
}

export function installAdminDownloads(window: SiteWindow, options: DownloadOptions = {}) {
  const { elsewhere, onFailure } = options;
  async function openBeside(address: string): Promise<void> {
    const beside = await window.openBeside();
    installAdminDownloads(beside, options);
    let hasPage = false;
    beside.on('navigated', () => (hasPage = true));
    // A window without a page was there for nothing but the file.
    beside.on('saved', () => hasPage || void beside.close());
    await beside.load(address);
  }
  async function save(address: string): Promise<void> {
    if (window.closed) return;
    await window.save(address).catch(() => {
      if (!window.closed) onFailure?.('Der Download konnte nicht gestartet werden. Bitte erneut versuchen.');
    });
  }
  window.onOpenRequest((address) => {
    if (!ownURL(address)) elsewhere?.(address);
    // The page is still busy with its click.
    else if (downloadURL(address)) setImmediate(() => void save(address));
    // The new window shows by itself what went wrong.
    else openBeside(address).catch(() => {});
  });
  return { downloadURL };
}
