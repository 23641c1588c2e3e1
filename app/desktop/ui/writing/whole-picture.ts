// A picture among people's words, as large as the window has room for it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../page/kit/css-values.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { t } from '../../../page/texts.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { medium, saveFile } from './medium.ts';

/** The button over a picture that is shown small. One that was sent has its own name, and can be saved. */
export const wayToWhole = (file: MediaFile, title: string, wasSent = false): TemplateResult | typeof nothing =>
  file.kind === 'image'
    ? html`<button type="button" class="whole" title=${t('Bild ganz ansehen')} aria-label=${t('Bild ganz ansehen')}
        @click=${() => openPicture(file, title, wasSent)}></button>`
    : nothing;

function openPicture(file: MediaFile, title: string, wasSent: boolean): void {
  const { width, height } = file;
  const shape = cssValues({
    ratio: width && height ? width / height : undefined,
    natural: width ? `${width}px` : undefined,
  });
  const save = html`<button type="button" class="btn line" @click=${() => saveFile(file)}>${t('Speichern')}</button>`;
  closeForOthers(
    openDialog({
      heading: (wasSent && file.name) || title,
      className: 'whole-picture',
      body: () => html`<div class="view" ${shape}>${medium(file, title, true)}</div>`,
      foot: ({ close }) => html`${wasSent ? save : nothing}
        <button type="button" class="btn quiet out" autofocus @click=${close}>${t('Schließen')}</button>`,
    }),
  );
}
