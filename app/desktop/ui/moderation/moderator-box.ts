// "Als Moderator kommentieren", for anyone who may.
import { html, nothing, type TemplateResult } from 'lit-html';
import { enterStays } from '../../../page/kit/enter-to-send.ts';
import { t } from '../../../page/texts.ts';
import { speaksAsModerator } from './rights.ts';

const NAME = 'as-moderator';

export const moderatorBox = (): TemplateResult | typeof nothing =>
  speaksAsModerator()
    ? html`<label class="check"><input type="checkbox" name=${NAME} @keydown=${enterStays}><span>${t('Als Moderator kommentieren')}</span></label>`
    : nothing;

export const saysAsModerator = (data: FormData): boolean => data.has(NAME);
