// The two pictures of a profile, while it is edited. A new one counts once the profile is saved.
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../page/kit/failure.ts';
import { countAsTyped, type OpenForm } from '../../../page/kit/form.ts';
import { t } from '../../../page/texts.ts';
import type { ProfileSettings } from '../../../shared/people/profile.ts';
import { UserError } from '../../../shared/user-error.ts';
import { dropTarget, uploadFile } from '../writing/drop-media.ts';
import { type UploadPatience, uploadPatience } from '../writing/upload-patience.ts';
import { uploadForProfile } from './profile-upload.ts';

type Kind = 'avatar' | 'cover';

export interface ProfilePictures {
  /** Whether a picture is on its way. */
  readonly busy: boolean;
  /** Whether other pictures than the stored ones are chosen. */
  readonly changed: boolean;
  /** `face` stands there as long as there is no portrait. */
  draw(face: TemplateResult): TemplateResult;
  takeDrops(): void;
}

export function createProfilePictures(stored: Pick<ProfileSettings, Kind>, form: () => OpenForm): ProfilePictures {
  const chosenPictures = { avatar: stored.avatar, cover: stored.cover };
  let uploading: { readonly kind: Kind; readonly patience: UploadPatience } | undefined;

  const choose = (kind: Kind, file: string) => {
    chosenPictures[kind] = file;
    form().redraw();
    countAsTyped(form());
  };
  async function take(kind: Kind, load: (patience: UploadPatience) => Promise<string | undefined>): Promise<void> {
    if (uploading) throw new UserError('Bitte den laufenden Upload abwarten.');
    const patience = uploadPatience(form().redraw, form().signal);
    uploading = { kind, patience };
    form().redraw();
    try {
      const file = await load(patience).catch(patience.forgive);
      if (!file) return;
      choose(kind, file);
      // Anyone who was told to wait needn't any more.
      form().say('');
    } finally {
      uploading = undefined;
      form().redraw();
    }
  }
  async function upload(kind: Kind): Promise<void> {
    form().say('');
    await take(kind, async (patience) => (await uploadForProfile(kind, patience))?.id).catch((error) =>
      form().say(failureText(error), 'bad'),
    );
  }

  const words = {
    avatar: () => ({ name: t('Profilbild'), choose: t('Profilbild wählen'), drop: t('Profilbild hier ablegen') }),
    cover: () => ({ name: t('Titelbild'), choose: t('Titelbild wählen'), drop: t('Titelbild hier ablegen') }),
  };
  const state = (kind: Kind) => {
    if (uploading?.kind === kind) {
      return uploading.patience.waits
        ? t('Noch nicht angekommen. Tivora versucht es weiter, solange diese Ansicht offen ist.')
        : t('Datei wird vorbereitet …');
    }
    if (chosenPictures[kind] === stored[kind])
      return chosenPictures[kind] ? t('Bild gespeichert') : t('Noch kein Bild');
    return chosenPictures[kind] ? t('Neues Bild ausgewählt · noch speichern') : t('Wird beim Speichern entfernt');
  };
  const field = (kind: Kind) => {
    const { name, choose: pick, drop } = words[kind]();
    const waiting = uploading?.kind === kind && uploading.patience.waits ? uploading.patience : undefined;
    return html`<div class="image" data-kind=${kind} title=${drop}><input type="hidden" name=${kind} .value=${chosenPictures[kind]}><b>${name}</b>
      <small role="status" class=${chosenPictures[kind] === stored[kind] ? '' : 'new'}>${state(kind)}</small>
      <span><button type="button" class="btn small line" aria-disabled=${uploading !== undefined} @click=${() => upload(kind)}>${pick}</button>
        <button type="button" class="btn small quiet" ?disabled=${!chosenPictures[kind] && !waiting} aria-label=${`${name}: ${t('Entfernen')}`}
          @click=${() => (waiting ? waiting.giveUp() : choose(kind, ''))}>${t('Entfernen')}</button></span></div>`;
  };
  const picture = (kind: Kind) =>
    html`<img src=${window.Tivora.mediaURL(chosenPictures[kind])} alt=${words[kind]().name}>`;

  return {
    get busy() {
      return uploading !== undefined;
    },
    get changed() {
      return chosenPictures.avatar !== stored.avatar || chosenPictures.cover !== stored.cover;
    },
    draw: (face) => html`<div class="pics"><div class="cover">${chosenPictures.cover ? picture('cover') : ''}</div>
      <span class="portrait">${chosenPictures.avatar ? picture('avatar') : face}</span>
      ${field('avatar')}${field('cover')}</div>`,
    takeDrops() {
      const { element, signal } = form();
      for (const area of element.querySelectorAll<HTMLElement>('.image')) {
        const kind = area.dataset.kind as Kind;
        const store = async (file: File, patience: UploadPatience) =>
          (await uploadFile(file, { profileKind: kind }, patience)).file;
        dropTarget(area, (file) => take(kind, (patience) => store(file, patience)), { signal });
      }
    },
  };
}
