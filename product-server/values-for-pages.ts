// Values for pages: what the web pages say of the service. A page names it, and the server fills it in.
import type { SupportWay } from '../app/shared/console/billing-actions.ts';
import { discoveryOnPages } from './console/discovery.ts';
import type { Ground } from './endpoint.ts';
import { operatorOnPages } from './membership/operator.ts';
import type { Releases } from './releases.ts';
import type { PageValues } from './web-pages.ts';

export function valuesForPages(
  { membership, settings }: Pick<Ground, 'membership' | 'settings'>,
  releases: Pick<Releases, 'newest'>,
): PageValues {
  const supportIn = (way: SupportWay) => () => {
    const address = membership.providers.support.now().values[way];
    return address ? { address } : undefined;
  };
  const [Stripe, PayPal] = [supportIn('Stripe'), supportIn('PayPal')];
  return {
    Stripe,
    PayPal,
    support: () => Stripe() ?? PayPal(),
    operator: () => operatorOnPages(settings),
    release: releases.newest,
    ...discoveryOnPages(settings),
  };
}
