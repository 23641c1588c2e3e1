// A picture among people's words, as large as the window has room for it.
import { html } from 'lit-html';
import { cssValues } from '../../../page/kit/css-values.ts';
import { openDialog } from '../../../page/kit/dialog.ts';
import { t } from '../../../page/texts.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { closeForOthers } from '../ground/close-for-others.ts';
import { medium, saveFile } from './medium.ts';

export function openPicture(file: MediaFile, title: string): void {
  const { width, height } = file;
  const shape = cssValues({
    ratio: width && height ? width / height : undefined,
    natural: width ? `${width}px` : undefined,
  });
  closeForOthers(
    openDialog({
      heading: file.name || title,
      className: 'whole-picture',
      body: () => html`<div class="view" ${shape}>${medium(file, title)}</div>`,
      foot: ({
        close,
      }) => html`<button type="button" class="btn line" @click=${() => saveFile(file)}>${t('Speichern')}</button>
        <button type="button" class="btn quiet out" autofocus @click=${close}>${t('Schließen')}</button>`,
    }),
  );
}
