// The addresses that a contact file or the device gave, for the user to choose from. None of them leaves the device
// before it is sent.
import { html, nothing, type TemplateResult } from 'lit-html';
import { isMailAddress, mailAddressesIn } from '../../shared/account/mail-addresses.ts';
import { UserError } from '../../shared/user-error.ts';
import { enterStays } from '../kit/enter-to-send.ts';
import { longList } from '../kit/long-list.ts';
import { t } from '../texts.ts';

export const MOST_RECIPIENTS = 250;
const SHOWN = 5000;
const FILE_BYTES = 5_242_880;

export interface ContactChoice {
  readonly template: TemplateResult | typeof nothing;
  offer(found: readonly string[]): void;
  /** Reads a contact file. Fails with a text for the user. */
  read(file: File): Promise<void>;
  close(): void;
}

export function createContactChoice(redraw: () => void, take: (chosen: readonly string[]) => boolean): ContactChoice {
  let contacts: readonly string[] | undefined;
  let filter = '';
  let chosenAddresses = new Set<string>();

  const close = () => {
    contacts = undefined;
    redraw();
  };
  const isVisible = (address: string) => address.includes(filter.toLowerCase());
  const chooseVisible = (rows: readonly string[]) => {
    for (const row of rows) if (chosenAddresses.size < MOST_RECIPIENTS && isVisible(row)) chosenAddresses.add(row);
    redraw();
  };
  const choose = (address: string, { target }: Event) => {
    if ((target as HTMLInputElement).checked) chosenAddresses.add(address);
    else chosenAddresses.delete(address);
  };

  function list(all: readonly string[]): TemplateResult {
    const rows = all.slice(0, SHOWN);
    const search = ({ target }: Event) => {
      filter = (target as HTMLInputElement).value;
      redraw();
    };
    return html`<input class="input" type="search" placeholder=${t('Kontakte filtern')} aria-label=${t('Kontakte filtern')}
        @input=${search} @keydown=${enterStays}>
      <button type="button" class="btn small line" @click=${() => chooseVisible(rows)}>${t('Bis zu 250 sichtbare Kontakte wählen')}</button>
      <p class="note">${
        all.length === 1
          ? t('1 Kontakt gefunden.')
          : t('{count} eindeutige Kontakte gefunden · bis zu 5.000 werden angezeigt.', { count: all.length })
      }</p>
      <ul>${longList(
        rows.filter(isVisible),
        (address) => address,
        (address) => html`<li><label class="check"><input type="checkbox" .checked=${chosenAddresses.has(address)}
          @change=${(event: Event) => choose(address, event)}><span>${address}</span></label></li>`,
      )}</ul>
      <div class="row"><button type="button" class="btn soft" @click=${() => take(rows.filter((row) => chosenAddresses.has(row))) && close()}>${t('Auswahl übernehmen')}</button>
        <button type="button" class="btn quiet" @click=${close}>${t('Auswahl verwerfen')}</button></div>`;
  }

  function offer(found: readonly string[]): void {
    contacts = [...new Set(found.map((address) => address.toLowerCase()).filter(isMailAddress))];
    filter = '';
    chosenAddresses = new Set();
    redraw();
  }
  return {
    get template() {
      if (!contacts) return nothing;
      return html`<section class="contacts" aria-label=${t('Kontakte filtern')}>
        <p>${t('Wähle bis zu 250 Adressen. Erst „Auswahl übernehmen“ fügt sie zur Einladung hinzu.')}</p>
        ${contacts.length > 0 ? list(contacts) : html`<p class="note">${t('Keine E-Mail-Adressen gefunden.')}</p>`}</section>`;
    },
    offer,
    async read(file) {
      if (file.size > FILE_BYTES) throw UserError.of(t('Bitte eine Kontaktdatei bis 5 MB auswählen.'));
      offer(mailAddressesIn(await file.text()));
    },
    close,
  };
}
