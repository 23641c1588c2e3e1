// The way back to the board, the same from wherever it led.
import { html, type TemplateResult } from 'lit-html';
import { icon } from '../../../page/kit/icon.ts';
import { t } from '../../../page/texts.ts';
import type { ViewContext } from './views.ts';

export const backToBoard = ({ navigate }: Pick<ViewContext, 'navigate'>): TemplateResult =>
  html`<button type="button" class="btn small quiet back" @click=${() => navigate('board')}>${icon('back', 's')}${t('Zur Übersicht')}</button>`;
