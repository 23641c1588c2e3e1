// Stands where people's words will: the way to the chat.
import { html } from 'lit-html';
import { empty } from '../../../shared/page/kit/states.ts';
import { t } from '../i18n/runtime.ts';
import type { View } from './views.ts';

export const start = (): View => ({
  draw: () => html`${empty({ sign: 'layer', heading: t('Platz für dein nächstes Gespräch.'), className: 'start' })}`,
});
