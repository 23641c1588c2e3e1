// The dialogue about one's own membership, or an institution's plan. Coming back from the payment provider proves
// nothing: only what the server says counts, and it is asked when the reader wants to know.
import type { InvoiceHead, MembershipStatus, PaymentProvider, PlanOf } from '../../shared/membership/memberships.ts';
import { safeCheckout } from '../../shared/membership/payment-pages.ts';
import { UserError } from '../../shared/user-error.ts';
import { loading } from '../kit/states.ts';
import { tryAgain } from '../try-again.ts';
import { createAsk, hostOfNow, openAtProvider, openPage } from './host.ts';
import { openPlanDialog, type PlanDialog } from './plan-dialog.ts';
import { askToCancel, editCustomer, order, showInvoice } from './plan-forms.ts';
import { isPaused, planView, priceOf } from './plan-view.ts';
import { timeNow } from './plan-words.ts';
import { supportAction } from './support.ts';

export interface MembershipWish {
  /** The institution whose plan is meant; without it one's own. */
  readonly organizationId?: string;
}

/** Gives nothing when nobody is signed in: they are led there. */
export async function openMembership({ organizationId }: MembershipWish = {}): Promise<HTMLDialogElement | null> {
  const host = hostOfNow();
  if (!host?.user) {
    host?.signIn?.();
    return null;
  }
  const institution = organizationId !== undefined;
  const planOwner: PlanOf = institution ? { organizationId, kind: 'organization' } : {};
  const ask = createAsk();
  let status: MembershipStatus | undefined;
  let busy = false;

  async function load(): Promise<void> {
    if (busy) return;
    busy = true;
    dialog.say('Mitgliedschaft wird geprüft …');
    try {
      const told = await ask('membership-status', planOwner);
      if (dialog.signal.aborted) return;
      status = told;
      dialog.say(`Zuletzt geprüft ${timeNow()}.`);
    } catch (error) {
      dialog.say((error as Error).message, 'bad');
      // Once something stands there, it has a button for this.
      if (!status) retry.after(error);
    } finally {
      busy = false;
    }
  }

  async function goTo(reply: object): Promise<void> {
    const { url, status: claimed, verified } = reply as Readonly<Record<string, unknown>>;
    if (claimed === 'active' || verified === true) {
      throw UserError.of(
        'Eine Weiterleitung bestätigt keine Mitgliedschaft. Bitte den tatsächlichen Kontostand aktualisieren.',
      );
    }
    const address = safeCheckout(url);
    if (dialog.signal.aborted) return;
    await openAtProvider(address);
    dialog.say(
      'Der Anbieter wurde geöffnet. Nach der Rückkehr bitte den Zahlungs- und Identitätsstand aktualisieren. Eine Weiterleitung allein aktiviert keine Mitgliedschaft.',
    );
  }

  const contribution = supportAction(openPage, { oneTime: true, reportError: (text) => dialog.say(text, 'bad') });
  const wishes = ({ act, say }: PlanDialog) => ({
    institution,
    contribution,
    confirmIdentity: act(async () => goTo(await ask('membership-identity-start', { provider: 'stripe' }))),
    askPeople: act(async () => {
      await ask('membership-identity-start', { provider: 'manual' });
      await load();
    }),
    refresh: act(load),
    order: ({ id }: PaymentProvider) =>
      order({
        ask,
        wanted: { ...planOwner, kind: planOwner.kind ?? 'personal', provider: id },
        price: priceOf(status ?? {}, institution),
        termsUrl: status?.termsUrl,
        ordered: (reply) => goTo(reply).catch((error: Error) => say(error.message, 'bad')),
      }),
    cancel: () =>
      askToCancel({
        ask,
        wanted: { ...planOwner, subscriptionId: status?.membership?.subscription?.id ?? '' },
        atOnce: isPaused(status ?? {}),
        done: load,
      }),
    editCustomer: () => editCustomer({ ask, customer: status?.customer ?? {}, done: load }),
    openInvoice: ({ id }: InvoiceHead) => showInvoice(ask, id),
  });

  const dialog = openPlanDialog({
    heading: institution ? 'Unternehmenstarif & Vertreter' : 'Verifizierte Mitgliedschaft',
    className: 'membership-dialog',
    body: (opened) => (status ? planView(status, wishes(opened)) : loading('')),
  });
  const retry = tryAgain(load, dialog.signal);
  void load();
  return dialog.element;
}
