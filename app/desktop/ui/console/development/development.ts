// What the next working state changes, the owner's ticks, and its publication. It stands alone: what it reads comes from
// the review interface, at its own pace, and only where the server itself serves the console.
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../page/kit/icon.ts';
import type { PendingChanges } from '../../../../shared/console/review-history.ts';
import type { ReviewWorkspace } from '../../../../shared/console/review-workspace.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';
import { type Open, view } from '../page.ts';
import { displaySetting, openReviewClient } from './ground/client.ts';
import { createControls } from './ground/controls.ts';
import { createPublication } from './ground/publication.ts';
import { publishedWorkspace } from './ground/publication-rules.ts';
import { differs, healthOf } from './news.ts';
import { SECTIONS } from './sections.ts';

/** The longest wait between two readings, in milliseconds. */
const LONGEST_WAIT = 60_000;
const MOST_DOUBLINGS = 4;

interface Reading {
  readonly workspace: ReviewWorkspace;
  /** The health of the newest reading, whichever one is shown. */
  readonly health: string;
}

export const openReview: Open = (page) => {
  const client = openReviewClient(page.signal);
  let shownReading: Reading | undefined;
  let newestReading: Reading | undefined;
  let readAt = 0;
  let pending: PendingChanges | undefined;
  /** What the error line says of the last action, and of the last reading. */
  const errorLine = { action: '', poll: '' };

  function say(text: string): void {
    errorLine.action = text;
    page.redraw();
  }
  /**
   * Whether people wait for the new state after an action: it is shown although the focus is still on what they
   * pressed.
   */
  let isAwaited = false;
  async function refresh(): Promise<boolean> {
    errorLine.action = '';
    const came = await page.refresh();
    isAwaited = !came;
    return came;
  }
  const publication = createPublication({
    client,
    signal: page.signal,
    shown: () => shownReading?.workspace,
    newest: () => newestReading?.workspace,
    refresh,
    redraw: page.redraw,
    say,
  });
  const controls = createControls({
    console: page,
    query: client.query,
    say,
    refresh,
    redraw: page.redraw,
    newest: () => (newestReading as Reading).workspace,
    pending: () => pending,
    publication,
  });
  void publication.pollProgress();

  /** Shows this reading from now on. */
  function take(reading: Reading): void {
    if (shownReading && differs(shownReading.workspace, reading.workspace)) errorLine.action = '';
    shownReading = newestReading = reading;
    publication.take(reading.workspace);
  }

  async function load(): Promise<Reading> {
    const { epoch } = client;
    const { workspace } = await client.query();
    // Something was done during the reading, which tells how things were before that.
    if (epoch !== client.epoch) return load();
    readAt = Date.now();
    errorLine.poll = '';
    return {
      workspace,
      get health() {
        return healthOf(newestReading?.workspace ?? workspace, shownReading?.workspace);
      },
    };
  }

  let lastDrawn: Reading | undefined;
  function setPendingChanges(value: PendingChanges): void {
    if (page.signal.aborted || (pending && pending.key === value.key)) return;
    pending = value;
    page.redraw();
  }
  return view<Reading>({
    controls: { setPendingChanges },
    load,
    wait: (failures) => Math.min(LONGEST_WAIT, displaySetting('pollMs') * 2 ** Math.min(failures, MOST_DOUBLINGS)),
    failed(error) {
      errorLine.poll = `Status konnte nicht erneuert werden: ${String(fieldsOf(error).message)}`;
    },
    meanwhile(reading) {
      // All is published, or something new has come after that: nobody can go on with what stood there.
      const isOver =
        shownReading && publishedWorkspace(shownReading.workspace) !== publishedWorkspace(reading.workspace);
      if (isOver || isAwaited) take(reading);
      isAwaited = false;
      newestReading = reading;
      page.redraw();
    },
    draw(reading) {
      // Drawn again, it is the same reading: a newer one may have taken its place meanwhile.
      if (reading !== lastDrawn) take(reading);
      lastDrawn = reading;
      const { workspace } = shownReading ?? reading;
      const isSettled = publishedWorkspace(workspace);
      const sections = SECTIONS.filter(({ stays }) => stays || !isSettled);
      const line = errorLine.action || errorLine.poll || publication.lastAttempt;
      return html`<p class="dev-error" role="alert" ?hidden=${!line}>${line}</p><div class="releases">
        ${
          isSettled
            ? html`<section class="settled">${icon('branch')}<h2>0 offene Änderungen</h2><p>Die nächste angenommene Fassung erscheint hier automatisch nach der technischen Vorbereitung.</p></section>`
            : nothing
        }${repeat(
          sections,
          (section) => section,
          ({ draw }) => draw(workspace, controls),
        )}
        <p class="sr" role="status" aria-live="off">Zuletzt aktualisiert: ${new Date(readAt).toLocaleTimeString('de-DE')}</p></div>`;
    },
  });
};
