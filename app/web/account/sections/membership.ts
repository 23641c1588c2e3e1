import { html } from 'lit-html';
import { failureText } from '../../../page/kit/failure.ts';
import { configure } from '../../../page/membership/host.ts';
import { openMembership } from '../../../page/membership/open.ts';
import { day, money } from '../../../page/membership/plan-words.ts';
import { t } from '../../../page/texts.ts';
import { tryAgain } from '../../../page/try-again.ts';
import type { MembershipStatus } from '../../../shared/membership/memberships.ts';
import { item, type OpenSection } from '../section.ts';

export const openMembershipPart: OpenSection = (page) => {
  configure({
    user: page.user,
    request: ({ action, ...fields }) => page.ask(action as 'membership-status', fields),
  });
  let text = t('Wird geladen …');
  const retry = tryAgain(load);
  async function load(): Promise<void> {
    try {
      text = stateOf(await page.ask('membership-status', {}));
    } catch (error) {
      text = failureText(error);
      retry.after(error);
    }
    page.redraw();
  }
  void load();
  const open = async () => {
    const dialog = await openMembership();
    dialog?.addEventListener('close', load, { once: true });
  };
  return {
    heading: t('Mitgliedschaft'),
    items: () =>
      item({
        id: 'account-membership',
        heading: t('Verifizierte Mitgliedschaft'),
        text,
        act: html`<button type="button" class="btn line" aria-label=${t('Verifizierte Mitgliedschaft ansehen')} @click=${open}>${t('Ansehen')}</button>`,
      }),
  };
};

function stateOf({ membership = {} }: MembershipStatus): string {
  const { subscription, verified, priceCents, currency } = membership;
  const { status, cancelAtPeriodEnd, paidUntil = 0 } = subscription ?? {};
  const date = day(paidUntil);
  if (status === 'past_due') return t('Die letzte Zahlung ist offen.');
  if (status === 'paused') return t('Ruht. Es wird nichts abgebucht.');
  if (status !== 'active') {
    const price = money(priceCents, currency);
    return t('Noch kein Abo. Mit {price} im Monat hilfst du, Tivora unabhängig zu halten.', { price });
  }
  if (cancelAtPeriodEnd) return t('Gekündigt. Bleibt bis {date} aktiv.', { date });
  return verified
    ? t('Verifiziert und bezahlt bis {date}.', { date })
    : t('Bezahlt bis {date}. Deine Identität ist noch nicht bestätigt.', { date });
}
