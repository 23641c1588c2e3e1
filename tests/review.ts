// The review interface alone, asked as the console's page asks it:
//   const review = openReviewAlone(server);
//   const mira = review.as(token);   await mira.workspace();   await mira.act('release-publish', { id, digest });
import { Readable } from 'node:stream';
import { MAKER_HOST } from '../app/shared/build-settings.ts';
import type { PublicationProgress } from '../app/shared/console/publication-progress.ts';
import { REVIEW_API, type ReviewAction } from '../app/shared/console/review-actions.ts';
import type { ReviewWorkspace } from '../app/shared/console/review-workspace.ts';
import { openReview } from '../product-server/console/review/review-endpoint.ts';
import { type Ground, Refused } from '../product-server/endpoint.ts';
import { csrfTokenOf } from '../product-server/page-sign-in.ts';
import type { Answer } from './endpoint.ts';

export interface Reviewer {
  workspace(): Promise<Answer & { readonly workspace: ReviewWorkspace }>;
  progress(): Promise<Answer & { readonly progress?: PublicationProgress }>;
  act(action: ReviewAction, fields?: object, headers?: Readonly<Record<string, string>>): Promise<Answer>;
}

export function openReviewAlone(ground: Ground): { as(token: string): Reviewer } {
  const endpoint = openReview(ground);
  const url = new URL(`https://${MAKER_HOST}${REVIEW_API}`);
  async function ask(method: string, search: string, headers: Readonly<Record<string, string>>, fields = {}) {
    const body = Readable.from([Buffer.from(JSON.stringify(fields))]);
    const request = { method, host: url.host, url: new URL(search, url), headers, body };
    try {
      return { status: 200, ...((await endpoint.answer(request)).body as object) } as never;
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
      return { status: error.status, error: error.message } as never;
    }
  }
  return {
    as(token) {
      const cookie = { cookie: `__Host-tivora=${token}` };
      const word = { 'x-tivora-review': csrfTokenOf(token) };
      return {
        workspace: () => ask('GET', '?view=workspace', cookie),
        progress: () => ask('GET', '?view=progress', cookie),
        act: (action, fields, headers) => ask('POST', '', { ...cookie, ...word, ...headers }, { action, ...fields }),
      };
    },
  };
}
