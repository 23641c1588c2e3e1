// A stored file where people's words stand: a picture, a film, a sound, or a document to save.
import { html, nothing, type TemplateResult } from 'lit-html';
import { AsyncDirective } from 'lit-html/async-directive.js';
import { directive } from 'lit-html/directive.js';
import { keyed } from 'lit-html/directives/keyed.js';
import { count } from '../../../page/kit/count.ts';
import { cssValues } from '../../../page/kit/css-values.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { BYTES } from '../../../shared/formats.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { isLarge, openedAddress, pixelsOf } from '../../../shared/layers/picture-limits.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { contentMenu } from '../sharing/content-menu.ts';

/** The shape of pictures that don't tell theirs. */
const RATIO = 3 / 2;

/** Gives a medium its place before it loads, and tells how large it is by itself. */
const shapeOf = ({ width, height }: MediaFile) =>
  cssValues({ ratio: width && height ? width / height : RATIO, natural: width ? `${width}px` : undefined });

/** The file that is being saved. A double click is no second wish. */
let saving = '';

export async function saveFile({ id, name }: MediaFile): Promise<void> {
  if (saving === id) return;
  saving = id;
  const loading = new AbortController();
  toast(t('Datei wird geladen …'), { longer: true, until: loading.signal });
  const saved = await requestOrTell('save-attachment', { id, name });
  loading.abort();
  saving = '';
  if (saved && !('canceled' in saved)) toast(t('Datei gespeichert.'));
}

const document_ = (file: MediaFile): TemplateResult => html`<p class="document"><span aria-hidden="true">▤</span>
  <button type="button" class="link" @click=${() => saveFile(file)}>${file.name || t('Dokument herunterladen')}</button>
  <small>${t('{size} KB', { size: count(Math.ceil((file.size || 0) / BYTES.KiB)) })}</small></p>`;

/** What doesn't load says so, and can be tried again. What would fill the memory waits until somebody wants it. */
class Medium extends AsyncDirective {
  #attempt = 0;
  #failed = '';
  #opened = '';

  render(file: MediaFile, title: string, isOpened = false): unknown {
    const show = () => this.setValue(this.render(file, title, isOpened));
    const fail = () => {
      this.#failed = file.id;
      show();
    };
    const again = (event: Event) => {
      // A picture of the gallery leads on when it is pressed.
      event.stopPropagation();
      this.#failed = '';
      this.#attempt++;
      show();
    };
    if (this.#failed === file.id) {
      return html`<div class="not-loaded"><p>${t('Medium konnte gerade nicht geladen werden.')}</p>
        <button type="button" class="btn line small" @click=${again}>${t('Erneut laden')}</button></div>`;
    }
    const { id, mime } = file;
    const mayShow = isOpened || this.#opened === id;
    if (isLarge(file) && !mayShow) {
      const open = (event: Event) => {
        event.stopPropagation();
        this.#opened = id;
        show();
      };
      return html`<div class="not-loaded"><p>${t('Großes Bild · {count} Megapixel', { count: count(Math.round(pixelsOf(file) / 1e6)) })}</p>
        <button type="button" class="btn line small" @click=${open}>${t('Bild ansehen')}</button></div>`;
    }
    const address = window.Tivora.mediaURL(id);
    const source = isLarge(file) ? openedAddress(address) : address;
    const shape = shapeOf(file);
    const element = mime.startsWith('video/')
      ? html`<video src=${source} aria-label=${title} controls playsinline preload="metadata" @error=${fail} ${shape}></video>`
      : mime.startsWith('audio/')
        ? html`<audio src=${source} aria-label=${title} controls preload="metadata" @error=${fail}></audio>`
        : html`<img src=${source} alt=${title} loading="lazy" decoding="async" @error=${fail} ${shape}>`;
    return keyed(`${id} ${this.#attempt}`, element);
  }
}
const loading = directive(Medium);

/** `isOpened`: somebody wants to see this very one. */
export const medium = (file: MediaFile, title: string, isOpened = false): unknown =>
  file.kind === 'document' || !/^(?:image|video|audio)\//.test(file.mime)
    ? document_(file)
    : loading(file, title, isOpened);

/** A medium that a shared link can point to, if everybody may see it. */
export const publicMedium = (
  file: MediaFile,
  title: string,
  below: unknown = nothing,
  everybody = true,
  canReport = true,
  isOpened = false,
): TemplateResult =>
  html`<figure class="medium" data-share-id=${file.id} ${shapeOf(file)}>${medium(file, title, isOpened)}${contentMenu({ kind: 'media', id: file.id, public: everybody, canReport })}${below}</figure>`;
