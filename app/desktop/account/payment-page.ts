// Pages where people pay open in their browser. Whichever page asks, the address is looked at here once more: the ways
// to open other links refuse it, because it leads to something private.
import { safeCheckout } from '../../shared/membership/payment-pages.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';

export const paymentPage = (openAddress: (url: string) => Promise<void>): HandlersOf<'open-payment-page'> => ({
  'open-payment-page': unchecked((address) =>
    answer(async () => {
      await openAddress(safeCheckout(address));
      return { ok: true };
    }),
  ),
});
