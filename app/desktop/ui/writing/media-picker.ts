// Chooses among the pictures and films that a Second Layer has already.
import { html, type TemplateResult } from 'lit-html';
import { cancel, type OpenForm, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { createPagedList, type PagedList } from '../../../page/kit/paged-list.ts';
import { t } from '../../../page/texts.ts';
import type { LayerContent } from '../../../shared/layers/layer-contents.ts';
import { isLarge } from '../../../shared/layers/picture-limits.ts';
import { MOST_MEDIA } from '../../../shared/layers/submission.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askServer } from '../ground/ask-server.ts';

export interface MediaChoice {
  readonly chosen: readonly string[];
  /** How many may be chosen. */
  readonly room: number;
  take(chosen: readonly string[]): void;
}

export function openMediaPicker(layer: string, { chosen: before, room, take }: MediaChoice): OpenForm {
  const picked = new Set(before);
  const ended = new AbortController();
  const turn = (id: string) => (picked.has(id) ? picked.delete(id) : picked.add(id));

  const row = ({ id, title, files: [file] }: LayerContent): TemplateResult => html`<label class="pickable">
    <input type="checkbox" name="item" value=${id} .checked=${picked.has(id)} @change=${() => turn(id)}>
    ${file?.kind === 'image' && !isLarge(file) ? html`<img src=${window.Tivora.mediaURL(file.id)} alt="" loading="lazy">` : html`<span class="film">${icon(file?.kind === 'image' ? 'image' : 'play')}</span>`}
    <span class="cut" dir="auto">${title}</span></label>`;

  let form: OpenForm | undefined;
  const listOf = (type: 'image' | 'video'): PagedList<LayerContent> =>
    createPagedList<LayerContent>({
      load: (offset) => askServer('list', { layer, type, offset }),
      key: ({ id }) => id,
      row,
      nothing: () => html`<p class="note">${t('Noch keine Medien.')}</p>`,
      further: () => t('Weitere Medien'),
      redraw: () => form?.redraw(),
      signal: ended.signal,
    });
  const lists = { image: listOf('image'), video: listOf('video') };

  form = openForm({
    heading: t('Medien aus diesem Second Layer'),
    className: 'media-picker',
    send: t('Speichern'),
    fields: () => html`<section><h3>${t('Bilder')}</h3>${lists.image.draw()}</section>
      <section><h3>${t('Videos')}</h3>${lists.video.draw()}</section>`,
    more: cancel,
    async submit() {
      const both = Object.values(lists);
      const listed = new Set(both.flatMap(({ shown }) => shown.items.map(({ id }) => id)));
      // What stands on no page is gone: nobody could let go of it here. Until all pages are there, it keeps its place.
      const isWhole = both.every(({ loaded, shown }) => loaded && !shown.more);
      const chosen = [...picked].filter((id) => !isWhole || listed.has(id));
      if (chosen.length > Math.min(room, MOST_MEDIA)) throw new UserError('Bitte höchstens acht Medien wählen.');
      take(chosen);
      return { ok: true };
    },
  });
  form.signal.addEventListener('abort', () => ended.abort(), { once: true });
  void lists.image.reload();
  void lists.video.reload();
  return form;
}
