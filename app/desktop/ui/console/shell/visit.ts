// Somebody's visit to a page, and how it is drawn: by its area from the last answer, or as what stands there until one
// comes. What its reader leaves behind comes back with the next visit.
import { html, nothing, type RootPart, render } from 'lit-html';
import type { Live } from '../../../../page/live.ts';
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { isSecret, outlast } from '../blocks/outlasting.ts';
import { isCurrentAgain, markStale, reasonOf, transportFailure } from '../cockpit/not-current.ts';
import type { Page, View } from '../page.ts';
import { aboveView } from './places.ts';
import { restoreUi, uiState, type ViewUiState } from './ui-state.ts';

export interface Answer {
  readonly reply: unknown;
  /** Whether somebody asked for the answer: then it is drawn, whatever they are typing. */
  readonly asked: boolean;
}

export interface Visit {
  readonly key: ConsolePage;
  readonly ended: AbortController;
  readonly element: HTMLElement;
  page?: Page;
  view?: View<unknown>;
  news?: Live;
  last?: Answer;
  failure?: unknown;
  failures: number;
  next: number;
  /** How many answers somebody is waiting for. */
  wanted: number;
  root?: RootPart;
  /** Whether the area has drawn an answer. */
  drawn?: true;
}

export interface VisitParts {
  readonly content: HTMLElement;
  /** Tries once more what couldn't be loaded. */
  again(): void;
  drawn(key: ConsolePage, reply: unknown, element: HTMLElement, view: View<unknown> | undefined): void;
  /** Called when an answer lacks what the area needs. */
  broken(at: Visit, error: unknown): void;
}

/** A way out for anyone whose page is older than the server: the files of its build are gone. */
const anew = () => html`<p>Wurde der Control Room inzwischen erneuert, hilft nur, ihn neu zu laden.</p>
    <button type="button" class="btn line small" @click=${() => location.reload()}>Control Room neu laden</button>`;

export function createVisits({ content, again, drawn, broken }: VisitParts) {
  const statesByPage = new Map<ConsolePage, ViewUiState>();
  let shownVisit: Visit | undefined;

  outlast<[ConsolePage, ViewUiState][]>('pages', {
    written() {
      const now = shownVisit?.drawn ? [[shownVisit.key, uiState(shownVisit.element)] as const] : [];
      const all = [...statesByPage, ...now].map(([key, { controls }]): [ConsolePage, ViewUiState] => {
        const words = controls.filter((control) => control.tag === 'TEXTAREA' && !isSecret(control.key));
        return [key, { details: [], controls: words, focus: null }];
      });
      // Commands may hold any secret.
      const kept = all.filter(([key, { controls }]) => key !== 'console' && controls.length > 0);
      return kept.length > 0 ? kept : undefined;
    },
    bring(all) {
      for (const [key, state] of all) {
        if (shownVisit?.drawn && shownVisit.key === key) restoreUi(shownVisit.element, state);
        else if (!statesByPage.has(key)) statesByPage.set(key, state);
      }
    },
  });

  const placeholder = ({ failure, view }: Visit) =>
    failure
      ? html`<div class="nothing"><p>Die Ansicht konnte nicht geladen werden.</p>
          <button type="button" class="btn line small" @click=${again}>Erneut versuchen</button>
          ${view || failure instanceof UserError || !navigator.onLine ? nothing : anew()}</div>`
      : html`<p class="nothing">Wird geladen …</p>`;

  function draw(at: Visit): void {
    const { key, page, view, last, failure, element } = at;
    if (at.ended.signal.aborted) return;
    let body: unknown;
    try {
      body = last && view && page ? html`${aboveView(page, last.reply)}${view.draw(last.reply)}` : placeholder(at);
    } catch (error) {
      delete at.last;
      broken(at, error);
      return;
    }
    const { activeElement } = document;
    at.root = render(body, element);
    // After a failure, the last values stay, marked as such.
    if (failure && last && !view?.failed) transportFailure(content, failure);
    else isCurrentAgain(content);
    if (failure && view?.failed) markStale(content, reasonOf(failure));
    // The row with the focus has moved, and the browser takes the focus away from whatever is moved.
    if (activeElement !== document.activeElement && element.contains(activeElement)) {
      (activeElement as HTMLElement).focus({ preventScroll: true });
    }
    if (!last) return;
    if (!failure) drawn(key, last.reply, element, view);
    // Before the first answer, most of the fields that were left behind aren't there yet.
    const waits = view?.first !== undefined && last.reply === view.first && !failure;
    if (at.drawn || waits) return;
    at.drawn = true;
    restoreUi(element, statesByPage.get(key));
    statesByPage.delete(key);
  }

  return {
    /** Begins a visit, on an empty page. */
    start(key: ConsolePage): Visit {
      const element = document.createElement('div');
      element.className = 'admin-view';
      element.dataset.dashboardPage = key;
      const at: Visit = { key, ended: new AbortController(), element, failures: 0, next: 0, wanted: 0 };
      shownVisit = at;
      content.replaceChildren(element);
      window.scrollTo(0, 0);
      render(placeholder(at), element);
      return at;
    },
    draw,
    end(at: Visit, isKept: boolean): void {
      if (at.drawn && isKept) statesByPage.set(at.key, uiState(at.element));
      shownVisit = undefined;
      at.ended.abort();
      at.root?.setConnected(false);
      at.element.remove();
    },
    /** Forgets what was left behind on a page. */
    forget(key: ConsolePage): void {
      statesByPage.delete(key);
    },
  };
}
