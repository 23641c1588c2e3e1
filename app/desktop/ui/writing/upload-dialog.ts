// Publishes a picture or a film in a Second Layer's gallery, or brings a file into a conversation.
import { html, nothing } from 'lit-html';
import { staysWhileBusy } from '../../../page/kit/dismissal.ts';
import { enterGoesOn } from '../../../page/kit/enter-to-send.ts';
import { cancel, openForm } from '../../../page/kit/form.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import type { UploadedFile } from '../../../shared/layers/board-actions.ts';
import { CAPTION_LENGTH, TITLE_LENGTH } from '../../../shared/layers/layer-contents.ts';
import { listen } from '../ground/bridge.ts';
import { committed, sentFrom } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';
import { upload, uploadFile } from './drop-media.ts';
import { type UploadPatience, uploadPatience } from './upload-patience.ts';

type Place = { readonly layer: string } | { readonly conversation: string };

/** Without a file, the user is asked for one. Closed before, it gives nothing; what is on its way by then still comes. */
export function openUpload(place: Place, file?: File): Promise<UploadedFile | undefined> {
  const isPublic = 'layer' in place;
  const { promise, resolve } = Promise.withResolvers<UploadedFile | undefined>();
  let percent: number | undefined;
  const ownId = newId();
  let sending = false;
  let patience: UploadPatience | undefined;
  /** Whoever is about to see it arrive stays. Once it goes on by itself, they may give it up. */
  const stays = () => sending && !patience?.waits;

  const progress = () => {
    if (percent === undefined) return nothing;
    const text =
      percent < 100 ? t('{percent} % hochgeladen', { percent }) : t('Übertragen · wird auf dem Server geprüft …');
    return html`<progress max="100" .value=${percent} aria-label=${text}></progress><p class="note" role="status">${text}</p>`;
  };
  const words = () => html`<label class="field"><span>${t('Titel')}</span>
      <input class="input" name="title" dir="auto" required maxlength=${TITLE_LENGTH} enterkeyhint="next" @keydown=${enterGoesOn} .value=${file?.name.slice(0, TITLE_LENGTH) ?? ''}></label>
    <label class="field"><span>${t('Beschreibung')}</span>
      <textarea class="input" name="body" dir="auto" rows="3" maxlength=${CAPTION_LENGTH}></textarea></label>
    <p class="note">${t('JPG, PNG, WebP, GIF, MP4 oder WebM · bis 25 MB. Nur eigene oder freigegebene Medien veröffentlichen.')}</p>
    <p class="note">${t('Dieses Bild oder Video wird als eigener Eintrag in der öffentlichen Galerie veröffentlicht.')}</p>`;

  const form = openForm({
    heading: isPublic ? t('Bild oder Video veröffentlichen') : t('Anhang hinzufügen'),
    className: 'upload',
    send: file ? t('Hochladen') : t('Datei wählen & hochladen'),
    more: (open) => cancel(open, stays()),
    stays,
    fields: () =>
      html`${
        isPublic
          ? words()
          : html`<p class="note">${t('Bilder, Videos, Audio, PDF, TXT, DOCX, XLSX oder PPTX · bis 25 MB je Datei.')}</p>`
      }${progress()}`,
    async submit(data) {
      const words = { title: String(data.get('title') ?? ''), body: String(data.get('body') ?? '') };
      const options = { ...place, ...words, ...sentFrom(form.element) };
      sending = true;
      patience = uploadPatience(sayWaiting, form.signal);
      const own = patience;
      form.redraw();
      try {
        const reply = file
          ? await uploadFile(file, options, own)
          : await sendOnce(`upload:${JSON.stringify(place)}`, '', ownId, (requestId) =>
              upload({ ...options, requestId }, own),
            );
        committed(form.element);
        resolve(reply);
        return { ok: true };
      } finally {
        percent = undefined;
        sending = false;
        if (form.signal.aborted) resolve(undefined);
      }
    },
  });
  function sayWaiting(): void {
    percent = undefined;
    // Escape and a click beside the dialogue work again.
    form.element.ariaBusy = null;
    form.say(t('Noch nicht angekommen. Tivora versucht es weiter, solange diese Ansicht offen ist.'));
  }
  form.element.dataset.editor = '';
  if (isPublic) {
    form.element.dataset.ofPage = '';
    // In a conversation, the file waits for the next message: anyone may go on meanwhile.
    staysWhileBusy(form);
  }
  keepWords(form, `upload:${JSON.stringify(place)}:${file?.name ?? ''}`);
  const show = (now: number) => {
    // This may be about an earlier upload, or about one in the Second Layer beside this page.
    if (!sending) return;
    percent = now;
    form.redraw();
  };
  listen('upload-progress', show, form.signal);
  form.signal.addEventListener('abort', () => sending || resolve(undefined), { once: true });
  return promise;
}
