// The institutions and the people who speak for them, with a mark where operators have checked that.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { icon } from '../../../../page/kit/icon.ts';
import { colorOf } from '../../../../page/membership/person-marks.ts';
import { counted, number, toTheMinute } from '../../../../shared/console/formats.ts';
import {
  ORGANIZATIONS_PAGE,
  type OrganizationDirectory,
  type OrganizationEntry,
} from '../../../../shared/console/organizations-actions.ts';
import { money } from '../../../../shared/formats.ts';
import { whyFailed } from '../blocks/attempt.ts';
import { whenCleared } from '../blocks/filters.ts';
import { pagerButton, placed } from '../blocks/pager.ts';
import { facts, figure, fold, nothingHere, panel, sheet } from '../blocks/panel.ts';
import { type Open, type Page, view } from '../page.ts';
import { editAssignment, membersTable, openMembers } from './members.ts';

const STATES: Readonly<Record<string, string>> = { active: 'Aktiv', suspended: 'Gesperrt' };
const FALLBACK = '#633783';

function card(page: Page, entry: OrganizationEntry, palette: OrganizationDirectory['palette']): TemplateResult {
  const { id, name, status, public: shown = {}, billing = {}, members = [], membersMore } = entry;
  const { draftBaseMonthlyCents, seats, includedSeats = 1 } = billing;
  const checked = shown.verified === true;
  const mayEdit = status !== 'archived' && page.may('admin-organization-save');
  const edit = () => editAssignment(page, entry, palette ?? {});
  return html`<article class="place" ${cssValues({ org: colorOf(shown.color ?? FALLBACK) })}>
    <h3>${icon('org', 's')}<span dir="auto">${name}</span></h3>
    <p class="state">${checked ? '✓ Zuordnung geprüft' : html`<span class="badge attention">Selbstauskunft · nicht geprüft</span>`} · ${shown.kindLabel ? `${shown.kindLabel} · ` : ''}${
      status === 'suspended' ? html`<span class="badge blocked">Gesperrt</span>` : (STATES[status] ?? 'Archiviert')
    }</p>
    ${facts(
      [
        ['Verantwortliche Person', entry.responsibleName || 'Konto entfernt'],
        ['Gesamtmitarbeiter', number(entry.employees)],
        ['Persönliche Vertreter', entry.representatives],
        ['Einladungen', entry.invitations],
        [
          'Unverbindlicher Basisentwurf / Monat',
          typeof draftBaseMonthlyCents === 'number' ? money(draftBaseMonthlyCents) : 'Noch offen',
        ],
        ['Enthaltene Zugänge', seats?.includedSeats ?? includedSeats],
      ],
      ['Angabe', 'Wert'],
      'across',
    )}
    ${fold(`organization-${id}`, 'Persönliche Vertreter anzeigen', membersTable(members))}
    ${membersMore ? html`<button type="button" class="btn quiet small rest" @click=${() => openMembers(page, entry)}>Alle Vertreter seitenweise ansehen</button>` : nothing}
    ${mayEdit ? html`<button type="button" class="btn ${checked ? 'quiet' : 'line'} small" @click=${edit}>Zuordnung, Status & Farbe prüfen</button>` : nothing}
  </article>`;
}

const rules = (page: Page, principle = '') =>
  panel(
    { title: 'Vertreterkonten & enthaltene Zugänge', detail: 'Finanzverwaltung getrennt im Bereich Finanzen' },
    html`<p class="note">${principle}</p>`,
    facts(
      [
        ['Je volle tatsächlich bezahlte Monatsgebühr', '1 Vertreterzugang pro 1.000 €'],
        ['Höchstens enthaltene Accounts', '10'],
        ['Verantwortlicher Grundzugang', '1 · auch im kostenlosen Pilot'],
        ['Bereits bestehende Vertreter', 'Bleiben erhalten; neue Einladungen beachten das Kontingent'],
      ],
      ['Beschlossene Kontingentregel', 'Wert'],
      'one',
    ),
    page.role === 'owner'
      ? html`<div class="acts"><button type="button" class="btn line small" @click=${() => page.go('company-billing')}>Unternehmensabrechnung, Tarife & Buchhaltung öffnen</button></div>`
      : nothing,
  );

/** The search and the place in the list outlive a visit of another page. */
const filter = { search: '', offset: 0 };

export const open: Open = (page) => {
  let failure = '';
  const find = (event: Event) => {
    event.preventDefault();
    const typed = new FormData(event.currentTarget as HTMLFormElement).get('search');
    Object.assign(filter, { search: String(typed), offset: 0 });
    return page.refresh();
  };
  const turn = (words: string, offset: number) =>
    pagerButton(words, () => {
      filter.offset = Math.max(0, offset);
      return page.refresh();
    });

  return view({
    async load() {
      try {
        const found = await placed(filter.offset, page.ask('admin-organizations', { ...filter }));
        failure = '';
        return found;
      } catch (error) {
        failure = `Institutionsstand nicht bestätigt: ${whyFailed(error)}. Letzte Werte bleiben erhalten.`;
        page.redraw();
        throw error;
      }
    },
    draw({ items, counts = {}, settings = {}, principle, palette, at, more, offset, pendingRelease, pendingMessage }) {
      const { institutions = 0, representatives = 0, verified = 0 } = counts;
      const fresh = `Zuletzt aktualisiert ${toTheMinute(at)} · ${counted(institutions, 'Institution', 'Institutionen')} insgesamt.`;
      return html`${panel(
        {
          title: 'Unternehmen & Institutionen',
          detail: 'Persönliche Vertreter · überprüfbare Zuordnung',
          look: 'intro',
        },
        html`<p class="note">Jede Person erhält einen eigenen Zugang. Die farbige Kennung zeigt, für welche Institution sie spricht. Eine Selbstauskunft ist ausdrücklich von einer durch die Administration geprüften Zuordnung getrennt.</p>
          <form class="find" @submit=${find}><input type="search" name="search" placeholder="Institution suchen" aria-label="Institution suchen"
            maxlength="120" .defaultValue=${filter.search} @search=${whenCleared}><button class="btn small quiet">Suchen</button></form>
          <p role="status">${failure || fresh}</p>`,
      )}
      ${pendingRelease ? html`<p class="note">${pendingMessage}</p>` : nothing}
      ${sheet(
        html`<div class="row split turned directory"><div class="stack"><div class="row four">${figure({
          label: 'Institutionen',
          value: institutions,
        })}${figure({ label: 'Aktive Zugänge', value: representatives })}${figure({
          label: 'Geprüfte Zuordnungen',
          value: verified,
        })}${figure({ label: 'Registrierung', value: settings.registrationEnabled ? 'Geöffnet' : 'Pausiert' })}</div>${rules(page, principle)}</div>
        ${panel(
          { title: 'Institutionsverzeichnis', detail: `Stand ${toTheMinute(at)}` },
          items.length > 0
            ? html`<div class="rows">${repeat(
                items,
                ({ id }) => id,
                (entry) => card(page, entry, palette),
              )}</div>`
            : nothingHere(
                'Noch keine passenden Institutionen. Neue Institutionszugänge entstehen über die reguläre Registrierung.',
              ),
        )}</div>`,
      )}
      <div class="below">${offset > 0 ? turn('Zurück', offset - ORGANIZATIONS_PAGE) : nothing}${
        more ? turn('Weitere Institutionen', offset + ORGANIZATIONS_PAGE) : nothing
      }</div>`;
    },
  });
};
