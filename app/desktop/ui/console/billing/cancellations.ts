// What needs somebody: payments that are contested, and people who want to end their contract.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { icon } from '../../../../page/kit/icon.ts';
import {
  type CancellationRequest,
  type CancellationState,
  CHARGED_SINCE,
  type MembershipContract,
  type PaymentAttentionItem,
} from '../../../../shared/console/billing-actions.ts';
import { NONE, toTheMinute } from '../../../../shared/console/formats.ts';
import { DASHBOARDS } from '../../../../shared/console/payment-dashboards.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { type Edit, openEdit } from '../blocks/dialogs.ts';
import { muted, note } from '../blocks/note.ts';
import { facts, nothingHere, panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { named, table } from '../blocks/table.ts';
import { endRenewal, isEnded } from './contracts.ts';
import { cancellationState, type Desk, detail, eventState, modeName, providerName, rowButton } from './desk.ts';

const TITLES: Readonly<Record<string, string>> = {
  'payment-dispute': 'Zahlungskonflikt beim Anbieter',
  'partial-refund': 'Teilrückzahlung prüfen',
};
/** The ids that Stripe gives to disputes. */
const DISPUTE = /^dp_[A-Za-z0-9]+$/;

function event({ page }: Desk, item: PaymentAttentionItem): TemplateResult {
  const { kind, message, provider, mode, reference, created, status } = item;
  const canResolve =
    kind === 'payment-dispute' &&
    provider === 'stripe' &&
    DISPUTE.test(reference) &&
    page.may('admin-billing-dispute-resolve');
  const resolve = press(page, async () => {
    await page.ask('admin-billing-dispute-resolve', { id: reference, mode });
    await page.refresh();
  });
  const dashboard = provider === 'stripe' ? DASHBOARDS[mode === 'test' ? 'stripeTest' : 'stripe'] : DASHBOARDS.paypal;
  return html`<article class="event"><h3>${TITLES[kind] ?? 'Anbieterereignis prüfen'}</h3><p>${message}</p>
    ${facts(
      [
        ['Anbieter / Betrieb', `${providerName(provider)} · ${modeName(mode)}`],
        ['Referenz', reference],
        ['Gemeldet', toTheMinute(created)],
        ['Bearbeitung', eventState(status)],
      ],
      ['Nachweis', 'Stand'],
    )}
    <div class="acts">${canResolve ? html`<button type="button" class="btn line small" @click=${resolve}>Konfliktabschluss beim Anbieter prüfen</button>` : nothing}
      <a class="link" href=${dashboard} target="_blank" rel="noopener noreferrer">Anbieter-Dashboard für die Klärung öffnen</a></div></article>`;
}

export function events(desk: Desk): TemplateResult | typeof nothing {
  const open = (desk.now.attention ?? []).filter(({ status }) => status !== 'resolved');
  if (open.length === 0) return nothing;
  return panel(
    {
      title: 'Zahlungsereignisse mit Klärungsbedarf',
      detail: 'Anbieterbefunde · keine manuelle Freischaltung einer Kennzeichnung',
      health: 'attention',
    },
    open.map((item) => event(desk, item)),
  );
}

const nameOf = ({ id, user, username, organization, organizationName, provider, mode }: MembershipContract) =>
  [
    username || user || 'Konto',
    organizationName || organization || 'Privat',
    providerName(provider),
    mode === 'live' ? 'PRODUKTIV' : 'TEST',
    id,
  ].join(' · ');

function handle(desk: Desk, request: CancellationRequest): Edit {
  const { page } = desk;
  const { id, user, name, email, reference, requested_date, reason, created } = request;
  /** The request's state as the dialogue shows it. */
  let { status } = request;
  const catchUp = (edit: Edit) => {
    status = desk.now.cancellations?.find((each) => each.id === id)?.status;
    edit.redraw();
  };
  let contractId = '';
  /** The contracts of the member who asked come first: among hundreds, it is easy to end a neighbour's. */
  const isOwn = (each: MembershipContract) => Number(user !== undefined && each.user === user);
  const contracts = () => (desk.now.subscriptions ?? []).toSorted((one, other) => isOwn(other) - isOwn(one));
  /** The chosen contract as the page knows it now: it may have ended since the dialogue was opened. */
  const contract = () => desk.now.subscriptions?.find((each) => each.id === contractId);

  /**
   * Another contract of the member who asked, which goes on: if the request is closed without ending it, they go on
   * paying.
   */
  const renewing = () => contracts().find((each) => isOwn(each) && !isEnded(each) && each.id !== contractId);

  /**
   * Warns that the member was charged after their request, whoever has ended the contract: they have paid for months
   * that they didn't want any more.
   */
  function chargedSince(): TemplateResult | typeof nothing {
    if (status === 'completed') return nothing;
    const isConcerned = (each: MembershipContract) => (contractId ? each.id === contractId : isOwn(each));
    return contracts().some((each) => isConcerned(each) && Number(each.charged) > created)
      ? html`<p class="status err" role="status">${CHARGED_SINCE}</p>`
      : nothing;
  }

  const change = (next: CancellationState, edit: Edit, withoutContract?: true) =>
    edit.run(async () => {
      await page.ask('admin-billing-cancellation', {
        id,
        status: next,
        seen: status || 'open',
        ...(contractId && { subscriptionId: contractId }),
        ...(withoutContract && { withoutContract }),
      });
      await page.refresh();
      edit.close();
    });
  function end(edit: Edit): void {
    const found = contract();
    if (!found) return void page.failed(UserError.of('Bitte zuerst den konkreten Vertrag auswählen.'));
    const { signal } = endRenewal(desk, found, id);
    // Some people leave that dialogue by its cross, and the contract has ended all the same.
    signal.addEventListener('abort', () => catchUp(edit));
  }

  function warning(): TemplateResult | typeof nothing {
    const found = renewing();
    if (!found) return nothing;
    return html`<p class="status err" role="status">${found.organizationName || found.username || found.user} hat einen Vertrag, der noch nicht gekündigt ist. ${contractId ? 'Er läuft weiter.' : 'Schließt du ohne Vertrag ab, läuft er weiter.'}</p>`;
  }

  return openEdit(page, {
    heading: 'Kündigung zuordnen & bearbeiten',
    className: 'wide',
    fields: (edit) => html`${facts(
      [
        ['Vorgang', id],
        ['Name', name || NONE],
        ['Kontakt', email || NONE],
        ['Vertragsreferenz', reference || NONE],
        ['Gewünschtes Datum', requested_date || 'Nächstmöglicher Termin'],
        ['Begründung', reason || NONE],
        ['Aktueller Status', cancellationState(status) || 'Offen'],
      ],
      ['Kündigungseingang', 'Angabe'],
      'one',
    )}
      ${note(
        'Ordne die Erklärung anhand der vorhandenen Angaben einem tatsächlichen Vertrag zu. Eine Erledigt-Markierung stoppt keine Abbuchung beim Anbieter. Beende zuerst die konkrete Verlängerung und prüfe den bestätigten Stand.',
      )}
      <div class="field"><label for="cancellation-contract">Mitgliedschaftsvertrag zuordnen</label><span class="pick wide"><select id="cancellation-contract" name="contract"
        @change=${({ target }: Event) => {
          contractId = (target as HTMLSelectElement).value;
          edit.redraw();
        }}><option value="">Konkreten Vertrag bewusst auswählen</option>${repeat(
          contracts(),
          (each) => each.id,
          (each) => html`<option value=${each.id}>${nameOf(each)}</option>`,
        )}</select>${icon('open', 's')}</span></div>
      ${warning()}${chargedSince()}`,
    more(edit) {
      const chosenContract = contract();
      const ended = chosenContract && isEnded(chosenContract);
      const button = (words: string, run: () => unknown, disabled = false, look = 'line') =>
        html`<button type="button" class="btn ${look}" ?disabled=${disabled} @click=${run}>${words}</button>`;
      return html`${
        page.may('admin-billing-cancel-subscription')
          ? button(
              'Ausgewählten Vertrag beim Anbieter kündigen',
              () => end(edit),
              !chosenContract || ended,
              ended ? 'line' : 'main',
            )
          : nothing
      }${button('Nach bestätigter Beendigung als erledigt markieren', () => change('completed', edit), !ended, ended ? 'main' : 'line')}${
        contractId ? nothing : button('Ohne Vertrag abschließen', () => change('completed', edit, true))
      }${button('In Bearbeitung', () =>
        change('processing', edit),
      )}${button('Rückfrage nötig', () => change('needs_information', edit))}`;
    },
    reload: {
      label: 'Aktuellen Stand laden',
      async run(edit) {
        const isCurrent = await page.refresh();
        if (isCurrent) catchUp(edit);
        return isCurrent;
      },
    },
    leave: 'Schließen',
  });
}

export function cancellations(desk: Desk): TemplateResult {
  const { page, now } = desk;
  const { cancellations: requests = [], moreCancellations: more = 0, refundRequests = [], mailOutbox = [] } = now;
  const mayHandle = page.may('admin-billing-cancellation');
  const rows = requests.map((request) => {
    const { id, email, reference, user, status, created } = request;
    const look = status === 'completed' ? 'quiet' : 'line';
    return {
      key: id,
      cells: [
        id,
        `${email || reference || user || NONE} · ${cancellationState(status) || 'Offen'}`,
        toTheMinute(created),
        mayHandle ? rowButton('Vorgang prüfen & Vertrag zuordnen', () => handle(desk, request), look) : nothing,
      ],
    };
  });
  const retryMail = (id: string) =>
    press(page, async () => {
      // The page loads after a failure, too: failed attempts are counted.
      await page.ask('admin-billing-mail-retry', { id }).finally(page.refresh);
    });
  return panel(
    {
      title: 'Kündigungen & Erstattungsabgleich',
      detail: 'Eingänge aus dem öffentlichen Kündigungsformular und Zahlungsanbieter',
    },
    rows.length > 0
      ? table(['Vorgang', 'Kontakt / Referenz', named('Eingegangen'), 'Bearbeitung'], rows, { look: 'list dense' })
      : nothingHere('Keine offenen Kündigungseingänge.'),
    more > 0
      ? note(
          `${more === 1 ? 'Eine weitere offene Kündigung steht' : `${more} weitere offene Kündigungen stehen`} nicht in dieser Liste. Zuerst kommen die von der E-Mail-Adresse eines Mitglieds, dann die, die am längsten warten.`,
        )
      : nothing,
    refundRequests.length > 0
      ? detail(
          `Rückzahlungsanfragen · ${refundRequests.length}`,
          table(
            ['Anfrage', 'Zahlung', 'Zustand', 'Stand'],
            refundRequests.map(({ id, ledger, status, updated }) => ({
              key: id,
              cells: [id, ledger, eventState(status), toTheMinute(updated)],
            })),
          ),
        )
      : nothing,
    mailOutbox.length > 0
      ? detail(
          'Kündigungsbestätigungen · E-Mail-Zustellung',
          table(
            ['Vorgang', 'Zustand', 'Versuche', 'Stand', 'Aktion'],
            mailOutbox.map(({ request, state, attempts, updated }) => ({
              key: request,
              cells: [
                request,
                eventState(state),
                attempts,
                toTheMinute(updated),
                state !== 'failed'
                  ? muted('Kein erneuter Versand nötig')
                  : page.may('admin-billing-mail-retry')
                    ? html`<button type="button" class="btn line small" @click=${retryMail(request)}>Bestätigung erneut senden</button>`
                    : nothing,
              ],
            })),
          ),
        )
      : nothing,
  );
}
