// The review interface: the owner's page asks it by plain requests, with the cookie of the console. What it tells, and
// who answers an action, stands in `parts.ts`.
import { any } from 'valibot';
import {
  REVIEW_ACTIONS,
  REVIEW_API,
  REVIEW_HEADER,
  type ReviewAction,
  type ReviewViews,
} from '../../../app/shared/console/review-actions.ts';
import type { ReviewWorkspace } from '../../../app/shared/console/review-workspace.ts';
import { CONSOLE_HOSTS } from '../../../app/shared/console/served.ts';
import { recordIn } from '../../../app/shared/is-record.ts';
import { SIGNED_OUT, textOf } from '../../actions.ts';
import { compress } from '../../compression.ts';
import { type OpenEndpoint, Refused, type Reply, type Request } from '../../endpoint.ts';
import { cookieToken, csrfTokenOf, refuseForeignOrigin, refuseForged } from '../../page-sign-in.ts';
import type { Change } from '../operators.ts';
import { PARTS } from './parts.ts';

/** In bytes: passwords and keys are the longest that is sent. */
const LIMIT = 131_072;

/** Fields that no part fills yet. */
const NOTHING: ReviewWorkspace = {
  release: { areas: [], published: {} },
  components: {},
  transaction: { txid: '' },
  history: [],
  feedback: [],
  worker: { enabled: false, configured: false, model: '', maxDailyCalls: 0, lastRun: {} },
};

/** Refuses an action that no part answers as one that never began: the page may ask again. */
const UNANSWERED: Change<object, object> = {
  takes: any(),
  run() {
    throw Refused.of('Das geht auf diesem Server nicht.', 403);
  },
};

/**
 * Refuses like what never began: the page locks its button for as long as a publication may have begun, and what fails
 * here never did.
 */
function neverBegan(error: unknown): never {
  if (error instanceof Refused) throw error;
  console.error(error);
  throw Refused.of('Die Veröffentlichung konnte nicht beginnen. Bitte versuche es noch einmal.', 403);
}

export const openReview: OpenEndpoint = (ground) => {
  const { operators, memberOf } = ground;
  const parts = PARTS.map((open) => open(ground));
  const answers = Object.assign({}, ...parts.map((part) => part.answers)) as Partial<
    Record<ReviewAction, Change<object, object>>
  >;

  async function workspace(): Promise<ReviewWorkspace> {
    const told = await Promise.all(parts.map((part) => part.workspace?.()));
    const release = await Promise.all(parts.map((part) => part.release?.()));
    return Object.assign({}, NOTHING, ...told, { release: Object.assign({}, NOTHING.release, ...release) });
  }

  const views: Readonly<Record<keyof ReviewViews, (request: Request) => Promise<Reply>>> = {
    async workspace(request) {
      const csrf = csrfTokenOf(cookieToken(request));
      return compress(request, { csrf }, { ok: true, workspace: await workspace() });
    },
    async progress() {
      const progress = parts.map((part) => part.progress?.()).find((told) => told !== undefined);
      return { body: { ok: true, ...(progress && { progress }) } };
    },
  };

  async function act(request: Request): Promise<object> {
    refuseForeignOrigin(request);
    const { action, ...fields } = recordIn(await textOf(request.body)) ?? {};
    // The sign-in is looked at only once all of the request has come: somebody may have been shut out meanwhile.
    const token = cookieToken(request);
    const member = token ? memberOf(token) : undefined;
    if (!member) throw new Refused(SIGNED_OUT, 401);
    refuseForged(request, token, REVIEW_HEADER);
    if (typeof action !== 'string' || !Object.hasOwn(REVIEW_ACTIONS, action)) throw new Refused('Ungültige Anfrage.');
    const name = action as ReviewAction;
    const answer = answers[name] ?? UNANSWERED;
    const out = await operators
      .act(name, REVIEW_ACTIONS[name], answer, fields, { member, token })
      .catch(name === 'release-publish' ? neverBegan : undefined);
    const beside = await Promise.all(parts.map((part) => part.after?.(name, fields)));
    return Object.assign({}, out, ...beside);
  }

  return {
    path: REVIEW_API,
    hosts: CONSOLE_HOSTS,
    limit: LIMIT,
    async answer(request) {
      const headers = { 'Cache-Control': 'no-store' };
      if (request.method === 'POST') return { headers, body: { ok: true, ...(await act(request)) } };
      operators.reader(request, 'admin-control-app-publish');
      const view = request.url.searchParams.get('view') ?? '';
      if (!Object.hasOwn(views, view)) throw new Refused('Ungültige Anfrage.');
      const reply = await views[view as keyof ReviewViews](request);
      return { ...reply, headers: { ...headers, ...reply.headers }, onlyRead: true };
    },
  };
};
