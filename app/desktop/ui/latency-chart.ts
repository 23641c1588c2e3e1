// A page script of its own: the response times of the last six hours as a small chart, for any page that loads it.
import { render as draw, html, svg } from 'lit-html';
import { timeText } from '../../shared/formats.ts';
import { history, type Series, SPAN } from '../../shared/latency/latency-history.ts';
import {
  FOOT,
  HEIGHT,
  heightOf,
  type LatencyModel,
  model,
  type PlottedPoint,
  WIDTH,
} from '../../shared/latency/latency-model.ts';

const RULE = 398;
const SPIKE = 1000;
// The page around the chart may speak any language; the chart speaks German.
const whole = new Intl.NumberFormat('de-DE', { maximumFractionDigits: 0 });
const tell = ({ at, ms }: PlottedPoint) => `${timeText(at * 1000, 'seconds')} · ${Math.round(ms)} ms`;

/** Where a line starts, peaks and ends. */
function marked(points: readonly PlottedPoint[]): Set<PlottedPoint> {
  const peak = points.reduce((most, point) => (point.ms > most.ms ? point : most));
  return new Set([points[0] ?? peak, peak, points.at(-1) ?? peak]);
}

// A line without length has round ends: a dot that stays round however the drawing is stretched.
const dot = (point: PlottedPoint) =>
  svg`<path class="dot" ?data-spike=${point.ms >= SPIKE} d="M${point.x} ${point.y}h0"><title>${tell(point)}</title></path>`;

const line = (points: readonly PlottedPoint[]) =>
  svg`${
    points.length > 1 ? svg`<polyline points=${points.map(({ x, y }) => `${x},${y}`).join(' ')}></polyline>` : ''
  }${Array.from(marked(points), dot)}`;

const drawing = ({ bands, max, points, segments, ticks }: LatencyModel) => html`
  <svg viewBox="0 0 ${WIDTH} ${HEIGHT}" preserveAspectRatio="none" role="img" aria-label="Antwortzeiten dieser App der letzten sechs Stunden. Millisekunden linear; fehlende Messungen bleiben leer.">
    <title>Deine Verbindung · 6 Stunden · ${points} Messungen · Maximum ${Math.round(max)} ms</title>
    ${bands.map(({ quality, y, height }) => svg`<rect data-quality=${quality} x="0" y=${y} width=${RULE} height=${height}></rect>`)}
    ${ticks.map((tick) => svg`<path class="grid" d="M0 ${heightOf(tick, max)}H${RULE}"></path>`)}
    ${[0, 198, 396].map((x) => svg`<path class="grid" d="M${x} ${heightOf(max, max)}V${FOOT}"></path>`)}
    ${segments.map(line)}
  </svg>
  ${ticks.map((tick) => html`<span class="tick">${whole.format(tick)}</span>`)}
  ${points === 0 ? html`<span class="empty">Messverlauf wird aufgebaut</span>` : ''}
  <output hidden></output>`;

function render(series: Series, now: number): HTMLElement {
  const chartModel = model(series, now);
  const chart = document.createElement('div');
  chart.className = 'latency-chart';
  draw(drawing(chartModel), chart);
  // A style attribute would be refused by the page's content policy.
  for (const [at, tick] of chart.querySelectorAll<HTMLElement>('.tick').entries()) {
    tick.style.top = `${(heightOf(chartModel.ticks[at] ?? 0, chartModel.max) / HEIGHT) * 100}%`;
  }

  const readOut = chart.querySelector('output') as HTMLOutputElement;
  const plotted = chartModel.segments.flat();
  chart.addEventListener('pointermove', ({ clientX }) => {
    const { left, width } = (chart.querySelector('svg') as SVGElement).getBoundingClientRect();
    const at = chartModel.from + Math.min(1, Math.max(0, (clientX - left) / width)) * SPAN;
    const distance = (point: PlottedPoint) => Math.abs(point.at - at);
    const [first, ...others] = plotted;
    if (!first) return;
    readOut.textContent = tell(
      others.reduce((best, point) => (distance(point) < distance(best) ? point : best), first),
    );
    readOut.hidden = false;
  });
  chart.addEventListener('pointerleave', () => {
    readOut.hidden = true;
  });
  return chart;
}

Object.assign(globalThis, { TivoraLatencyChart: { model, render, history } });
