// One series over time. Its explanation, and that of each point, shows with the pointer and the focus.
//   lineChart(points)                        response times; `at` in seconds
//   lineChart(points, { error: true })       failed probes; `dates`: daily views; `spark`: small, beside a figure
// Tab stops once at a chart, arrows lead from point to point.
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { number, toTheMinute } from '../../../../shared/console/formats.ts';
import { timeText } from '../../../../shared/formats.ts';

export interface Point {
  readonly at: number;
  readonly value: number;
}

export interface LineLook {
  readonly error?: boolean;
  readonly spark?: boolean;
  /** Whether each point is a day, not a moment. */
  readonly dates?: boolean;
}

const TIMES = {
  label: 'Antwortzeiten im Verlauf',
  lead: 'Antwortzeiten: Orientierungsziel unter 300 ms. Wiederholt über 1.000 ms prüfen; über 3.000 ms deutlich langsam. Kein garantierter Grenzwert.',
  unit: ' ms',
  note: 'Je niedriger, desto schneller diese Messung.',
};
const FAILURES: typeof TIMES = {
  label: 'Fehlgeschlagene Serverproben im Verlauf',
  lead: 'Fehlgeschlagene Dienstproben: Ideal 0. Absolute Anzahl, keine Fehlerquote.',
  unit: ' fehlgeschlagene Proben',
  note: 'Ideal 0.',
};
const VIEWS: typeof TIMES = {
  label: 'Freiwillig erfasste Seitenaufrufe pro Tag',
  lead: 'Freiwillig erfasste Seitenaufrufe pro Tag. Absolute Ereignisse, keine eindeutigen Besucher. Ohne Einwilligung wird kein Aufruf gezählt; fehlende Werte sind keine Null.',
  unit: ' Seitenaufrufe',
  note: 'Freiwillige Statistik; kein technischer Soll- oder Mindestwert.',
};

const [LEFT, WIDTH, FOOT, HEIGHT] = [35, 455, 115, 95];
const LEADS: Readonly<Record<string, (at: number, last: number) => number>> = {
  ArrowLeft: (at, last) => (at < 0 ? last : Math.max(0, at - 1)),
  ArrowRight: (at, last) => Math.min(last, at + 1),
  Home: () => 0,
  End: (_, last) => last,
};

function lead(event: KeyboardEvent): void {
  const next = LEADS[event.key];
  const points = [...(event.currentTarget as Element).querySelectorAll<SVGElement>('.chart-point')];
  if (!next || points.length === 0) return;
  event.preventDefault();
  points[next(points.indexOf(event.target as SVGElement), points.length - 1)]?.focus();
}

function chartOf(points: readonly Point[], { error = false, spark = false, dates = false }: LineLook): TemplateResult {
  const { label, lead: about, unit, note } = dates ? VIEWS : error ? FAILURES : TIMES;
  const look = spark ? 'spark' : 'chart';
  const [first, last] = [points[0], points.at(-1)];
  if (!first || !last) {
    return html`<svg class=${look} viewBox="0 0 500 150" role="img" aria-label=${label}>
      <text x="20" y="75">Noch keine Verlaufsmessung verfügbar</text></svg>`;
  }
  const values = points.map(({ value }) => value);
  const [least, most] = [Math.min(...values), Math.max(...values)];
  const top = Math.max(1, most);
  const round = (value: number) => Math.round(value * 100) / 100;
  const places = points.map(({ value }, index) => [
    round(LEFT + (index * WIDTH) / Math.max(1, points.length - 1)),
    round(FOOT - (value / top) * HEIGHT),
  ]);
  const help = `${about} ${number(points.length)} Messpunkte. Minimum ${number(least)}, Maximum ${number(most)}. Fehlende Messwerte werden nicht als Null gewertet.`;
  const time = ({ at }: Point) => timeText(at * 1000, dates ? 'dayMonth' : 'clock');
  const frame = svg`<path class="chart-grid" d="M35 20H490M35 65H490M35 110H490"/>
    <text x="4" y="18">${number(Math.ceil(top))}</text><text x="20" y="125">0</text>
    <text x="35" y="144">${time(first)}</text><text x="446" y="144">${time(last)}</text>`;
  const dots = points.map(
    (
      point,
      index,
    ) => svg`<circle class="chart-point" cx=${places[index]?.[0]} cy=${places[index]?.[1]} r="4" tabindex="-1"
      data-admin-help=${`${toTheMinute(point.at)}: ${number(point.value)}${unit}. ${note}`}></circle>`,
  );
  return html`<svg class=${look} viewBox="0 0 500 150" role="img" aria-label=${label} tabindex="0" data-admin-help=${help}
    @keydown=${lead}>${spark ? nothing : frame}
    <polyline class="chart-line ${error && !dates ? 'chart-error' : ''} ${most > 0 ? '' : 'calm'}" points=${places.map((place) => place.join()).join(' ')}></polyline>
    ${spark ? nothing : dots}</svg>`;
}

/** Draws a series. Hundreds of points are looked at again only when one of them is new. */
export const lineChart = (points: readonly Point[], look: LineLook = {}): unknown =>
  guard([...points.map(({ at }) => at), ...points.map(({ value }) => value)], () => chartOf(points, look));
