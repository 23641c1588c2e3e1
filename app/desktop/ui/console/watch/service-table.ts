// The services with their last probes, for both dashboards.
import { html } from 'lit-html';
import { NONE, number, toTheSecond } from '../../../../shared/console/formats.ts';
import { probesOf, serviceState, textOf } from '../../../../shared/console/service-state.ts';
import { badge } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import type { Report } from './report.ts';

const KINDS = { ok: 'online', critical: 'blocked', attention: 'attention' } as const;

export const serviceTable = (report: Report): unknown =>
  table(
    ['Dienst', 'Aktuelle Probe', num('Antwortzeit'), num('Messzeit')],
    probesOf(report).map(([key, probe]) => {
      const { health, summary, cause, next, ms, checkedAt } = serviceState(probe, report);
      const found = html`<span tabindex="0" data-admin-help=${`${cause} ${next}`}>${badge(summary, KINDS[health])}</span>`;
      return {
        key,
        cells: [textOf(probe.label) || key, found, ms === null ? NONE : `${number(ms)} ms`, toTheSecond(checkedAt)],
      };
    }),
  );
