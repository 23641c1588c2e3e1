// Amounts as bars.
//   days([{ day: '24.07.', count: 2 }])                          one for each day; every seventh has its date
//   ranks([{ label: 'Beiträge', value: 38204 }])                 beside each other, the longest is the most
//   gauge('Analysen heute', `${used} von ${most}`, { value: used, most, high: 0.8 })
//   gauge('Bestätigter Fortschritt', '64 %', { value: 64, most: 100 })       without a value: nobody knows
import { html, nothing, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { number } from '../../../../shared/console/formats.ts';

export interface Day {
  readonly day: string;
  readonly count: number;
}

export function days(given: readonly Day[]): TemplateResult {
  const most = Math.max(1, ...given.map(({ count }) => count));
  return html`<ol class="days">${given.map(
    ({ day, count }) =>
      html`<li class=${count ? '' : 'none'} title=${`${day} · ${count}`} ${cssValues({ v: count / most })}><b>${
        count || nothing
      }</b><i></i><span>${day}</span></li>`,
  )}</ol>`;
}

export interface Rank {
  readonly label: string;
  readonly value: number;
  /** The value in words; without them it is a number. */
  readonly words?: string;
  /** What a screen reader says, where label and words don't say it together. */
  readonly told?: string;
}

export function ranks(rows: readonly Rank[]): TemplateResult {
  const most = Math.max(1, ...rows.map(({ value }) => value));
  return html`<ul class="bars">${rows.map(
    ({ label, value, words = number(value), told }) =>
      html`<li><span class="cut">${label}</span><i role="meter" aria-label=${told ?? `${label}: ${words}`} aria-valuemin="0" aria-valuemax=${most}
        aria-valuenow=${value} ${cssValues({ share: value / most })}></i><b>${words}</b></li>`,
  )}</ul>`;
}

export interface Amount {
  readonly value?: number | undefined;
  readonly most?: number;
  /** From this share on, the amount is shown as much: it measures use, not progress. */
  readonly high?: number;
}

export const gauge = (label: string, words: unknown, { value, most = 100, high }: Amount = {}): TemplateResult =>
  html`<p class="gauge"><span>${label}</span><b>${words}</b></p>${
    high === undefined
      ? html`<progress aria-label=${label} max=${most} value=${value ?? nothing}></progress>`
      : html`<meter aria-label=${label} min="0" max=${most} low=${most * high} high=${most * Math.min(0.98, high + 0.18)} optimum="0"
          value=${value ?? 0}></meter>`
  }`;
