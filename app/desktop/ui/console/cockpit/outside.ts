// The cockpit, the charts and the incidents as pages outside call them: elements made of the same templates.
import { render } from 'lit-html';
import { type LiveModel, liveModel } from '../../../../shared/console/live-model.ts';
import { type LineLook, lineChart, type Point } from '../blocks/line-chart.ts';
import { donut, SHARE_COLORS, type Share } from '../blocks/shares.ts';
import { topology } from '../blocks/topology.ts';
import { host } from '../host.ts';
import { Cockpit, type CockpitOptions, cockpitOf } from './cockpit.ts';
import { markStale } from './not-current.ts';

function elementOf(drawn: unknown): Element | null {
  const place = document.createElement('div');
  render(drawn, place);
  return place.firstElementChild;
}

export const TivoraAdminCharts = {
  line: (points: readonly Point[], options: LineLook = {}) => elementOf(lineChart(points, options)),
  topology: (report: object) => elementOf(topology(report)),
  donut: (rows: readonly Share[]) => elementOf(donut(rows)),
  colors: SHARE_COLORS,
};

interface Decoration extends CockpitOptions {
  readonly page: string;
  readonly data?: unknown;
}

const model = (page: string, reply: unknown, now?: number): LiveModel => liveModel(page, reply, now, host.preview);

export const TivoraAdminLive = {
  model,
  consoleView: (given: LiveModel, options: CockpitOptions = {}): HTMLElement => new Cockpit(given, options).element,
  update(root: Element, given: LiveModel, options: CockpitOptions = {}): boolean {
    const cockpit = cockpitOf(root);
    cockpit?.update(given, options);
    return cockpit !== undefined;
  },
  decorate(view: Element, { page, data, ...options }: Decoration): void {
    const given = model(page, data);
    if (given.rows.length === 0 || view.querySelector('.control-live-console')) return;
    view.prepend(new Cockpit(given, options).element);
  },
  stale: markStale,
};
