// Contracts go on by themselves: whatever is due is renewed within a second, a little at a time.
import type { Contracts } from './contracts.ts';

const SECOND = 1000;
/** In milliseconds: how long contracts are renewed in one go. Others are answered in between. */
const AT_ONCE = 10;
const BATCH_PAUSE = 40;

/** Gives a function that ends the renewals. */
export function keepRenewing(contracts: Pick<Contracts, 'renewNext'>): () => void {
  let failed = false;
  function renew(): void {
    const end = performance.now() + AT_ONCE;
    let isMoreDue = true;
    try {
      while (isMoreDue && performance.now() < end) isMoreDue = contracts.renewNext();
      failed = false;
    } catch (error) {
      // The disk may be full: nothing was charged, and the next second tries again.
      if (!failed) console.error(error);
      failed = true;
      isMoreDue = false;
    }
    timer = setTimeout(renew, isMoreDue ? BATCH_PAUSE : SECOND).unref();
  }
  let timer = setTimeout(renew, SECOND).unref();
  return () => clearTimeout(timer);
}
