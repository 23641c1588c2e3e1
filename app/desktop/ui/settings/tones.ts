import { html, type TemplateResult } from 'lit-html';
import { sounds } from '../../../page/kit/sounds.ts';
import { t } from '../../../page/texts.ts';

const toneName = (tone: string): string =>
  ({ klar: t('Klar'), sanft: t('Sanft'), perle: t('Perle'), impuls: t('Impuls'), welle: t('Welle') })[tone] ?? tone;

/** The options of a select. Whoever has chosen none has the clear tone. */
export const toneOptions = (chosen: string): TemplateResult[] =>
  sounds.choices.map(
    (tone) => html`<option value=${tone} ?selected=${tone === (chosen || 'klar')}>${toneName(tone)}</option>`,
  );
