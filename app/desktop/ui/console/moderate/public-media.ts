// Pictures, films and sounds that members have published. Only a console on the web shows them: in the app's own window
// the protected one opens instead.
import { html, nothing, type TemplateResult } from 'lit-html';
import { previewBase } from '../../../../page/preview-base.ts';
import { number } from '../../../../shared/console/formats.ts';
import type { MediaFile } from '../../../../shared/layers/layer-contents.ts';
import { isLarge, pixelsOf } from '../../../../shared/layers/picture-limits.ts';
import { isServerId } from '../../../../shared/server-ids.ts';
import { press } from '../blocks/press.ts';
import { host, isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';

const SHOWN = /^(?:image\/(?:png|jpeg|webp|gif)|video\/(?:mp4|webm)|audio\/[a-z0-9.+-]+)$/;

/** The address of a file on the console's own host; undefined where the page can't show it. */
export function publicMediaUrl(id: string): string | undefined {
  if (!isServerId(id) || !isOnWeb()) return undefined;
  const base = host.preview ? previewBase() : '/';
  return base && `${base}layers.php?file=${id}`;
}

/** Says once, in the file's place, that it isn't available. */
function failed({ target }: Event): void {
  const figure = (target as Element).closest('figure');
  if (!figure || figure.querySelector('[role=alert]')) return;
  const line = document.createElement('p');
  line.className = 'status err';
  line.role = 'alert';
  line.textContent = 'Medium nicht verfügbar. Anmeldung und Datei prüfen.';
  figure.append(line);
}

function element(file: MediaFile, url: string): TemplateResult {
  const { mime, name } = file;
  if (isLarge(file)) {
    // A large picture opens by itself: it would fill the memory of whoever only looks through the list.
    return html`<a class="btn line small" href=${url} target="_blank" rel="noopener noreferrer"
      >Großes Bild ansehen · ${number(Math.round(pixelsOf(file) / 1e6))} Megapixel</a>`;
  }
  if (mime.startsWith('image/')) {
    return html`<img src=${url} alt=${name || 'Öffentlich geteiltes Bild'} loading="lazy" decoding="async"
      referrerpolicy="no-referrer" @error=${failed}>`;
  }
  return mime.startsWith('video/')
    ? html`<video src=${url} controls preload="metadata" referrerpolicy="no-referrer" @error=${failed}></video>`
    : html`<audio src=${url} controls preload="metadata" referrerpolicy="no-referrer" @error=${failed}></audio>`;
}

export const protectedMediaButton = (page: Page, to: 'content' | 'archive', look = 'quiet'): TemplateResult =>
  html`<button type="button" class="btn ${look} small" @click=${press(page, () => page.call('protected', { page: to }))}
    >Medium im geschützten Control Room ansehen</button>`;

export function contentMedia(
  page: Page,
  files: readonly MediaFile[] = [],
  limit = 20,
): TemplateResult | typeof nothing {
  const shownFiles = files.slice(0, limit).filter(({ mime }) => SHOWN.test(mime));
  const media = shownFiles.map((file) => {
    const url = publicMediaUrl(file.id);
    if (url) {
      return html`<figure>${element(file, url)}<figcaption>${file.name || file.kind || 'Öffentliches Medium'}</figcaption></figure>`;
    }
    return isOnWeb() ? nothing : protectedMediaButton(page, 'content');
  });
  return shownFiles.length > 0 ? html`<div class="media">${media}</div>` : nothing;
}
