// Messages that nobody else can read yet. They stand between the others and the field, and look as they will there.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { SentWords } from '../../shared/workspace/words-draft.ts';
import { t } from '../texts.ts';

/** `below` is what stands below the words, such as its files. */
export const underWay = (words: readonly SentWords[], below?: (words: SentWords) => unknown): TemplateResult | '' =>
  words.length
    ? html`<ol class="on-its-way">${repeat(
        words,
        ({ id }) => id,
        (each) => html`<li class="msg own"><span class="waits">${t('Wird gesendet …')}</span>
          <div class="holds">${each.text.trim() ? html`<p dir="auto">${each.text}</p>` : ''}${below?.(each)}</div></li>`,
      )}</ol>`
    : '';
