// What a person enters about the institution that they speak for: when they register, and later.
//   const fields = institutionFields();      html`${fields.node}`      fields.value()
import { html, nothing, render, type TemplateResult } from 'lit-html';
import type { AccountType } from '../../shared/account/account-record.ts';
import {
  INSTITUTION_COLORS,
  INSTITUTION_KINDS,
  INSTITUTION_NAME_LENGTH,
  type InstitutionColor,
  type InstitutionEntry,
  type InstitutionFacts,
  type InstitutionKind,
} from '../../shared/membership/institutions.ts';
import { icon } from '../kit/icon.ts';
import { t } from '../texts.ts';

export interface InstitutionFields {
  readonly node: HTMLElement;
  /** Hidden fields are left out of the form around them. */
  show(on: boolean): void;
  /** Institutions can be asked to pay by now. */
  endPilot(): void;
  value(): { readonly accountType: AccountType; readonly organization?: InstitutionEntry };
}

const kindName = (kind: InstitutionKind): string =>
  ({
    company: t('Unternehmen'),
    publisher: t('Verlag / Medien'),
    embassy: t('Botschaft / diplomatische Vertretung'),
    public: t('Öffentliche Einrichtung'),
    nonprofit: t('Verein / gemeinnützige Institution'),
    other: t('Andere Institution'),
  })[kind];
const colorName = (color: InstitutionColor): string =>
  ({ violet: t('Violett'), cyan: t('Türkis'), blue: t('Blau'), amber: t('Bernstein'), rose: t('Rosé') })[color];

/** The number is typed as text: in a number field, a browser in English reads "1.000" as one. */
const WHOLE = '[1-9][0-9]{0,8}';
const COLORS = Object.keys(INSTITUTION_COLORS) as InstitutionColor[];

/** Without a choice, the account is always one that speaks for an institution. */
export function institutionFields(initial?: InstitutionFacts, withChoice = true): InstitutionFields {
  const node = document.createElement('section');
  node.className = 'institution-fields';
  let type: AccountType = initial || !withChoice ? 'organization' : 'private';
  let isShown = true;
  let isPilot = true;

  const pick = <Value extends string>(
    name: string,
    label: string,
    options: readonly (readonly [value: Value, words: string])[],
    chosen: Value,
    disabled: boolean,
    change?: (value: Value) => void,
  ): TemplateResult =>
    html`<label class="field"><span>${label}</span><span class="pick wide"><select name=${name} ?disabled=${disabled}
      @change=${({ target }: Event) => change?.((target as HTMLSelectElement).value as Value)}>${options.map(
        ([value, words]) => html`<option value=${value} ?selected=${value === chosen}>${words}</option>`,
      )}</select>${icon('open', 's')}</span></label>`;

  function draw(): void {
    const off = !isShown || type !== 'organization';
    const types = [
      ['private', t('Privatperson')],
      ['organization', t('Unternehmen / Institution')],
    ] as const;
    const choose = (value: AccountType) => {
      type = value;
      draw();
    };
    node.hidden = !isShown;
    render(
      html`${withChoice ? pick('account-type', t('So nutzt du Tivora'), types, type, !isShown, choose) : nothing}
        <fieldset ?hidden=${type !== 'organization'}>
          <legend>${t('Dein persönlicher Vertreterzugang')}</legend>
          <p class="note">${t('Du meldest dich als Person im Namen deiner Institution an. Weitere Mitarbeiter benötigen eigene persönliche Zugänge und eine Einladung.')}</p>
          <label class="field"><span>${t('Öffentlicher Name der Institution')}</span><input class="input" name="institution-name" dir="auto"
            autocomplete="organization" maxlength=${INSTITUTION_NAME_LENGTH} value=${initial?.name ?? ''} ?required=${!off} ?disabled=${off}></label>
          ${pick(
            'institution-kind',
            t('Institutionsart'),
            INSTITUTION_KINDS.map((kind) => [kind, kindName(kind)] as const),
            initial?.kind ?? 'company',
            off,
          )}
          <label class="field"><span>${t('Gesamtzahl der Mitarbeiter der Institution')}</span><input class="input" name="institution-employees"
            inputmode="numeric" pattern=${WHOLE} value=${initial?.employees ?? 1} ?required=${!off} ?disabled=${off}></label>
          ${pick(
            'institution-color',
            t('Farbige Institutionskennung'),
            COLORS.map((color) => [color, colorName(color)] as const),
            initial?.color ?? 'violet',
            off,
          )}
          <label class="check"><input type="checkbox" name="institution-authorized" ?required=${!off} ?disabled=${off}>
            <span>${t('Ich bin berechtigt, im Namen dieser Institution aufzutreten.')}</span></label>
          <p class="note">${
            isPilot
              ? t(
                  'Jetzt kostenlos im Pilotbetrieb. Ein möglicher späterer Tarif ist noch in Planung. Heute werden keine Zahlungen oder Abonnements ausgelöst. Die Kennung ist zunächst eine Selbstauskunft und kein Verifizierungszeichen. Second Layer bleiben öffentliche Räume der Menschen.',
                )
              : t(
                  'Ein Unternehmenstarif kostet erst etwas, wenn du ihn selbst bestellst. Heute werden keine Zahlungen oder Abonnements ausgelöst. Die Kennung ist zunächst eine Selbstauskunft und kein Verifizierungszeichen. Second Layer bleiben öffentliche Räume der Menschen.',
                )
          }</p>
        </fieldset>`,
      node,
    );
  }
  draw();

  const field = (name: string) => node.querySelector<HTMLInputElement>(`[name="institution-${name}"]`);
  return {
    node,
    show(on) {
      isShown = on;
      draw();
    },
    endPilot() {
      isPilot = false;
      draw();
    },
    value() {
      if (type !== 'organization') return { accountType: type };
      const organization = {
        name: field('name')?.value ?? '',
        kind: field('kind')?.value as InstitutionKind,
        employees: Number(field('employees')?.value),
        color: field('color')?.value as InstitutionColor,
        authorized: field('authorized')?.checked as true,
      };
      return { accountType: type, organization };
    },
  };
}
