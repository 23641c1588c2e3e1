// What people tell of themselves beside their posts.
import { html, nothing, type TemplateResult } from 'lit-html';
import { t } from '../../../page/texts.ts';
import type { ProfileFact } from '../../../shared/chat/chat-protocol.ts';
import { type OpenProfile, PROFILE_FIELDS, type ProfileContact } from '../../../shared/people/profile.ts';
import { factWords } from '../faces/fact-words.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';

export const factName = (fact: ProfileFact): string =>
  ({
    displayName: t('Anzeigename'),
    bio: t('Über mich'),
    firstName: t('Vorname'),
    lastName: t('Nachname'),
    birthDate: t('Geburtsdatum'),
    city: t('Ort'),
    country: t('Land'),
    work: t('Beruf & Arbeit'),
    education: t('Ausbildung'),
    website: t('Website'),
    interests: t('Interessen'),
    languages: t('Sprache / Sprachen'),
    contactEmail: t('Kontakt-E-Mail (Anmeldungs-E-Mail)'),
    socialLink: t('Weiteres Profil / Link'),
  })[fact];

const LINKS: readonly ProfileFact[] = ['website', 'socialLink'];

const link = (address: string) =>
  html`<button type="button" class="link" @click=${() => requestOrTell('open-share-service', address)}>${address}</button>`;

const factValue = (fact: ProfileFact, value = '') => (LINKS.includes(fact) ? link(value) : factWords(fact, value));

const row = (name: string, value: unknown) => html`<div><dt>${name}</dt><dd dir="auto">${value}</dd></div>`;

const contact = ({ kind, label, value }: ProfileContact) =>
  kind === 'link' ? row(label || t('Weiteres Profil'), link(value)) : row(label || t('Weitere E-Mail'), value);

export function profileFacts({ fields, contacts }: OpenProfile): TemplateResult {
  const told = (['displayName', ...PROFILE_FIELDS] as const).filter((fact) => fields[fact]);
  if (!told.length && !contacts.length) return html`<p class="note">${t('Noch keine weiteren Angaben geteilt.')}</p>`;
  return html`<dl class="facts">${told.map((fact) =>
    row(factName(fact), factValue(fact, fields[fact])),
  )}${contacts.length ? contacts.map(contact) : nothing}</dl>`;
}
