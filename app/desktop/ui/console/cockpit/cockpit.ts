// The live cockpit: what a page's last answer reports, one signal each. It draws itself, so that an update moves neither
// the focus nor its animations, and turns "not current" when nothing new comes.
//   cockpit(page, reply)        in a view: a new answer is an update, drawing the same one again changes nothing
// The shell puts one above each page. Pages with another place for it, such as `.brief`, stand in `shell/places.ts`.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { Directive, directive } from 'lit-html/directive.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../page/kit/icon.ts';
import { number, toTheSecond } from '../../../../shared/console/formats.ts';
import { type LiveModel, type LiveSignal, liveModel } from '../../../../shared/console/live-model.ts';
import type { ShownHealth } from '../../../../shared/console/navigation-health.ts';
import { isPage, PAGES } from '../../../../shared/console/pages.ts';
import { timeText } from '../../../../shared/formats.ts';
import { sign } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';
import { host } from '../host.ts';
import type { Page } from '../page.ts';
import { isMoving, setMoving } from './motion.ts';

export interface CockpitOptions {
  /** Leads to the page that is responsible for a value. */
  readonly navigate?: ((page: string) => unknown) | undefined;
  /** Whether the reader may open a page: nothing leads to one that they can't. */
  readonly mayOpen?: Page['mayOpen'];
  /** When the answer came, in milliseconds. */
  readonly updatedAt?: number | undefined;
}

const STATES: Readonly<Record<ShownHealth, readonly [card: string, row: string]>> = {
  ok: ['Bestätigter Stand', 'Bestätigt'],
  critical: ['Fehler · Details öffnen', 'Fehler'],
  unknown: ['Status nicht bestätigt · Details öffnen', 'Nicht bestätigt'],
  attention: ['Aufmerksamkeit · Details öffnen', 'Aufmerksamkeit'],
};
const DETAILS = ' · Details öffnen';
const NOT_CURRENT = 'Letzter Stand · nicht aktuell bestätigt';

/** For each page, which signal was opened, and whether the table was, as long as the console stands. */
const memory = new Map<string, { selected?: string | undefined; open: boolean }>();
const memoryOf = (page: string) => {
  const known = memory.get(page) ?? { open: false };
  memory.set(page, known);
  return known;
};

const twoDigits = new Intl.NumberFormat('de-DE', { maximumFractionDigits: 2 });
/** How many letters of a value fit beside its name. */
const SHORT = 12;
const valueText = (value: LiveSignal['value']) =>
  value === null ? 'Nicht gemeldet' : typeof value === 'number' ? twoDigits.format(value) : value;

export class Cockpit {
  readonly element = document.createElement('div');
  #model: LiveModel;
  #navigate: CockpitOptions['navigate'];
  #mayOpen: Page['mayOpen'];
  #updatedAt = 0;
  /** Why nothing current is shown: the first reason counts until news come. */
  #stale: string | undefined;

  constructor(model: LiveModel, options: CockpitOptions = {}) {
    this.#model = model;
    this.#mayOpen = options.mayOpen ?? (() => true);
    this.element.className = 'control-live-console';
    this.element.role = 'group';
    cockpits.set(this.element, this);
    this.update(model, options);
  }

  get model(): LiveModel {
    return this.#model;
  }
  get updatedAt(): number {
    return this.#updatedAt;
  }

  update(model: LiveModel, { navigate, updatedAt = Date.now() }: CockpitOptions = {}): void {
    this.#model = model;
    this.#navigate = navigate ?? this.#navigate;
    this.#updatedAt = updatedAt;
    this.#stale = model.sourceFresh === false ? '' : undefined;
    const kept = memoryOf(model.page);
    if (!model.rows.some(({ id }) => id === kept.selected)) kept.selected = undefined;
    this.draw();
  }

  stale(reason: string): void {
    if (this.#stale !== undefined) return;
    this.#stale = reason;
    this.draw();
  }

  draw(): void {
    const { element } = this;
    const { rows, page, note } = this.#model;
    // Where the model has only the page's key as its title, the page's name in the navigation stands in.
    const title = this.#model.title === page && isPage(page) ? PAGES[page].label : this.#model.title;
    element.ariaLabel = `Interaktiver Betriebsstand · ${title}`;
    element.dataset.updatedAt = String(this.#updatedAt);
    element.dataset.motion = isMoving() ? 'on' : 'off';
    if (this.#stale === undefined) delete element.dataset.stale;
    else element.dataset.stale = 'true';
    const memory = memoryOf(page);
    const toggled = ({ currentTarget }: Event) => {
      const { open } = currentTarget as HTMLDetailsElement;
      if (open === memory.open) return;
      memory.open = open;
      this.draw();
    };
    const signals = rows.map((signal) => this.#now(signal));
    const selected = signals.find(({ id }) => id === memory.selected);
    render(
      html`<header><b>Live-Cockpit · ${title}</b><span>${this.#times()}</span>
          <button type="button" class="btn small quiet" data-on=${isMoving()} @click=${move}>${
            isMoving() ? 'Bewegung anhalten' : 'Bewegung einschalten'
          }</button></header>
        <div class="signals">${repeat(
          signals,
          ({ id }) => id,
          (signal) => this.#card(signal, signal === selected),
        )}</div>
        <div class="detail" aria-live="polite">${selected ? this.#detail(selected) : nothing}</div>
        <details class="values" data-state-key="live-values" ?open=${memory.open} @toggle=${toggled}>
          <summary>${icon('shut', 's')}Alle gemeldeten Werte als Tabelle aufklappen</summary>
          ${memory.open ? this.#values(signals) : nothing}<p class="note">${note}</p></details>`,
      element,
    );
  }

  /**
   * Whether the values are shown as old. An empty reason isn't one: the storage page's server hasn't measured for a
   * while, and each detail says so.
   */
  get #isOld() {
    return Boolean(this.#stale);
  }

  #now(signal: LiveSignal): LiveSignal {
    if (!this.#isOld) return signal;
    const detail = `Letzter bestätigter Wert. ${this.#stale}. Daraus folgt kein Nachweis eines Serverausfalls. ${signal.detail}`;
    return { ...signal, health: 'attention', detail };
  }

  #times(): string {
    const { preview, page, sourceAt, sourceFresh } = this.#model;
    const source =
      page === 'storage'
        ? `Servermessstand: ${sourceAt ? toTheSecond(sourceAt) : 'nicht bestätigt'}${sourceFresh ? '' : ' · nicht aktuell'} · `
        : '';
    const confirmed = `Abruf bestätigt: ${timeText(this.#updatedAt, 'seconds')}`;
    return `${preview ? 'Getrennte Testdaten · ' : ''}${source}${confirmed}${this.#isOld ? ` · ${this.#stale}` : ''}`;
  }

  #card({ id, title, value, health }: LiveSignal, isOpen: boolean): TemplateResult {
    const press = () => this.#select(id);
    const state = this.#isOld ? NOT_CURRENT : STATES[health][0];
    // The shown words are part of the button's name: people who speak to the computer say what they see.
    const deviates = health === 'ok' ? '' : `${state.replace(DETAILS, '')} · `;
    const look = valueText(value).length > SHORT ? 'worded' : '';
    return html`<button type="button" class=${look} data-signal=${id} data-health=${health} aria-expanded=${isOpen}
      aria-label=${`${title}: ${valueText(value)}. ${deviates}Details öffnen`} @click=${press}>${sign()}<span class="cut">${title}</span>
      <b>${valueText(value)}</b> <small>${state}</small></button>`;
  }

  #detail({ id, title, value, health, detail, at, target }: LiveSignal): TemplateResult {
    const shut = () => {
      this.#select(undefined);
      this.element.querySelector<HTMLElement>(`[data-signal="${CSS.escape(id)}"]`)?.focus();
    };
    const leads = this.#navigate && target !== this.#model.page && isPage(target) && this.#mayOpen(target);
    return html`<section class="finding" data-health=${health}>
      ${this.#isOld ? html`<p class="note">${this.#stale} · zuvor bestätigte Werte</p>` : nothing}
      <h3>${sign()}${title}: ${valueText(value)}</h3><p>${detail}</p>
      <p class="note">Messzeit: ${at ? toTheSecond(at) : 'Vom Dienst nicht einzeln gemeldet'}</p>
      <div class="acts">${
        leads
          ? html`<button type="button" class="btn line small" @click=${() => this.#navigate?.(target)}>Zuständigen Bereich öffnen</button>`
          : nothing
      }<button type="button" class="btn quiet small" @click=${shut}>Details schließen</button></div></section>`;
  }

  #values(signals: readonly LiveSignal[]): TemplateResult {
    return table(
      ['Bereich', num('Gemeldeter Wert'), 'Zustand', 'Messzeit'],
      signals.map((signal) => ({ key: signal.id, cells: this.#row(signal) })),
    );
  }

  #row({ title, value, health, at }: LiveSignal): unknown[] {
    return [
      title,
      typeof value === 'number' ? number(value) : valueText(value),
      this.#isOld ? NOT_CURRENT : STATES[health][1],
      at ? toTheSecond(at) : 'Nicht einzeln gemeldet',
    ];
  }

  #select(id: string | undefined): void {
    memoryOf(this.#model.page).selected = id;
    this.draw();
    // Below a long list of values, the details would stand below the window's edge.
    this.element.querySelector('.detail > *')?.scrollIntoView({ block: 'nearest' });
  }
}

const cockpits = new WeakMap<Element, Cockpit>();
export const cockpitOf = (element: Element): Cockpit | undefined => cockpits.get(element);
export const cockpitsIn = (place: ParentNode): Cockpit[] =>
  [...place.querySelectorAll('.control-live-console')].flatMap((element) => cockpits.get(element) ?? []);

function move(): void {
  setMoving(!isMoving());
  for (const each of cockpitsIn(document)) each.draw();
}

class InView extends Directive {
  #cockpit: Cockpit | undefined;
  #reply: unknown;
  render(page: Pick<Page, 'key' | 'go' | 'mayOpen'>, reply: unknown) {
    if (reply === this.#reply) return this.#cockpit?.element ?? nothing;
    this.#reply = reply;
    const model = liveModel(page.key, reply, undefined, host.preview);
    if (model.rows.length === 0) this.#cockpit = undefined;
    else if (this.#cockpit) this.#cockpit.update(model);
    else
      this.#cockpit = new Cockpit(model, {
        navigate: (target) => isPage(target) && page.go(target),
        mayOpen: page.mayOpen,
      });
    return this.#cockpit?.element ?? nothing;
  }
}
export const cockpit = directive(InView);
