// The parts of the service and how they depend on each other, in the colours of what was last measured.
//   topology(report)                                  to look at
//   topology(report, { press: (part) => … })          each part and each line is a button
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { number } from '../../../../shared/console/formats.ts';
import { type ConnectionState, connections } from '../../../../shared/console/service-health.ts';
import {
  databaseState,
  type MonitorReport,
  type ServiceState,
  serviceState,
} from '../../../../shared/console/service-state.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';

export interface TopologyPart {
  readonly title: string;
  readonly explanation: string;
  /** The box's number, from the left; a line has none. */
  readonly node?: number;
}

const PATHS: Readonly<Record<string, string>> = {
  'clients-api': 'M180 70H240V155H290',
  'websites-api': 'M180 240H240V155',
  'api-chat': 'M450 155H495V60H550',
  'api-community': 'M450 155H550',
  'api-storage': 'M450 155H495V250H550',
};
const DOTS = { ok: 'state-ok', attention: 'state-attention', critical: 'state-bad' } as const;

interface Node {
  readonly box: readonly [x: number, y: number, width: number, height: number];
  readonly sign: string;
  readonly title: string;
  readonly detail: string;
  /** The detail's second line, where it is too long for its box. */
  readonly more?: string;
  readonly state?: Pick<ServiceState, 'health'> | undefined;
  readonly about: string;
}

function nodesOf(report: MonitorReport & { readonly apps?: unknown }, links: readonly ConnectionState[]): Node[] {
  const probes = fieldsOf(report.services);
  const msOf = (key: string) => number(fieldsOf(probes[key]).ms);
  const stateOf = (key: string) => serviceState(probes[key], report);
  const websites = links.find(({ id }) => id === 'websites-api');
  const [api, chat, accounts] = ['tivora-layer', 'tivora-chat', 'tivora-accounts'].map(stateOf);
  const database = databaseState(report);
  return [
    {
      box: [15, 35, 165, 70],
      sign: '◉',
      title: 'Verbundene Clients',
      detail: `${number(fieldsOf(report.apps).total)} · Desktop & Web`,
      about:
        'Die Clientanzahl stammt aus den letzten Anwesenheitsmeldungen. Für jeden einzelnen Client wird hier keine eigene Verbindungsmessung angezeigt.',
    },
    {
      box: [15, 205, 165, 70],
      sign: '◇',
      title: 'Webseiten',
      detail: 'Tivora · Ostrilo Quellmark',
      state: websites,
      about: websites?.explanation ?? '',
    },
    {
      box: [290, 115, 160, 80],
      sign: '⟷',
      title: 'PHP-API',
      detail: 'HTTPS · gemeinsame ',
      more: 'Datenbasis',
      state: api,
      about: api?.cause ?? '',
    },
    {
      box: [550, 25, 175, 70],
      sign: '▤',
      title: 'Webseiten-Chats',
      detail: `${msOf('tivora-chat')} ms · HTTP-Abgleich`,
      state: chat,
      about: chat?.cause ?? '',
    },
    {
      box: [550, 120, 175, 70],
      sign: '◈',
      title: 'Konten & Second Layer',
      detail: `${msOf('tivora-accounts')} ms · Kontodienst`,
      state: accounts,
      about: accounts?.cause ?? '',
    },
    {
      box: [550, 215, 175, 70],
      sign: '▰',
      title: 'SQLite & Medien',
      detail: `${number(report.databaseMs)} ms · Datenbankabfragen`,
      state: database,
      about: database.cause,
    },
  ];
}

export function topology(
  report: MonitorReport & { readonly apps?: unknown },
  { press }: { readonly press?: (part: TopologyPart) => unknown } = {},
): TemplateResult {
  const links = connections(report);
  const pressHandler = (part: TopologyPart) => (event: MouseEvent | KeyboardEvent) => {
    if (!press || (event instanceof KeyboardEvent && !['Enter', ' '].includes(event.key))) return;
    event.preventDefault();
    event.stopPropagation();
    press(part);
  };
  const role = press ? 'button' : nothing;
  const link = ({ id, title, health, explanation }: ConnectionState) => {
    const go = pressHandler({ title, explanation });
    // A failed poll changes these attributes from outside: `live` compares with what stands there now.
    return svg`<path class="link" d=${PATHS[id]} tabindex="0" role=${role} data-connection=${id} data-health=${live(health)}
      aria-label=${live(explanation)} data-admin-help=${live(explanation)} @click=${go} @keydown=${go}></path>`;
  };
  const node = ({ box: [x, y, width, height], sign, title, detail, more = '', state, about }: Node, index: number) => {
    const none = 'Für diesen Knoten liegt kein eigener Erreichbarkeitsnachweis vor.';
    const help = `${sign} ${title}: ${detail}${more}. ${about || none} Linien zeigen logische Abhängigkeiten; keine gemessene Bandbreite.`;
    const go = pressHandler({ title: `${sign} ${title}`, explanation: help, node: index });
    const second = more ? svg`<tspan x=${x + 16} dy="14">${more}</tspan>` : nothing;
    const dot = state
      ? svg`<circle class=${DOTS[state.health]} cx=${x + width - 15} cy=${y + 17} r="4"></circle>`
      : nothing;
    return svg`<g tabindex="0" role=${role} data-health=${state?.health ?? 'unknown'} aria-label=${help} data-admin-help=${help}
      @click=${go} @keydown=${go}><rect x=${x} y=${y} width=${width} height=${height} rx="12"></rect>
      <text x=${x + 16} y=${y + 27}><tspan>${sign}</tspan> ${title}</text>
      <text class="detail" x=${x + 16} y=${y + 47}>${detail}${second}</text>${dot}</g>`;
  };
  return html`<svg class="topology" viewBox="0 0 740 310" role=${press ? 'group' : 'img'}
    aria-label="Systemübersicht: Zustand der zuletzt bestätigten Dienstproben; Linien zeigen logische Verbindungen">
    ${links.map(link)}${nodesOf(report, links).map(node)}</svg>`;
}
