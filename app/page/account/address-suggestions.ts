// Proposals for a postal address while somebody types their street. A service outside makes them: without the tick that
// agrees to it, nothing of what is typed leaves the page.
//   html`<form ${suggestAddresses(ask)}>… ${addressFields(…)} …</form>`

import { html, noChange, nothing, render } from 'lit-html';
import { Directive, directive, type ElementPart } from 'lit-html/directive.js';
import type { AddressActions, SuggestedAddress } from '../../shared/account/address-suggestions.ts';
import { TivoraCountries } from '../kit/country-field.ts';
import { wishForCursor } from '../kit/cursor.ts';
import { t } from '../texts.ts';

export type AskAddresses = <Name extends keyof AddressActions>(
  action: Name,
  fields: AddressActions[Name]['in'],
) => Promise<AddressActions[Name]['out']>;

type Field = HTMLInputElement | HTMLSelectElement;
export interface AddressFields {
  readonly street: HTMLInputElement;
  readonly [field: string]: Field | undefined;
}

const DEBOUNCE = 350;
const LEAST = 3;
/** The place of the proposals; pages may close their list. */
type Box = HTMLDivElement & { clearSuggestions?(): void };

/** Adds proposals to the field of a street. Returns nothing when it has them already. */
export function bindAddresses(fields: AddressFields, ask: AskAddresses): { clear(): void } | undefined {
  const { street, houseNumber } = fields;
  if (!street || street.dataset.placesBound) return undefined;
  street.dataset.placesBound = '1';
  closeByPress();
  const box: Box = document.createElement('div');
  box.className = 'address-suggestions';
  box.hidden = true;
  (street.closest('label') ?? street).after(box);
  /** Grows with every clearing: what was asked for before belongs to nobody. */
  let sequence = 0;
  let consent = false;
  let session = crypto.randomUUID();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let suggestedAddresses: readonly SuggestedAddress[] = [];
  let message = '';

  const requestFields = () => ({ session, consent: true as const, language: document.documentElement.lang || 'de' });
  const isCurrent = (mine: number) => mine === sequence && consent && street.isConnected;

  function clear(): void {
    sequence++;
    clearTimeout(timer);
    [suggestedAddresses, message] = [[], ''];
    draw();
  }
  box.clearSuggestions = clear;

  function suggestLater(): void {
    clear();
    const query = street.value.trim();
    const mine = sequence;
    if (!consent || query.length < LEAST) return;
    timer = setTimeout(async () => {
      try {
        const { suggestions } = await ask('address-suggest', { ...requestFields(), query });
        if (!isCurrent(mine)) return;
        suggestedAddresses = suggestions;
      } catch {
        if (mine !== sequence) return;
        message = t('Vorschläge momentan nicht verfügbar. Bitte manuell eingeben.');
      }
      draw();
    }, DEBOUNCE);
  }

  async function choose({ id }: SuggestedAddress, button: HTMLButtonElement): Promise<void> {
    const mine = sequence;
    const wish = wishForCursor();
    button.disabled = true;
    try {
      const { address } = await ask('address-details', { ...requestFields(), place: id });
      if (!isCurrent(mine)) return;
      for (const [name, value] of Object.entries(address)) if (value) fill(fields[name], value);
      session = crypto.randomUUID();
      // The new street would search again by itself.
      clear();
      wish.give(houseNumber);
    } catch {
      if (mine !== sequence) return;
      [suggestedAddresses, message] = [[], t('Adresse bitte manuell ergänzen.')];
      draw();
    }
  }

  function draw(): void {
    const press = (each: SuggestedAddress) => (event: Event) => choose(each, event.currentTarget as HTMLButtonElement);
    const agree = ({ target }: Event) => {
      consent = (target as HTMLInputElement).checked;
      clear();
    };
    render(
      html`<label class="check"><input type="checkbox" @change=${agree}><span>${t('Google-Adressvorschläge verwenden')}</span>
          <small class="note">${t('Dabei wird deine Suche an Google übermittelt. Du kannst die Adresse jederzeit selbst eingeben.')}</small></label>
        <div class="found" role="group" aria-label=${t('Adressvorschläge')}>${suggestedAddresses.map(
          (each) => html`<button type="button" dir="auto" @click=${press(each)}>${each.label}</button>`,
        )}${suggestedAddresses.length ? html`<span class="source" translate="no" lang="en">Google Maps</span>` : nothing}${message ? html`<p class="note" role="status">${message}</p>` : nothing}</div>`,
      box,
    );
  }
  draw();

  street.addEventListener('input', suggestLater);
  street.addEventListener('keydown', (event) => {
    if (event.key === 'Escape') {
      // Without a list, Escape closes what lies around the form.
      if (suggestedAddresses.length || message) event.preventDefault();
      clear();
    }
    const first = box.querySelector<HTMLElement>('.found button');
    if (event.key !== 'ArrowDown' || !first) return;
    event.preventDefault();
    first.focus();
  });
  const clearWhenLeft = ({ relatedTarget: to }: FocusEvent) => {
    if (to instanceof Node && to !== street && !box.contains(to)) clear();
  };
  street.addEventListener('focusout', clearWhenLeft);
  box.addEventListener('focusout', clearWhenLeft);

  ask('address-status', {}).then(
    ({ enabled }) => {
      if (street.isConnected) box.hidden = !enabled;
    },
    () => {},
  );
  return { clear };
}

function fill(field: Field | undefined, value: string): void {
  if (!field) return;
  if (field instanceof HTMLSelectElement) TivoraCountries.set(field, value);
  else field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

let closing = false;
/** A press elsewhere closes every list. */
function closeByPress(): void {
  if (closing) return;
  closing = true;
  document.addEventListener('pointerdown', ({ target }) => {
    for (const box of document.querySelectorAll<Box>('.address-suggestions')) {
      const inside = target instanceof Node && (box.contains(target) || box.previousElementSibling?.contains(target));
      if (!inside) box.clearSuggestions?.();
    }
  });
}

class Suggesting extends Directive {
  render(_ask: AskAddresses | undefined) {
    return noChange;
  }
  override update(part: ElementPart, [ask]: [AskAddresses | undefined]) {
    // The element's fields are drawn after it.
    if (ask) queueMicrotask(() => bindIn(part.element, ask));
    return noChange;
  }
}
/** Binds the address fields inside the element, once they are there. */
export const suggestAddresses = directive(Suggesting);

function bindIn(element: Element, ask: AskAddresses): void {
  const field = (name: string) => element.querySelector<HTMLInputElement>(`[name="${name}"]`) ?? undefined;
  const street = field('street');
  if (!street) return;
  const others = ['houseNumber', 'postalCode', 'city', 'country', 'addressLine2'];
  bindAddresses({ street, ...Object.fromEntries(others.map((name) => [name, field(name)])) }, ask);
}
