// What people pay for every month, and what they have ordered. Here the renewal of a contract ends, and an unclear
// order is cleared up.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  type BillingOrder,
  type MembershipContract,
  REMOTE_LENGTH,
} from '../../../../shared/console/billing-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { tick } from '../blocks/fields.ts';
import { whenOpen } from '../blocks/folded.ts';
import { muted, note } from '../blocks/note.ts';
import { facts, nothingHere, panel } from '../blocks/panel.ts';
import { shortId } from '../blocks/signs.ts';
import { named, num, table } from '../blocks/table.ts';
import { money, segments } from './amounts.ts';
import { contractState, type Desk, detail, modeName, orderState, providerName, rowButton } from './desk.ts';

const isTrue = (value: unknown) => value === true || value === 1 || value === '1';
/** Whether the contract isn't renewed any more. */
export const isEnded = ({ cancelAtPeriodEnd, cancel_end }: MembershipContract): boolean =>
  isTrue(cancelAtPeriodEnd) || isTrue(cancel_end);
/** How the contract has ended, in the words that its member reads. */
const endOf = ({ status }: MembershipContract) =>
  status === 'refunded' ? contractState(status) : 'Verlängerung beendet';
const loudMode = (mode: string) => (mode === 'live' ? 'PRODUKTIV' : 'TEST');

/** Ends a contract's renewal. `requestId` is the member's cancellation, where there is one. */
export function endRenewal({ page }: Desk, contract: MembershipContract, requestId?: string): Edit {
  const { id, user, username, organization, organizationName, provider, mode, status, paidUntil, period_end } =
    contract;
  let message = '';
  return openEdit(page, {
    heading: 'Vertrag beim Anbieter kündigen',
    fields: () => html`${facts(
      [
        ['Persönliches Konto', username || user],
        ['Institution', organizationName || organization || 'Privatmitgliedschaft'],
        ['Vertrag', id],
        ['Anbieter', providerName(provider)],
        ['Betrieb', mode === 'live' ? 'PRODUKTIV · tatsächlicher Vertrag' : 'TEST'],
        ['Bezahlt bis', toTheMinute(paidUntil ?? period_end)],
      ],
      ['Vertragsangabe', 'Wert'],
      'one',
    )}
      ${note(
        'Dies beendet die weitere Verlängerung dieses konkreten Vertrags beim Zahlungsanbieter. Bereits bestätigte Zeiträume bleiben entsprechend dem Anbieterstand erhalten. Ein Kündigungseingang wird dadurch nicht ungeprüft als erledigt markiert.',
      )}
      ${status === 'paused' ? note('Dieser Vertrag ruht: Er ist damit sofort beendet, und das Mitglied kann einen neuen bestellen.') : nothing}
      <label class="check"><input type="checkbox" name="checked" required><span>Ich habe Konto, Vertrag und Beendigungsauftrag geprüft.</span></label>`,
    send: 'Verlängerung verbindlich beenden',
    async submit() {
      const reply = await page.ask('admin-billing-cancel-subscription', {
        subscriptionId: id,
        ...(requestId !== undefined && { requestId }),
      });
      message = reply.message ?? '';
      await page.refresh();
    },
    told: () => ({
      text:
        message ||
        'Die Anbieterantwort wurde empfangen. Prüfe den bestätigten Vertragsstand, bevor du den Kündigungseingang als erledigt markierst.',
      label: 'Vertragsstand übernehmen',
    }),
  });
}

export function contracts(desk: Desk): TemplateResult {
  const segment = segments[desk.page.key];
  const { subscriptions = [] } = desk.now;
  const shown = subscriptions.filter(
    ({ organization }) => segment === 'accounting' || !organization === (segment !== 'organizations'),
  );
  const mayEnd = desk.page.may('admin-billing-cancel-subscription');
  const row = (contract: MembershipContract) => {
    const { id, user, username, organizationName, provider, mode, monthly, monthlyCents, currency } = contract;
    const ended = isEnded(contract);
    return {
      key: id,
      cells: [
        html`<b>${organizationName || username || user}</b>`,
        shortId(id),
        `${providerName(provider) || NONE} · ${modeName(mode)}`,
        money(monthly ?? monthlyCents, currency),
        ended ? muted(endOf(contract)) : contractState(contract.status) || 'Nicht bestätigt',
        toTheMinute(contract.paidUntil ?? contract.period_end),
        ended
          ? muted('Beendigungsstand bestätigt')
          : mayEnd
            ? rowButton('Verlängerung beim Anbieter beenden', () => endRenewal(desk, contract), 'quiet')
            : nothing,
      ],
    };
  };
  const heads = ['Konto / Institution', 'Vertrag', 'Anbieter / Betrieb', num('Monatsgebühr')] as const;
  return panel(
    { title: 'Verträge & Verlängerungen', detail: 'Konkreter Anbieterstatus · Konto und Institution getrennt' },
    shown.length > 0
      ? detail(
          `Mitgliedschaftsverträge · ${shown.length}`,
          whenOpen(() =>
            table([...heads, 'Status', named('Bezahlt bis'), 'Aktion'], shown.map(row), { look: 'list dense' }),
          ),
        )
      : nothingHere('Noch keine passenden Mitgliedschaftsverträge vorhanden.'),
  );
}

const PLACEHOLDERS: Readonly<Record<string, string>> = { stripe: 'cs_… aus dem Anbieter-Dashboard' };

function clearUp({ page }: Desk, order: BillingOrder): Edit {
  const { id, user, username, organization, provider, mode, remote = '' } = order;
  const isStripe = provider === 'stripe';
  let message = '';
  return openEdit(page, {
    heading: 'Unklaren Zahlungsvorgang beim Anbieter prüfen',
    fields: () => html`${note(
      'Ein unklarer Ausgang darf nicht als fehlgeschlagene Zahlung angenommen werden. Gib die exakte Anbieterkennung an. Der Server prüft deren Zugehörigkeit zu dieser Bestellung. Zahlung und Mitgliedschaft werden weiterhin nur durch bestätigte Anbieterereignisse gebucht.',
    )}
      ${facts(
        [
          ['Bestellung', id],
          ['Konto / Institution', organization || [username, user].filter(Boolean).join(' · ')],
          ['Anbieter / Betrieb', `${providerName(provider)} · ${loudMode(mode)}`],
        ],
        ['Vorgang', 'Wert'],
        'one',
      )}
      <label class="field"><span>Checkout- oder Abonnementkennung beim Anbieter</span><input class="input" name="remote" required
        maxlength=${REMOTE_LENGTH} autocomplete="off" spellcheck="false" .defaultValue=${remote}
        placeholder=${PLACEHOLDERS[provider] ?? 'I-… aus dem PayPal-Dashboard'}></label>
      ${isStripe ? tick({ name: 'expire', label: 'Einen noch offenen Checkout nach der Prüfung ausdrücklich ablaufen lassen' }) : nothing}`,
    send: 'Beim Anbieter prüfen',
    async submit(data) {
      const reply = await page.ask('admin-billing-order-resolve', {
        id,
        remote: String(data.get('remote')).trim(),
        expire: isStripe && data.has('expire'),
      });
      message = reply.message ?? '';
    },
    told: () => ({
      text: message || 'Anbieterantwort erhalten. Der bestätigte Zahlungseingang bleibt getrennt.',
      label: 'Schließen & aktuellen Stand laden',
      goOn: page.refresh,
    }),
  });
}

const UNCLEAR = ['unknown', 'pending', 'creating'];

export function orders(desk: Desk): TemplateResult {
  const { orders: all = [] } = desk.now;
  const mayClear = desk.page.may('admin-billing-order-resolve');
  const rows = all.map((order) => {
    const { id, user, username, organization, grossCents, amountCents, amount, currency, provider, status } = order;
    const unclear = UNCLEAR.includes(status ?? '');
    return {
      key: id,
      cells: [
        shortId(id),
        html`<b>${username || user || organization || NONE}</b>`,
        money(grossCents ?? amountCents ?? amount, currency),
        providerName(provider),
        orderState(status) || 'Unbekannt',
        toTheMinute(order.created),
        !unclear
          ? muted(status === 'expired' ? 'Ohne Zahlung abgelaufen' : 'Durch Anbieterbeleg bestätigt')
          : mayClear
            ? rowButton('Anbieterstatus klären', () => clearUp(desk, order))
            : nothing,
      ],
    };
  });
  const amountHead = num('Betrag');
  const heads = [
    'Bestellung',
    'Konto / Institution',
    amountHead,
    'Anbieter',
    'Zustand',
    named('Angelegt'),
    'Anbieterabgleich',
  ];
  return panel(
    { title: 'Bestellungen & Zahlungsstand', detail: 'Nur bestätigte Anbieterereignisse aktivieren Leistungen' },
    rows.length > 0
      ? table(heads, rows, { look: 'list dense' })
      : nothingHere('Noch keine Bestellungen für diesen Bereich.'),
  );
}
