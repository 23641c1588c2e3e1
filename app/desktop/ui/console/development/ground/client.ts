// The way to the server's review interface. The app's bridge doesn't reach it: only a page that the server itself serves
// can ask.
//   const { query, requestJSON } = openReviewClient(page.signal);
//   await query()                                            the whole working state; callers who ask meanwhile share it
//   await query({ action: 'release-publish', id, digest })   sent once, never again by itself
// What was read before an action was sent counts for nobody: `epoch` tells.
import { DISPLAY_BOUNDS } from '../../../../../shared/console/display-settings.ts';
import {
  REVIEW_API,
  REVIEW_HEADER,
  type ReviewAction,
  type ReviewActions,
  type ReviewViews,
} from '../../../../../shared/console/review-actions.ts';
import { fieldsOf, isRecord } from '../../../../../shared/is-record.ts';
import { UserError } from '../../../../../shared/user-error.ts';
import { NEEDS_SECOND_FACTOR, SECOND_FACTOR } from '../../shell/calls.ts';
import { celebrateRelease } from './celebration.ts';

export const PROGRESS = `${REVIEW_API}?view=progress`;
const WORKSPACE = `${REVIEW_API}?view=workspace`;
/** How many milliseconds a publication may take to answer. */
const PUBLISH_TIMEOUT = 180_000;

type Reply = Readonly<Record<string, unknown>>;
type WorkspaceReply = ReviewViews['workspace'];
export type ReviewRequest = {
  [Name in ReviewAction]: { readonly action: Name } & ReviewActions[Name]['in'];
}[ReviewAction];

interface Query {
  (): Promise<WorkspaceReply>;
  <Name extends ReviewAction>(
    action: { readonly action: Name } & ReviewActions[Name]['in'],
  ): Promise<ReviewActions[Name]['out']>;
}

export interface ReviewClient {
  /** A number that rises with each action: what was read before it counts for nobody. */
  readonly epoch: number;
  readonly query: Query;
  /** Asks an address of the server. `timeout` is in milliseconds. */
  requestJSON(address: string, options?: RequestInit, timeout?: number): Promise<Reply>;
}

/** A setting of the console as it holds now; a value out of its bounds counts as the usual one. */
export function displaySetting(name: keyof typeof DISPLAY_BOUNDS): number {
  const { least, most, usual } = DISPLAY_BOUNDS[name];
  const value = fieldsOf(fieldsOf(globalThis).TivoraAdminDisplaySettings)[name];
  return Number.isInteger(value) && Number(value) >= least && Number(value) <= most ? Number(value) : usual;
}

/**
 * The failure of a request that took too long. The action may go on, so the words say that one can ask what became of
 * it.
 */
const late = (isRead: boolean) =>
  Object.assign(
    UserError.of(
      isRead
        ? 'Die Statusabfrage hat ihr Zeitlimit erreicht. Letzte bestätigte Werte bleiben erhalten.'
        : 'Die Antwort ist ausgeblieben. Der Vorgang kann auf dem Server weiterlaufen; bitte den Status prüfen. Es erfolgt keine automatische Wiederholung.',
    ),
    { code: 'ETIMEDOUT' },
  );

export function workspaceResponse(reply: Reply): WorkspaceReply {
  const { workspace } = reply;
  if (isRecord(workspace) && isRecord(workspace.release) && Array.isArray(workspace.release.areas)) {
    return reply as unknown as WorkspaceReply;
  }
  throw UserError.of(
    'Der Server hat keinen vollständigen Arbeitsstand geliefert. Die letzte bestätigte Ansicht bleibt erhalten; bitte erneut aktualisieren.',
  );
}

/** Opens the way to the server. `pageEnd` breaks off what is being read; an action that was sent goes its way. */
export function openReviewClient(pageEnd: AbortSignal): ReviewClient {
  let csrfToken = '';
  let epoch = 0;
  let pending: { readonly epoch: number; readonly reply: Promise<WorkspaceReply> } | undefined;

  async function requestJSON(
    address: string,
    options: RequestInit = {},
    timeout = displaySetting('requestTimeoutMs'),
  ): Promise<Reply> {
    const isRead = (options.method ?? 'GET') === 'GET';
    const limit = AbortSignal.timeout(timeout);
    const signal = isRead ? AbortSignal.any([limit, pageEnd]) : limit;
    let status: number | undefined;
    let body: unknown;
    try {
      const response = await fetch(address, { ...options, cache: 'no-store', redirect: 'error', signal });
      status = response.status;
      body = await response.json();
    } catch (cause) {
      if (signal.aborted) throw late(isRead);
      // The browser's own words for a lost connection are English.
      if (status === undefined) throw UserError.of('Keine Verbindung zum Server.', { cause });
      const text = 'Der Server hat keine gültige Statusantwort geliefert. Letzte bestätigte Werte bleiben erhalten.';
      throw UserError.of(text, { cause, status });
    }
    const reply = fieldsOf(body);
    if (reply.ok === true) return reply;
    if (status === NEEDS_SECOND_FACTOR) window.dispatchEvent(new Event(SECOND_FACTOR));
    throw UserError.of(String(reply.error || 'Die Anfrage konnte nicht abgeschlossen werden.'), { status });
  }

  function keepWord({ csrf }: Reply): void {
    if (typeof csrf === 'string' && csrf) csrfToken = csrf;
  }

  function read(): Promise<WorkspaceReply> {
    if (pending?.epoch === epoch) return pending.reply;
    const reply = requestJSON(WORKSPACE).then((found) => {
      keepWord(found);
      return workspaceResponse(found);
    });
    const mine = { epoch, reply };
    pending = mine;
    const forget = () => {
      if (pending === mine) pending = undefined;
    };
    reply.then(forget, forget);
    return reply;
  }

  async function act(action: ReviewRequest): Promise<Reply> {
    // Pages outside act without having read anything: reading brings the word that an action needs.
    if (!csrfToken) await read();
    epoch++;
    const reply = await requestJSON(
      REVIEW_API,
      {
        method: 'POST',
        headers: { 'Content-Type': 'application/json', [REVIEW_HEADER]: csrfToken },
        body: JSON.stringify(action),
      },
      action.action === 'release-publish' ? PUBLISH_TIMEOUT : undefined,
    );
    keepWord(reply);
    const published = fieldsOf(reply.published ?? fieldsOf(reply.automatic).published);
    // If another state was published, that is no news of this one.
    if ('digest' in action && published.digest === action.digest) {
      celebrateRelease({ version: String(published.version), txid: String(published.id ?? '') });
    }
    return reply;
  }

  return {
    get epoch() {
      return epoch;
    },
    query: ((action?: ReviewRequest) => (action ? act(action) : read())) as Query,
    requestJSON,
  };
}
