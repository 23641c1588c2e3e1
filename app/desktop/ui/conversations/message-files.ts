// What came with a message: pictures and films side by side, sounds to hear, documents to save.
import { html, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../page/kit/css-values.ts';
import { t } from '../../../page/texts.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { medium } from '../writing/medium.ts';
import { wayToWhole } from '../writing/whole-picture.ts';
import { voicePlayer } from './voice-player.ts';

const isSeen = ({ kind }: MediaFile) => kind === 'image' || kind === 'video';

export function messageFiles(files: readonly MediaFile[]): TemplateResult | '' {
  if (!files.length) return '';
  const title = t('Nachrichtenanhang');
  const seen = files.filter(isSeen);
  const picture = (file: MediaFile) =>
    html`<div class="medium" ${cssValues({ ratio: file.width && file.height ? file.width / file.height : undefined })}>${medium(file, title)}${wayToWhole(file, title, true)}</div>`;
  return html`${seen.length ? html`<div class="photos">${seen.map(picture)}</div>` : ''}${files
    .filter((file) => !isSeen(file))
    .map((file) => (file.kind === 'audio' ? voicePlayer(file, title) : medium(file, title)))}`;
}
