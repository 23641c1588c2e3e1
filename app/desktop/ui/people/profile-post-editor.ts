// Writes on one's own profile, or changes what stands there.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { failureText } from '../../../page/kit/failure.ts';
import { countAsTyped, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { newId } from '../../../page/new-id.ts';
import { t } from '../../../page/texts.ts';
import { versionOf } from '../../../shared/changed-elsewhere.ts';
import type { MediaFile } from '../../../shared/layers/layer-contents.ts';
import { type Audience, POST_FILES, POST_LENGTH, type ProfilePost } from '../../../shared/people/profile.ts';
import { UserError } from '../../../shared/user-error.ts';
import { askPeople } from '../faces/ask-people.ts';
import { audienceField } from '../faces/audiences.ts';
import { changeSince, isChangedElsewhere } from '../ground/change-since.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { sendOnce } from '../ground/send-once.ts';
import { askForFiles } from '../writing/ask-for-files.ts';
import { dropTarget, uploadFile } from '../writing/drop-media.ts';
import { type UploadPatience, uploadPatience } from '../writing/upload-patience.ts';
import { uploadForProfile } from './profile-upload.ts';

type Attached = Pick<MediaFile, 'id' | 'mime'>;
const idsOf = (files: readonly Attached[]) => files.map(({ id }) => id);

export function openPostEditor(saved: () => void, post?: ProfilePost): void {
  const stored: readonly Attached[] = post?.files ?? [];
  let files = stored;
  let uploading: UploadPatience | undefined;
  const requestId = newId();
  const version = post && versionOf(post.audience, post.body, idsOf(stored));
  const change = version && changeSince(version);

  /** Whether another audience was sent from here. It may be stored, even if the answer was lost. */
  let isAudienceChosen = false;
  /** Who may see it stays as another device has set it, unless somebody has chosen here. */
  async function keepAudience({ id, author, audience }: ProfilePost): Promise<void> {
    const { items } = await askPeople('profile-posts', { user: author, offset: 0, item: id });
    const now = items.find((each) => each.id === id)?.audience;
    const choice = form.element.querySelector<HTMLSelectElement>('[name=audience]');
    if (now && !isAudienceChosen && choice?.value === audience) choice.value = now;
  }

  /** One file at a time, and nothing is sent before it is there. */
  async function add(load: (patience: UploadPatience) => Promise<Attached | undefined>): Promise<void> {
    if (uploading) throw new UserError('Bitte den laufenden Upload abwarten.');
    const patience = uploadPatience(form.redraw, form.signal);
    uploading = patience;
    form.redraw();
    try {
      const file = await load(patience).catch(patience.forgive);
      if (!file) return;
      files = [...files, file];
      // Anyone who was told to wait needn't any more.
      form.say('');
    } finally {
      uploading = undefined;
      form.redraw();
      countAsTyped(form);
    }
  }
  async function choose(): Promise<void> {
    if (files.length >= POST_FILES) {
      return form.say(t('Bis zu vier Fotos oder Videos pro Beitrag · je höchstens 25 MB.'), 'bad');
    }
    form.say('');
    await add((patience) => uploadForProfile('post', patience)).catch((error) => form.say(failureText(error), 'bad'));
  }
  const remove = (id: string) => {
    files = files.filter((file) => file.id !== id);
    form.redraw();
    countAsTyped(form);
  };

  const attached = ({ id, mime }: Attached): TemplateResult => {
    const source = window.Tivora.mediaURL(id);
    return html`<li><input type="hidden" name="file" value=${id}>${
      mime.startsWith('video/')
        ? html`<video src=${source} aria-label=${t('Video zum Profilbeitrag')} controls playsinline preload="metadata"></video>`
        : html`<img src=${source} alt=${t('Foto zum Profilbeitrag')}>`
    }<button type="button" class="btn small line" @click=${() => remove(id)}>${t('Entfernen')}</button></li>`;
  };

  const arriving = ({ waits, giveUp }: UploadPatience) =>
    html`<li><small role="status">${
      waits
        ? t('Noch nicht angekommen. Tivora versucht es weiter, solange diese Ansicht offen ist.')
        : t('Datei wird vorbereitet …')
    }</small>${waits ? html`<button type="button" class="btn small line" @click=${giveUp}>${t('Entfernen')}</button>` : nothing}</li>`;

  const form = openForm({
    heading: post ? t('Beitrag bearbeiten') : t('Auf deinem Profil teilen'),
    className: 'profile-write',
    send: post ? t('Änderungen speichern') : t('Veröffentlichen'),
    repeats: true,
    fields: () => html`<label class="field"><span>${t('Deine Gedanken')}</span>
        <textarea class="input" name="body" rows="6" dir="auto" maxlength=${POST_LENGTH} .defaultValue=${post?.body ?? ''}></textarea></label>
      <div class="field"><span>${t('Wer darf den Beitrag sehen?')}</span>${audienceField({
        name: 'audience',
        label: t('Wer darf den Beitrag sehen?'),
        value: post?.audience ?? 'public',
        wide: true,
      })}</div>
      ${files.length || uploading ? html`<ul class="tray">${repeat(files, ({ id }) => id, attached)}${uploading ? arriving(uploading) : nothing}</ul>` : nothing}
      <div class="acts"><button type="button" class="btn line" aria-disabled=${uploading !== undefined} @click=${choose}>${icon('image', 's')}${t('Foto oder Video hinzufügen')}</button></div>`,
    async submit(data) {
      if (uploading) throw new UserError('Bitte den laufenden Upload abwarten.');
      const fields = {
        body: String(data.get('body')),
        audience: data.get('audience') as Audience,
        files: data.getAll('file').map(String),
      };
      if (post && change) {
        isAudienceChosen ||= fields.audience !== post.audience;
        await change((since) =>
          askPeople('profile-post-save', { id: post.id, ...fields, ...since }).catch(async (error) => {
            if (isChangedElsewhere(error)) await keepAudience(post);
            throw error;
          }),
        );
      } else
        await sendOnce('profile-post', [fields.body, fields.files], requestId, (requestId) =>
          askPeople('profile-post-save', { requestId, ...fields }),
        );
      committed(form.element);
      saved();
      return { ok: true };
    },
  });
  closeWithAccount(form);
  form.element.dataset.editor = '';
  askForFiles(form, () => uploading !== undefined || files !== stored);
  keepWords(form, `profile-post:${post?.id ?? ''}:${version ?? ''}`);
  dropTarget(
    form.element,
    async (file) => {
      if (files.length >= POST_FILES) throw new UserError('Bis zu vier Anhänge.');
      await add(async (patience) => {
        const { file: id, mime } = await uploadFile(file, { profileKind: 'post' }, patience);
        return { id, mime };
      });
    },
    { signal: form.signal, all: true },
  );
}
