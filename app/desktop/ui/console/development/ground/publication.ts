// One publication, as its owner follows it: started by one click, never by a second one, and watched until its end is
// confirmed. The server does it; whatever this page doesn't hear may have happened all the same.
import type { PublicationProgress } from '../../../../../shared/console/publication-progress.ts';
import type { ReviewWorkspace, WorkingState } from '../../../../../shared/console/review-workspace.ts';
import { fieldsOf } from '../../../../../shared/is-record.ts';
import { UserError } from '../../../../../shared/user-error.ts';
import { NEEDS_SECOND_FACTOR } from '../../shell/calls.ts';
import { celebrateRelease } from './celebration.ts';
import { displaySetting, PROGRESS, type ReviewClient } from './client.ts';
import { when } from './links.ts';
import { isExactly, isUnderWay, type ReleaseFailure, releaseCompletionMatches, tellsOf } from './publication-rules.ts';
import { createShownProgress } from './shown-progress.ts';

/** Answers after which the publication surely never began. */
const REJECTED = [401, 403, NEEDS_SECOND_FACTOR];
/** Refusals of a second publication: the first one runs, and tells by itself how it goes. */
const RUNS_ALREADY = ['Der freigegebene Wechsel läuft bereits.', 'Eine Freigabe läuft bereits.'];
/** Milliseconds between two looks at the progress. */
const [FOLLOWING, IDLE] = [2000, 10_000];

const now = () => Date.now() / 1000;

export interface PublicationParts {
  readonly client: ReviewClient;
  readonly signal: AbortSignal;
  /** The working states that the page shows, and that was read last. */
  shown(): ReviewWorkspace | undefined;
  newest(): ReviewWorkspace | undefined;
  refresh(): Promise<unknown>;
  redraw(): void;
  /** Shows a text in the page's error line. */
  say(text: string): void;
}

export interface Publication {
  /** The panel with the progress. It stands in the page, and paints itself. */
  readonly panel: HTMLElement;
  readonly failure: ReleaseFailure | undefined;
  /** Whether the last look at the progress failed. */
  readonly disconnected: boolean;
  /** What the error line says of the last attempt, if that failed. */
  readonly lastAttempt: string;
  publicationAllowed(working: WorkingState | undefined): boolean;
  /** Hears each new working state that the page is about to show. */
  take(workspace: ReviewWorkspace): void;
  publish(): Promise<void>;
  pollProgress(): Promise<void>;
}

export function createPublication(parts: PublicationParts): Publication {
  const { client, signal, shown, newest } = parts;
  const progress = createShownProgress({ signal, shown, refresh: pollProgress });
  let publishing = false;
  let following = false;
  let failure: ReleaseFailure | undefined;
  /** When the publication before this one began, as the server has told it. */
  let startedBefore: number | undefined;
  /** The published state at the last look; unknown before the first one. */
  let lastPublished: { readonly candidate: string | undefined } | undefined;
  let disconnected = false;
  let reading = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const working = () => shown()?.working;
  /** Whether nobody knows what became of the last attempt. */
  const isUnclear = (target = working()) => failure?.outcome === 'unknown' && isExactly(failure, target);
  const isComplete = (target = working()) => releaseCompletionMatches(target, newest()?.release, progress.accepted);

  function follow(): void {
    following = publishing || isUnderWay(progress.told) || progress.isExpected || isUnclear();
  }

  async function readProgress(): Promise<void> {
    const followed = following;
    const reply = await client.requestJSON(PROGRESS);
    if (signal.aborted) return;
    const record = fieldsOf(reply.progress) as PublicationProgress;
    disconnected = false;
    progress.show(record);
    // The answer to the attempt was lost, and now the server tells how it ended.
    if (record.phase === 'failed' && record.started !== startedBefore && isExactly(failure, record))
      failure = undefined;
    follow();
    if (record.phase === 'complete' && tellsOf(working(), record) && (followed || failure)) {
      failure = undefined;
      publishing = following = false;
      celebrateRelease(record);
      await parts.refresh();
    } else parts.redraw();
  }

  async function pollProgress(): Promise<void> {
    if (signal.aborted || reading) return;
    clearTimeout(timer);
    timer = undefined;
    reading = true;
    let isLocked = false;
    try {
      if (!document.hidden || publishing || following) await readProgress();
    } catch (error) {
      // The door asks for the second factor. The next working state that the page takes starts the looks again.
      isLocked = fieldsOf(error).status === NEEDS_SECOND_FACTOR;
      disconnected = !isLocked;
      parts.redraw();
    }
    reading = false;
    const wait = publishing || following ? FOLLOWING : Math.max(IDLE, displaySetting('pollMs'));
    if (!signal.aborted && !isLocked) timer = setTimeout(pollProgress, wait);
  }

  const publicationAllowed = (state: WorkingState | undefined): boolean =>
    isExactly(state, newest()?.working) &&
    newest()?.release.ready === true &&
    !isUnclear(state) &&
    !isComplete(state) &&
    !publishing &&
    !following &&
    !isUnderWay(progress.told);

  const attemptWords = (before: string) => (failure ? `${before}: ${failure.message} · ${when(failure.at)}` : '');

  async function publish(): Promise<void> {
    const state = working();
    if (!state || !publicationAllowed(state)) {
      throw UserError.of(
        'Die aktuelle Serverprüfung erlaubt diese Veröffentlichung nicht. Bitte die angezeigten offenen Punkte prüfen.',
      );
    }
    const { id, digest } = state;
    publishing = following = true;
    failure = undefined;
    startedBefore = progress.accepted?.started;
    progress.expect({ id, digest });
    progress.show();
    parts.redraw();
    void pollProgress();
    let publishError: unknown;
    try {
      await client.query({ action: 'release-publish', id, digest });
    } catch (error) {
      publishError = error;
      const { message } = error as Error;
      const isRejected = REJECTED.includes(Number(fieldsOf(error).status));
      failure = { id, digest, message, at: now(), outcome: isRejected ? 'rejected' : 'unknown' };
      if (isRejected) {
        progress.expect(undefined);
        following = false;
      }
    }
    publishing = false;
    await parts.refresh();
    if (!publishError || isComplete()) return;
    const before =
      failure?.outcome === 'unknown' ? 'Veröffentlichungsstatus noch offen' : 'Letzter Veröffentlichungsversuch';
    parts.say(attemptWords(before) || (publishError as Error).message);
  }

  signal.addEventListener('abort', () => clearTimeout(timer));

  return {
    panel: progress.panel,
    get failure() {
      return failure;
    },
    get disconnected() {
      return disconnected;
    },
    get lastAttempt() {
      return attemptWords('Letzter Veröffentlichungsversuch');
    },
    publicationAllowed,
    take(workspace) {
      const { release } = workspace;
      if (releaseCompletionMatches(failure ?? workspace.working, release, undefined)) {
        failure = undefined;
        publishing = following = false;
      }
      if (release.publicationState?.running && failure && RUNS_ALREADY.includes(failure.message)) failure = undefined;
      if (failure && !isExactly(failure, workspace.working)) failure = undefined;
      const { candidate } = release.published;
      if (lastPublished && candidate && candidate !== lastPublished.candidate && candidate === workspace.working?.id) {
        celebrateRelease({ version: workspace.working.version, txid: candidate });
      }
      lastPublished = { candidate };
      disconnected = false;
      progress.show(workspace.progress);
      // Looks begin again where somebody else has started a publication, or after the page was locked.
      if (!reading && (timer === undefined || (isUnderWay(progress.told) && !following))) void pollProgress();
    },
    publish,
    pollProgress,
  };
}
