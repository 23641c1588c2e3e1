// The files of a deleted thing. They open one by one, and only where the server confirms exactly the file that was asked
// for. The app's own window can't show them: there, the protected Control Room opens.
import { html, nothing, type TemplateResult } from 'lit-html';
import { type ArchivedFile, type ArchiveItem, archiveMediaPath } from '../../../../shared/console/archive-actions.ts';
import { isServerId } from '../../../../shared/server-ids.ts';
import { UserError } from '../../../../shared/user-error.ts';
import type { Reading } from '../blocks/dialogs.ts';
import { press } from '../blocks/press.ts';
import { isOnWeb } from '../host.ts';
import { protectedMediaButton } from '../moderate/public-media.ts';
import type { Page } from '../page.ts';

const TYPES = [
  'image/png',
  'image/jpeg',
  'image/webp',
  'image/gif',
  'video/mp4',
  'video/webm',
  'audio/mpeg',
  'audio/mp4',
  'audio/ogg',
  'audio/webm',
  'audio/wav',
];
const CHECKED: Readonly<Record<ArchivedFile['verification'], string>> = {
  pending: 'Prüfsumme noch ausstehend',
  verified: 'Prüfsumme bestätigt',
  missing: 'Datei fehlt',
  error: 'Dateiprüfung fehlgeschlagen',
};

type ShownFile = Pick<ArchivedFile, 'mime' | 'url' | 'size' | 'name'>;

export interface Media {
  list(item: ArchiveItem): TemplateResult | typeof nothing;
  /** Forgets the files that were opened so far. */
  forget(): void;
}

const mayPreview = (page: Page, item: ArchiveItem, { available, previewAction, id }: ArchivedFile): boolean =>
  !item.accountErased &&
  page.may('admin-archive-file') &&
  available === true &&
  previewAction?.action === 'admin-archive-file' &&
  previewAction.id === item.id &&
  previewAction.file === id;

function isConfirmed(item: ArchiveItem, file: ArchivedFile, { url, mime, size }: ShownFile): boolean {
  const path = archiveMediaPath(item.id, file.id);
  const isThis = isServerId(item.id) && isServerId(file.id) && url === path && file.url === path;
  return isThis && TYPES.includes(mime) && Number.isSafeInteger(size) && size >= 1;
}

export function createMedia(page: Page, dialog: () => Reading): Media {
  let openedFiles: readonly (ShownFile & { readonly from: string })[] = [];
  let failure = '';

  async function preview(item: ArchiveItem, file: ArchivedFile): Promise<void> {
    const { file: found } = await page.ask('admin-archive-file', { id: item.id, file: file.id });
    if (dialog().signal.aborted || !mayPreview(page, item, file)) return;
    if (!found || !isConfirmed(item, file, found)) {
      throw UserError.of('Die geschützte Medienvorschau wurde nicht vollständig bestätigt.');
    }
    openedFiles = [
      ...openedFiles,
      { ...found, from: new URL(found.url, location.origin).href, name: found.name || file.name },
    ];
    failure = '';
    dialog().redraw();
  }
  function failed(): void {
    failure = 'Die geschützte Mediendatei ist nicht verfügbar. Berechtigung und Anmeldung erneut prüfen.';
    dialog().redraw();
  }
  function element({ mime, from, name }: (typeof openedFiles)[number]): TemplateResult {
    if (mime.startsWith('image/')) {
      return html`<img src=${from} alt=${name || 'Gesicherte öffentliche Mediendatei'} referrerpolicy="no-referrer" @error=${failed}>`;
    }
    return mime.startsWith('video/')
      ? html`<video src=${from} controls preload="metadata" referrerpolicy="no-referrer" @error=${failed}></video>`
      : html`<audio src=${from} controls preload="metadata" referrerpolicy="no-referrer" @error=${failed}></audio>`;
  }
  function deed(item: ArchiveItem, file: ArchivedFile): TemplateResult {
    if (!mayPreview(page, item, file)) return html`<span class="muted">Keine verfügbare Vorschau</span>`;
    return isOnWeb()
      ? html`<button type="button" class="btn line small" @click=${press(page, () => preview(item, file))}>Geschützte Vorschau</button>`
      : protectedMediaButton(page, 'archive', 'line');
  }

  return {
    forget() {
      openedFiles = [];
      failure = '';
    },
    list(item) {
      if (!item.files?.length) return nothing;
      const rows = item.files.map(
        (file) => html`<li><span class="cut">${[file.name || 'Datei', file.mime, `${file.size} B`].join(' · ')}</span>
          <small>${CHECKED[file.verification] ?? 'Dateiprüfung nicht bestätigt'}</small>${deed(item, file)}</li>`,
      );
      return html`<ul class="part proofs">${rows}</ul>${
        failure ? html`<div class="status err" role="alert"><p>${failure}</p></div>` : nothing
      }${openedFiles.length > 0 ? html`<div class="media previews">${openedFiles.map(element)}</div>` : nothing}`;
    },
  };
}
