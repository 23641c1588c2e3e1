// The membership's dialogues in the app: the main process asks the server, and opens the pages where one pays.

import { badge } from '../../../page/membership/badge.ts';
import { configure, openPage } from '../../../page/membership/host.ts';
import { openMembership } from '../../../page/membership/open.ts';
import { type SupportOptions, supportAction } from '../../../page/membership/support.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { safeCheckout } from '../../../shared/membership/payment-pages.ts';
import { manageAccount } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { requireAccount } from '../ground/sign-in-prompt.ts';
import { appState, onState } from '../ground/state.ts';

export function followMembership(): void {
  const follow = ({ account, accountSessionExpired, config }: AppState) =>
    configure({
      user: accountSessionExpired ? null : account,
      serverUrl: config.serverUrl,
      request: manageAccount,
      openExternal: (address) => request('open-payment-page', address),
      openPage: (address) => request('open-share-service', address),
      signIn: requireAccount,
    });
  // The snapshot that is there will do at first: the next one may take a while.
  const now = appState();
  if (now) follow(now);
  onState(follow);
}

/** The app's own way to the page about supporting Tivora. */
export const supportButton = (options?: SupportOptions): HTMLElement => supportAction(openPage, options);

/** For scripts outside this app. */
export const TivoraMembership = {
  configure,
  open: openMembership,
  openOrganization: (organizationId: string) => openMembership({ organizationId }),
  badge,
  safeCheckout,
  supportAction: supportButton,
};
