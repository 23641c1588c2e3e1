// The two pictures of a profile, while it is edited. A new one counts once the profile is saved.
import { html, type TemplateResult } from 'lit-html';
import type { OpenForm } from '../../../shared/page/kit/form.ts';
import type { ProfileSettings } from '../../../shared/people/profile.ts';
import { t } from '../i18n/runtime.ts';
import { dropTarget, uploadFile } from '../layers/drop-media.ts';
import { uploadForProfile } from './profile-upload.ts';

type Kind = 'avatar' | 'cover';

export interface ProfilePictures {
  readonly chosen: Readonly<Record<Kind, string>>;
  /** Beside what shows who one is without a picture. */
  draw(face: TemplateResult): TemplateResult;
  takeDrops(): void;
}

export function createProfilePictures(stored: Pick<ProfileSettings, Kind>, form: () => OpenForm): ProfilePictures {
  const chosen = { avatar: stored.avatar, cover: stored.cover };
  let busy = false;

  const choose = (kind: Kind, file: string) => {
    chosen[kind] = file;
    form().redraw();
  };
  async function upload(kind: Kind): Promise<void> {
    if (busy) return;
    busy = true;
    form().say('');
    try {
      const picture = await uploadForProfile(kind);
      if (picture) choose(kind, picture.id);
    } catch (error) {
      form().say((error as Error).message, 'bad');
    } finally {
      busy = false;
      form().redraw();
    }
  }

  const words = {
    avatar: () => ({ name: t('Profilbild'), choose: t('Profilbild wählen'), drop: t('Profilbild hier ablegen') }),
    cover: () => ({ name: t('Titelbild'), choose: t('Titelbild wählen'), drop: t('Titelbild hier ablegen') }),
  };
  const state = (kind: Kind) => {
    if (chosen[kind] === stored[kind]) return chosen[kind] ? t('Bild gespeichert') : t('Noch kein Bild');
    return chosen[kind] ? t('Neues Bild ausgewählt · noch speichern') : t('Wird beim Speichern entfernt');
  };
  const field = (kind: Kind) => {
    const { name, choose: pick, drop } = words[kind]();
    return html`<div class="image" data-kind=${kind} title=${drop}><b>${name}</b>
      <small role="status" class=${chosen[kind] === stored[kind] ? '' : 'new'}>${state(kind)}</small>
      <span><button type="button" class="btn small line" aria-disabled=${busy} @click=${() => upload(kind)}>${pick}</button>
        <button type="button" class="btn small quiet" ?disabled=${!chosen[kind]} aria-label=${`${name}: ${t('Entfernen')}`}
          @click=${() => choose(kind, '')}>${t('Entfernen')}</button></span></div>`;
  };
  const picture = (kind: Kind) => html`<img src=${window.Tivora.mediaURL(chosen[kind])} alt=${words[kind]().name}>`;

  return {
    chosen,
    draw: (face) => html`<div class="pics"><div class="cover">${chosen.cover ? picture('cover') : ''}</div>
      <span class="portrait">${chosen.avatar ? picture('avatar') : face}</span>
      ${field('avatar')}${field('cover')}</div>`,
    takeDrops() {
      const { element, signal } = form();
      for (const area of element.querySelectorAll<HTMLElement>('.image')) {
        const kind = area.dataset.kind as Kind;
        dropTarget(area, async (file) => choose(kind, (await uploadFile(file, { profileKind: kind })).file), {
          signal,
        });
      }
    },
  };
}
