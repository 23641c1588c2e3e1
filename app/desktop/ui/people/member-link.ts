// The name of a member, wherever it stands: it leads to who they are.
import { html, type TemplateResult } from 'lit-html';
import type { AvatarTarget } from '../../../shared/layers/layer-contents.ts';
import { t } from '../i18n/runtime.ts';
import { memberName } from './avatars.ts';
import { openProfile } from './profile-dialog.ts';

export const memberLink = (target: AvatarTarget, label: string): TemplateResult =>
  html`<button type="button" class="who-is" dir="auto" title=${t('Profil und Kontaktmöglichkeiten')}
    @click=${() => openProfile(target)}>${memberName(target, label)}</button>`;
