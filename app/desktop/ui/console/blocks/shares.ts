// How a whole is made up: a ring, and beside it what its parts are.
//   shares([{ kind: 'Fotos', bytes: 12 }])
import { html, svg, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { bytes as size } from '../../../../shared/console/formats.ts';

export interface Share {
  readonly kind: string;
  readonly bytes: number | string;
}

/** The colours that pages outside read. The drawn ones are the design's, in the same order. */
export const SHARE_COLORS = ['#2ad5e6', '#ab87ff', '#ffc16a', '#20d99e'] as const;
const COLORS = ['var(--c1)', 'var(--c4)', 'var(--c5)', 'var(--c3)'] as const;
const colorOf = (index: number) => COLORS[index % COLORS.length];

const RADIUS = 52;
const ROUND = 2 * Math.PI * RADIUS;

export function donut(rows: readonly Share[]): TemplateResult {
  const total = rows.reduce((sum, { bytes }) => sum + Number(bytes), 0);
  let before = 0;
  const segment = ({ kind, bytes }: Share, index: number) => {
    const share = Number(bytes) / total;
    const length = share * ROUND;
    const offset = -before;
    before += length;
    const help = `${kind}: ${Number(bytes).toLocaleString('de-DE')} Bytes · ${(share * 100).toFixed(1)} % der gespeicherten Medien. Kein Anteil am gesamten Hostingvertrag.`;
    return svg`<circle cx="70" cy="70" r=${RADIUS} fill="none" stroke-width="15" stroke=${colorOf(index)}
      stroke-dasharray=${`${length.toFixed(2)} ${(ROUND - length).toFixed(2)}`} stroke-dashoffset=${offset.toFixed(2)}
      tabindex="0" data-admin-help=${help}></circle>`;
  };
  return html`<svg class="donut" viewBox="0 0 140 140" role="img" aria-label="Verteilung des gespeicherten Medienvolumens">
    <circle class="track" cx="70" cy="70" r=${RADIUS} fill="none" stroke-width="15"></circle>${total > 0 ? rows.map(segment) : ''}</svg>`;
}

export const shares = (rows: readonly Share[]): TemplateResult =>
  html`<div class="shares">${donut(rows)}${
    rows.length > 0
      ? html`<ul>${rows.map(({ kind, bytes }, index) => html`<li ${cssValues({ c: colorOf(index) })}>${kind} · ${size(Number(bytes))}</li>`)}</ul>`
      : html`<p class="note">Noch keine Medien gespeichert.</p>`
  }</div>`;
