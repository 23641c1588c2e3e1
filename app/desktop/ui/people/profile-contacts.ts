// Further addresses on a profile, each with its own readers.
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { enterStays } from '../../../page/kit/enter-to-send.ts';
import { t } from '../../../page/texts.ts';
import {
  type Audience,
  CONTACT_LABEL_LENGTH,
  CONTACT_LENGTHS,
  MOST_CONTACTS,
  type ProfileContact,
  type ProfileSettings,
} from '../../../shared/people/profile.ts';
import { audienceField } from '../faces/audiences.ts';

type Contact = ProfileSettings['contacts'][number];
type Kind = ProfileContact['kind'];

export interface ProfileContacts {
  draw(): TemplateResult;
  /** The addresses in the form that aren't empty. */
  in(data: FormData): readonly Contact[];
}

export function createProfileContacts(stored: readonly Contact[], redraw: () => void): ProfileContacts {
  let next = 0;
  const rowOf = (contact: Contact) => ({ ...contact, row: `contact-${next++}` });
  let rows = stored.map(rowOf);

  const words = {
    email: () => ({
      name: t('E-Mail-Adresse'),
      type: 'email',
      example: 'name@example.com',
      rule: t('Bitte eine gültige E-Mail-Adresse eingeben.'),
    }),
    link: () => ({
      name: t('Profil / Link'),
      type: 'url',
      example: 'https://…',
      rule: t('Bitte Webadressen mit http:// oder https:// beginnen.'),
    }),
  };
  function add(kind: Kind): void {
    if (rows.filter((row) => row.kind === kind).length >= MOST_CONTACTS[kind]) return;
    const added = rowOf({ kind, label: '', value: '', audience: 'private' });
    rows = [...rows, added];
    redraw();
    document.getElementsByName(`${added.row}-value`)[0]?.focus();
  }
  function remove(row: string): void {
    rows = rows.filter((each) => each.row !== row);
    redraw();
  }
  const line = ({ row, kind, label, value, audience }: (typeof rows)[number]) => {
    const { name, type, example, rule } = words[kind]();
    return html`<li>
      <input class="input" name="${row}-label" maxlength=${CONTACT_LABEL_LENGTH} .defaultValue=${label} @keydown=${enterStays}
        placeholder=${t('Bezeichnung (freiwillig)')} aria-label=${t('Bezeichnung (freiwillig)')}>
      <label><span class="sr">${name}</span><input class="input" name="${row}-value" type=${type} maxlength=${CONTACT_LENGTHS[kind]} .defaultValue=${value} @keydown=${enterStays}
        placeholder=${example} data-rule=${rule}></label>
      ${audienceField({ name: `${row}-audience`, label: t('Sichtbarkeit: {field}', { field: name }), value: audience })}
      <button type="button" class="btn small quiet" aria-label=${`${name}: ${t('Entfernen')}`} @click=${() => remove(row)}>${t('Entfernen')}</button>
    </li>`;
  };

  return {
    draw: () => html`<section class="contacts"><h3>${t('Weitere E-Mails & Profile')}</h3>
      <p class="note">${t('Für jede Adresse entscheidest du: Nur ich, Freunde oder Öffentlich. Diese Kontaktadressen werden nicht als Anmeldung verwendet.')}</p>
      <ul>${repeat(rows, ({ row }) => row, line)}</ul>
      <div class="acts"><button type="button" class="btn line" @click=${() => add('email')}>${t('+ E-Mail-Adresse')}</button>
        <button type="button" class="btn line" @click=${() => add('link')}>${t('+ Profil / Link')}</button></div></section>`,
    in: (data) =>
      rows
        .map(({ row, kind }) => ({
          kind,
          label: String(data.get(`${row}-label`)),
          value: String(data.get(`${row}-value`)).trim(),
          audience: data.get(`${row}-audience`) as Audience,
        }))
        .filter(({ value }) => value),
  };
}
