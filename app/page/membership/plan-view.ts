// The membership as it stands: its price and reason, the three steps, and under each what takes it further.
import { html, nothing, type TemplateResult } from 'lit-html';
import {
  INSTITUTION_PRICE,
  type InvoiceHead,
  MEMBERSHIP_PRICE,
  type MembershipStatus,
  type PaymentProvider,
} from '../../shared/membership/memberships.ts';
import { icon } from '../kit/icon.ts';
import { badge } from './badge.ts';
import { day, identityName, invoiceDay, money, subscriptionName } from './plan-words.ts';
import { supportTexts } from './support.ts';

export interface PlanWishes {
  readonly institution: boolean;
  confirmIdentity(event: Event): unknown;
  askPeople(event: Event): unknown;
  order(provider: PaymentProvider): void;
  cancel(): void;
  refresh(event: Event): unknown;
  editCustomer(): void;
  openInvoice(invoice: InvoiceHead): void;
  /** The way to a single contribution. */
  readonly contribution: HTMLElement;
}

/** Whether the membership rests: it goes on by itself once it can be used again, and until then nothing is charged. */
export const isPaused = ({ membership }: MembershipStatus): boolean => membership?.subscription?.status === 'paused';

export function priceOf({ membership = {} }: MembershipStatus, institution: boolean): string {
  const usual = institution ? INSTITUTION_PRICE : MEMBERSHIP_PRICE;
  return money(membership.priceCents ?? usual, membership.currency);
}

export function planView(status: MembershipStatus, wishes: PlanWishes): TemplateResult {
  const { membership = {}, invoices = [] } = status;
  const { institution } = wishes;
  const { paidUntil } = membership.subscription ?? {};
  const blockers = membership.blockers ?? [];
  return html`${institution ? institutionHead(status) : ownHead(status)}
    <ol class="stages">${steps(status, institution).map(step)}</ol>
    ${paidUntil ? html`<p class="note paid">Bezahlt bis ${day(paidUntil)}.</p>` : nothing}
    ${
      blockers.length
        ? html`<section class="blockers"><h3>Einrichtung wird vorbereitet</h3><ul>${blockers.map(
            (each) => html`<li>${typeof each === 'string' ? each : (each.message ?? each.code)}</li>`,
          )}</ul></section>`
        : nothing
    }
    ${ways(status, wishes)}
    ${institution ? nothing : html`<p class="once" lang=${supportTexts().lang}><span class="grow">${supportTexts().contribution}</span>${wishes.contribution}</p>`}
    <details class="fold-line"><summary>${icon('shut', 's')}Deine Rechnungen & Gutschriften · ${invoices.length}</summary>
      ${invoices.length ? html`<ul class="invoices">${invoices.map((each) => invoiceRow(each, wishes))}</ul>` : html`<p class="note">Noch keine bestätigten Belege.</p>`}</details>
    <p class="note">${
      institution
        ? 'Unternehmenstarife unterstützen zunächst Kartenzahlung und geeignete Apple-Pay- oder Google-Pay-Verfahren. Klarna ist für diese Unternehmenskäufe ausgeschlossen. Die tatsächliche Auswahl bestimmt der Anbieter.'
        : 'Zahlungsarten wie PayPal, Kreditkarte, Apple Pay, Google Pay, Klarna oder Amazon Pay hängen von Land, Gerät, Betrag und Anbieterfreigabe ab. Die tatsächliche Auswahl siehst du auf der Zahlungsseite.'
    }</p>`;
}

function ownHead(status: MembershipStatus): TemplateResult {
  const { lang, title, text, privacy, monthly } = supportTexts();
  const { verified } = status.membership ?? {};
  return html`<section class="why" lang=${lang}><h3>${title}</h3><p class="price"><b>${priceOf(status, false)}</b>${monthly}</p>
    <p>${text}</p><p>${privacy}</p>${verified ? html`<p>${badge({ verified })}</p>` : nothing}</section>`;
}

function institutionHead(status: MembershipStatus): TemplateResult {
  const name = status.membership?.organizationName ?? status.organization?.name ?? 'Dein Unternehmenstarif';
  return html`<section class="why"><span class="eyebrow">DEINE INSTITUTION. KLARE VERTRETUNG.</span><h3 dir="auto">${name}</h3>
    <p class="price"><b>${priceOf(status, true)}</b> / Monat</p>
    <p>Jede namentlich gekennzeichnete Person verwendet einen eigenen Account. Je volle 1.000 Euro bezahlter Monatsgebühr ist ein Vertreterzugang enthalten, höchstens zehn. Bestehende Pilotzugänge bleiben erhalten.</p></section>`;
}

interface Step {
  readonly title: string;
  readonly detail: unknown;
  readonly done: boolean;
}

function steps({ membership = {}, organization }: MembershipStatus, institution: boolean): readonly Step[] {
  const { identity, subscription, verified = false, seats } = membership;
  const paid = subscription?.status === 'active';
  if (institution) {
    const included = seats?.includedSeats ?? organization?.seats?.includedSeats ?? 1;
    return [
      {
        title: 'Institution zuordnen',
        detail: 'Du verwaltest diesen Tarif als verantwortlicher persönlicher Vertreter.',
        done: true,
      },
      {
        title: 'Monatsgebühr bestätigen',
        detail: 'Nur tatsächlich bestätigte Zahlungen zählen für das Kontingent.',
        done: paid,
      },
      { title: 'Vertreterzugänge', detail: `${included} von höchstens 10 enthalten.`, done: true },
    ];
  }
  return [
    { title: 'Identität bestätigen', detail: identityName(identity?.status), done: identity?.status === 'verified' },
    {
      title: 'Mitgliedschaft bezahlen',
      detail: subscription?.cancelAtPeriodEnd
        ? 'Gekündigt · bleibt bis zum bezahlten Ende aktiv'
        : subscriptionName(subscription?.status),
      done: paid,
    },
    {
      title: 'Verifiziert sichtbar',
      detail: 'Die Kennzeichnung erscheint erst nach bestätigter Identität und bestätigter Zahlung.',
      done: verified,
    },
  ];
}

const step = ({ title, detail, done }: Step, index: number) =>
  html`<li><b>${done ? '✓' : index + 1}</b><div><h4>${title}</h4><p>${detail}</p></div></li>`;

/** What one can do below each step. Only what comes next is violet. */
function ways(status: MembershipStatus, wishes: PlanWishes): TemplateResult {
  const { identity, subscription } = status.membership ?? {};
  const known = wishes.institution || identity?.status === 'verified';
  const paid = subscription?.status === 'active';
  const rests = isPaused(status);
  return html`<div class="ways"><div>${known ? nothing : identityWays(identity?.status, wishes)}</div>
    <div>${paid || rests ? nothing : paymentWays(status, wishes, known)}${
      ['active', 'paused', 'past_due', 'pending'].includes(subscription?.status ?? '') &&
      !subscription?.cancelAtPeriodEnd
        ? html`<button type="button" class="btn quiet" @click=${wishes.cancel}>${rests ? 'Mitgliedschaft kündigen' : 'Mitgliedschaft zum Laufzeitende kündigen'}</button>`
        : nothing
    }${
      // A membership of one's own says so among its steps.
      wishes.institution && (rests || subscription?.cancelAtPeriodEnd)
        ? html`<p class="note">${subscriptionName(rests ? 'paused' : 'canceling')}</p>`
        : nothing
    }</div>
    <div><button type="button" class="btn quiet" @click=${wishes.refresh}>Zahlungs- & Identitätsstand aktualisieren</button>
      <button type="button" class="btn quiet" @click=${wishes.editCustomer}>Rechnungsdaten bearbeiten</button></div></div>`;
}

const identityWays = (status: string | undefined, { confirmIdentity, askPeople }: PlanWishes) =>
  html`<button type="button" class="btn main" @click=${confirmIdentity}>${
    status === 'pending' ? 'Identitätsprüfung erneut öffnen' : 'Identität beim Anbieter bestätigen'
  }</button>${
    status === 'requested'
      ? nothing
      : html`<button type="button" class="btn quiet" @click=${askPeople}>Manuelle Identitätsprüfung anfragen</button>`
  }`;

function paymentWays(status: MembershipStatus, { institution, order }: PlanWishes, next: boolean) {
  const { providers = [], membership } = status;
  const open = providers.filter(
    ({ id, enabled, configured, ready }) =>
      enabled === true && configured === true && ready !== false && (!institution || id === 'stripe'),
  );
  if (!open.length) {
    return html`<p class="note">Zahlungsanbieter noch nicht freigeschaltet. Es wird kein Geld eingezogen.</p>`;
  }
  return open.map(
    (provider, index) => html`<button type="button" class="btn ${next && index === 0 ? 'main' : 'line'}"
      ?disabled=${membership?.ready !== true} @click=${() => order(provider)}>Mit ${provider.name ?? provider.id} · ${priceOf(status, institution)} / Monat</button>`,
  );
}

const invoiceRow = (invoice: InvoiceHead, { openInvoice }: PlanWishes) =>
  html`<li><span class="grow"><b>${invoice.number ?? invoice.id}</b> · ${money(invoice.grossCents, invoice.currency)}${
    invoice.created ? ` · ${invoiceDay(invoice.created)}` : nothing
  }</span><button type="button" class="btn small line" @click=${() => openInvoice(invoice)}>Beleg öffnen</button></li>`;
