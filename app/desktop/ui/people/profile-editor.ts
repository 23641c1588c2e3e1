// One's own profile, being edited. At the end of each line stands who may read it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { countryPick } from '../../../page/kit/country-field.ts';
import { DISMISSED } from '../../../page/kit/dialog.ts';
import { enterStays } from '../../../page/kit/enter-to-send.ts';
import { tellFailure } from '../../../page/kit/failure.ts';
import { cancel, type OpenForm, openForm } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { wordsOf } from '../../../page/kit/label.ts';
import { t } from '../../../page/texts.ts';
import { versionOf } from '../../../shared/changed-elsewhere.ts';
import { ownChanges } from '../../../shared/own-changes.ts';
import {
  type Audience,
  type ConsentOf,
  type DisplayNameMode,
  FIELD_LENGTHS,
  type OpenProfile,
  PROFILE_FIELDS,
  type ProfileField,
  type ProfileSettings,
} from '../../../shared/people/profile.ts';
import { UserError } from '../../../shared/user-error.ts';
import { openAccountSecurity } from '../account/account-security.ts';
import { askOwnProfile, askPeople } from '../faces/ask-people.ts';
import { audienceField } from '../faces/audiences.ts';
import { face, invalidate } from '../faces/avatars.ts';
import { languageChoices } from '../faces/languages.ts';
import { mergedAnew } from '../ground/change-since.ts';
import { closeWithAccount } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { askForFiles } from '../writing/ask-for-files.ts';
import { createProfileContacts } from './profile-contacts.ts';
import { factName } from './profile-facts.ts';
import { createProfilePictures } from './profile-pictures.ts';

/** Fields that belong to the account, and can only be changed there. */
const ACCOUNTS: readonly ProfileField[] = ['firstName', 'lastName', 'contactEmail'];
const LONG: readonly ProfileField[] = ['bio', 'interests'];
const ADDRESSES: readonly ProfileField[] = ['website', 'socialLink'];

const pick = (name: string, label: string, value: string, options: readonly (readonly [string, string])[], wide = '') =>
  html`<span class="pick ${wide}"><select name=${name} aria-label=${label}>${options.map(
    ([key, words]) => html`<option value=${key} ?selected=${key === value}>${words}</option>`,
  )}</select>${icon('open', 's')}</span>`;

function control(field: ProfileField, value: string): TemplateResult {
  const label = factName(field);
  const length = FIELD_LENGTHS[field];
  if (LONG.includes(field)) {
    return html`<textarea class="input" name=${field} rows="3" dir="auto" maxlength=${length} aria-label=${label} .defaultValue=${value}></textarea>`;
  }
  if (field === 'country') return countryPick({ name: field, label, value });
  if (field === 'languages') {
    return html`<select class="input many" name=${field} multiple size="6" aria-label=${label}>${languageChoices(
      value,
    ).map(
      (language) => html`<option value=${language.value} ?selected=${language.chosen}>${language.label}</option>`,
    )}</select>`;
  }
  if (field === 'birthDate') {
    const today = new Date().toISOString().slice(0, 10);
    return html`<input class="input" type="date" name=${field} max=${today} aria-label=${label} .defaultValue=${value} @keydown=${enterStays}>`;
  }
  const type = ADDRESSES.includes(field) ? 'url' : 'text';
  const rule = type === 'url' ? t('Bitte Webadressen mit http:// oder https:// beginnen.') : nothing;
  return html`<input class="input" type=${type} name=${field} dir="auto" maxlength=${length} aria-label=${label}
    data-rule=${rule} ?readonly=${ACCOUNTS.includes(field)} .defaultValue=${value} @keydown=${enterStays}>`;
}

/** Makes the country public together with the city, which would give it away. The country alone can be public. */
function alsoCountry(audience: Audience): void {
  const country = document.querySelector<HTMLSelectElement>('.profile-edit [name="country-audience"]');
  if (audience === 'public' && country) country.value = audience;
}

const changeEmail = () => openAccountSecurity('email-settings').catch(tellFailure);

function detail(field: ProfileField, { fields, visibility }: ProfileSettings): TemplateResult {
  const name = factName(field);
  const audience = audienceField({
    name: `${field}-audience`,
    label: t('Sichtbarkeit: {field}', { field: name }),
    value: visibility[field] ?? 'public',
    ...(field === 'city' ? { changed: alsoCountry } : {}),
  });
  return html`<div class="detail"><span class="l">${name}</span><div class="c">${control(field, fields[field] ?? '')}${
    field === 'contactEmail'
      ? html`<button type="button" class="btn line change" @click=${changeEmail}>${t('Ändern')}${icon('ext', 'xs')}</button>`
      : ''
  }</div>${audience}${
    field === 'languages'
      ? html`<p class="note">${t('Mehrere Sprachen auswählen · Strg / Cmd + Klick am Computer.')}</p>`
      : ''
  }</div>`;
}

function displayName(mode: DisplayNameMode, speaksFor: boolean): TemplateResult {
  const modes = [
    ...(mode === 'legacy' ? [['legacy', t('Bisherigen Anzeigenamen beibehalten')] as const] : []),
    ['username', t('Benutzername')] as const,
    ['real', t('Echter Name')] as const,
    ...(speaksFor ? [['company', t('Firmenname')] as const] : []),
  ];
  return html`<div class="detail"><span class="l">${t('Anzeigename')}</span>
    <div class="c">${pick('displayNameMode', t('Anzeigename'), mode, modes, 'wide')}</div>
    <p class="note">${t('Immer öffentlich. Echter Name zeigt deinen unter Konto gespeicherten Namen. Firmen bleiben unabhängig vom gewählten Namen als Firmenvertretung gekennzeichnet.')}</p></div>`;
}

function rights({ friendsVisibility, friendRequests, messages, groupInvitations }: ProfileSettings): TemplateResult {
  const some = [
    // With its sign, the word means people; without, other languages have one for conversations.
    ['everyone', wordsOf(t('◉ Alle'))] as const,
    ['friends', t('Nur Freunde')] as const,
    ['nobody', t('Niemand')] as const,
  ];
  const question = (words: string, field: unknown) =>
    html`<div class="detail q"><span class="l">${words}</span>${field}</div>`;
  const consent = (name: string, words: string, value: ConsentOf, options = some) =>
    question(words, pick(name, words, value, options, 'aud'));
  const list = t('Wer sieht deine Freundesliste?');
  return html`<section class="rights"><h3>${t('Deine Privatsphäre & Kontakte')}</h3>
    ${question(list, audienceField({ name: 'friendsVisibility', label: list, value: friendsVisibility }))}
    ${consent(
      'friendRequests',
      t('Wer darf Freundschaftsanfragen senden?'),
      friendRequests,
      some.filter(([key]) => key !== 'friends'),
    )}
    ${consent('messages', t('Wer darf dir privat schreiben?'), messages)}
    ${consent('groupInvitations', t('Wer darf dich in Gruppen einladen?'), groupInvitations)}</section>`;
}

type Contacts = ProfileSettings['contacts'];
/** Each further address is known by itself. One that another device has removed comes back only if it was changed here. */
function mergedContacts(here: Contacts, versions: readonly Contacts[], now: Contacts): Contacts {
  const find = (all: Contacts, { kind, value }: Contacts[number]) =>
    all.find((each) => each.kind === kind && each.value === value);
  const merged = here.flatMap((contact) => {
    const known = versions.flatMap((version) => find(version, contact) ?? []);
    const latest = find(now, contact);
    const changes = ownChanges(contact, known);
    if (latest && known.length > 0) return { ...latest, ...changes };
    return known.length < versions.length || Object.keys(changes).length > 0 ? contact : [];
  });
  const isNew = (contact: Contacts[number]) => ![...versions, here].some((version) => find(version, contact));
  return [...merged, ...now.filter(isNew)];
}
/** Further addresses that were typed when Escape closed the form. They come back together with their rows. */
let unsavedContacts: { readonly id: string; readonly contacts: Contacts; readonly before: Contacts } | undefined;
const asText = (contacts: Contacts) =>
  JSON.stringify(contacts.map(({ kind, label, value, audience }) => [kind, label, value, audience]));

export function openProfileEditor(profile: OpenProfile, saved: () => unknown): void {
  const { id, username, settings, account } = profile;
  if (!settings) return;
  const shownSettings: ProfileSettings = account
    ? { ...settings, fields: { ...settings.fields, contactEmail: account.email } }
    : settings;
  const versions = [settings];
  const pictures = createProfilePictures(settings, () => form);
  const contacts = createProfileContacts(
    unsavedContacts?.id === id
      ? mergedContacts(unsavedContacts.contacts, [unsavedContacts.before], settings.contacts)
      : settings.contacts,
    () => form.redraw(),
  );

  function settingsIn(data: FormData): ProfileSettings {
    const text = (name: string) => String(data.get(name) ?? '');
    const each = <Value>(value: (field: ProfileField) => Value) =>
      Object.fromEntries(PROFILE_FIELDS.map((field) => [field, value(field)])) as Record<ProfileField, Value>;
    return {
      displayNameMode: text('displayNameMode') as DisplayNameMode,
      fields: each((field) => (field === 'languages' ? data.getAll(field).join(', ') : text(field))),
      contacts: contacts.in(data),
      visibility: each((field) => text(`${field}-audience`) as Audience),
      avatar: text('avatar'),
      cover: text('cover'),
      friendsVisibility: text('friendsVisibility') as Audience,
      friendRequests: text('friendRequests') as ProfileSettings['friendRequests'],
      messages: text('messages') as ConsentOf,
      groupInvitations: text('groupInvitations') as ConsentOf,
    };
  }

  const form: OpenForm = openForm({
    heading: t('Dein Profil bearbeiten'),
    intro: () =>
      html`<p class="note">${t('Dein Anzeigename ist öffentlich. Für jede weitere Angabe entscheidest du, wer sie sehen darf. Die Anmeldungs-E-Mail bleibt mit deinem Konto verknüpft. Zusätzliche Kontaktadressen ändern deine Anmeldung nicht. Deine private Anschrift verwaltest du unter Konto.')}</p>`,
    className: 'profile-edit',
    send: t('Profil speichern'),
    repeats: true,
    fields: () => html`${pictures.draw(face({ user: id }, username))}
      <div class="fields">${displayName(settings.displayNameMode || 'legacy', profile.organization !== undefined)}${PROFILE_FIELDS.map((field) => detail(field, shownSettings))}${contacts.draw()}</div>
      ${rights(settings)}`,
    more: cancel,
    async submit(data) {
      // Without the new picture, the profile would be saved as if nobody had chosen one.
      if (pictures.busy) throw new UserError('Bitte den laufenden Upload abwarten.');
      const here = settingsIn(data);
      await mergedAnew(async () => {
        const { profile: latest } = await askOwnProfile();
        const now = ('settings' in latest && latest.settings) || settings;
        const before = <Part extends keyof ProfileSettings>(part: Part) => versions.map((version) => version[part]);
        const profile: ProfileSettings = {
          ...now,
          ...ownChanges(here, versions),
          fields: { ...now.fields, ...ownChanges(here.fields, before('fields')) },
          visibility: { ...now.visibility, ...ownChanges(here.visibility, before('visibility')) },
          contacts: mergedContacts(here.contacts, before('contacts'), now.contacts),
        };
        versions.push(here);
        await askPeople('profile-save', { profile, since: versionOf(now) });
      });
      invalidate();
      committed(form.element);
      void saved();
      return { ok: true };
    },
  });
  closeWithAccount(form);
  pictures.takeDrops();
  form.element.dataset.editor = '';
  askForFiles(form, () => pictures.busy || pictures.changed);
  // The choice of the shown name isn't kept: a real name would show to everybody once anything else is saved.
  keepWords(form, `profile:${id}`, (field) => !field.startsWith('contact-') && field !== 'displayNameMode');
  form.signal.addEventListener('abort', () => {
    const data = new FormData(form.element.querySelector('form') ?? undefined);
    const now = contacts.in(data);
    // Addresses that nobody touched aren't kept: others may be stored by the time that the form opens again.
    const isTyped = asText(now) !== asText(settings.contacts);
    unsavedContacts =
      form.signal.reason === DISMISSED && isTyped ? { id, contacts: now, before: settings.contacts } : undefined;
  });
}
