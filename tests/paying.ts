// Members who pay, laid by the server: nobody clicks them together.
import type { MembershipStore } from '../product-server/membership/store.ts';

/** Lets an account pay for the first month, and gives the booking's id. */
export const pay = ({ membership }: { readonly membership: MembershipStore }, account: string): string =>
  membership.contracts.begin(
    { account, institution: null, organization: null, provider: 'stripe', cents: 138 },
    `pi_test${account}`,
  );
