import { html, type TemplateResult } from 'lit-html';
import { sounds } from '../../../page/kit/sounds.ts';
import { t } from '../../../page/texts.ts';

const toneName = (tone: string): string =>
  ({ klar: t('Klar'), sanft: t('Sanft'), perle: t('Perle'), impuls: t('Impuls'), welle: t('Welle') })[tone] ?? tone;

/** For a select. An unset tone is the clear one. */
export const toneOptions = (chosen: string): TemplateResult[] =>
  sounds.choices.map(
    (tone) => html`<option value=${tone} ?selected=${tone === (chosen || 'klar')}>${toneName(tone)}</option>`,
  );
