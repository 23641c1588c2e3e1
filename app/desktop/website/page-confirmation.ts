// Confirms pages for the app. A page that was just confirmed isn't asked again while the user goes on with it.
import { failure, type PageCheckResult } from '../../shared/website/page-check-result.ts';

/** Long enough to check an address and then open it, too short to rely on for anything else. */
const LIFETIME = 2_000;

export interface ConfirmationOptions {
  check(raw: unknown, options: { allowUnconfirmedPublic: boolean }): Promise<PageCheckResult>;
  parse(raw: unknown): URL | null;
  /** Whose workspace this is: no result of one reaches another. */
  getOwner(): string;
  readonly clock?: () => number;
  readonly ttlMs?: number;
}

export type ConfirmPage = (raw: unknown, options?: { allowUnconfirmedPublic?: boolean }) => Promise<PageCheckResult>;

export function createConfirmedPage(options: ConfirmationOptions): ConfirmPage {
  const { check, parse, getOwner, clock = () => performance.now(), ttlMs = LIFETIME } = options;
  if (ttlMs !== LIFETIME || [check, parse, getOwner].some((part) => typeof part !== 'function')) {
    throw new Error('PAGE_CONFIRMATION_CONFIGURATION');
  }
  let lastConfirmation: { owner: string; url: string; at: number; result: PageCheckResult } | undefined;
  const running = new Map<string, Promise<PageCheckResult>>();

  /** Two windows that ask about one page at the same time share the answer. */
  function interactive(raw: unknown, key: string): Promise<PageCheckResult> {
    let run = running.get(key);
    if (!run) {
      run = check(raw, { allowUnconfirmedPublic: true }).finally(() => running.delete(key));
      running.set(key, run);
    }
    return run;
  }

  return async (raw, { allowUnconfirmedPublic = false } = {}) => {
    const owner = getOwner();
    const started = clock();
    const url = parse(raw)?.href;
    if (lastConfirmation?.owner !== owner) lastConfirmation = undefined;
    const age = lastConfirmation ? started - lastConfirmation.at : Number.POSITIVE_INFINITY;
    if (owner && lastConfirmation && lastConfirmation.url === url && age >= 0 && age < LIFETIME)
      return { ...lastConfirmation.result };

    const result = await (allowUnconfirmedPublic && url !== undefined && owner
      ? interactive(raw, JSON.stringify([owner, url]))
      : check(raw, { allowUnconfirmedPublic }));
    if (getOwner() !== owner) return failure('workspace_changed');
    if (owner && result.ok && parse(result.url)?.href === result.url) {
      lastConfirmation = { owner, url: result.url, at: clock(), result: Object.freeze({ ...result }) };
    }
    return result;
  };
}
