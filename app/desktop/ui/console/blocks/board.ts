// All blocks on one page, for whoever builds an area, and for the test that looks at them.
import { html } from 'lit-html';
import type { Open, Page } from '../page.ts';
import { view } from '../page.ts';
import { days, gauge, ranks } from './bars.ts';
import { openEdit, openQuestion, openReading } from './dialogs.ts';
import { type FieldSpecs, fields, pick, tick, valuesIn } from './fields.ts';
import { filters } from './filters.ts';
import { inlineForm } from './inline-form.ts';
import { lineChart } from './line-chart.ts';
import { pager } from './pager.ts';
import { facts, figure, fold, nothingHere, panel, row, sheet } from './panel.ts';
import { press } from './press.ts';
import { shares } from './shares.ts';
import { badge, roleBadge, shortId, stage } from './signs.ts';
import { num, table } from './table.ts';
import { topology } from './topology.ts';

const LANGUAGES = { de: 'Deutsch', en: 'Englisch' };

const SETTINGS: FieldSpecs = {
  title: { label: 'Titel der Startseite', type: 'text', max: 70, wide: true },
  language: { label: 'Sprache der Vorschau', type: 'list', options: LANGUAGES },
  length: { label: 'Beschreibung', type: 'number', unit: 'Zeichen', min: 50, max: 320 },
  from: { label: 'Sichern ab', type: 'number', display: 'time' },
  key: { label: 'Neuer Schlüssel', type: 'secret' },
  found: { label: 'Öffentliche Profile dürfen gefunden werden', type: 'boolean' },
};

const settings = { title: 'Tivora · Gespräche zu jeder Seite', language: 'de', length: 160, from: 150, found: true };

const PROBES = [
  { name: 'Chat-Server', state: badge('Erfolgreiche Dienstprobe', 'online'), time: '142 ms' },
  { name: 'Ostrilo Quellmark', state: badge('Langsame Dienstprobe', 'attention'), time: '3.412 ms' },
  { name: 'Konto-Service', state: badge('Dienstprobe fehlgeschlagen', 'blocked'), time: '' },
];

const TIMES = [184, 142, 467, 167, 211].map((value, index) => ({ at: 1_787_400_000 + index * 300, value }));
const MEDIA = [
  { kind: 'Fotos', bytes: 18_400 },
  { kind: 'Videos', bytes: 11_200 },
];

const edit = (page: Page) =>
  openEdit(page, {
    heading: 'Konto verwalten · aylin.demir',
    intro: () => html`<p class="note">aylin.demir@elbpost.example</p>`,
    send: 'Änderungen speichern',
    fields: () =>
      html`${pick({ name: 'language', label: 'Sprache', options: LANGUAGES, value: 'de' })}${tick({ name: 'blocked', label: 'Konto sperren' })}`,
    submit: () => page.refresh(),
    leave: 'Schließen',
  });

const ask = (page: Page) =>
  openQuestion(page, {
    heading: 'Stand löschen?',
    text: 'Er ist danach nicht mehr da.',
    send: 'Löschen',
    submit: () => page.refresh(),
  });

const read = (page: Page) =>
  openReading(page, {
    heading: 'Stand · 51d07ac4',
    load: async () => settings,
    body: ({ title }) => html`<p class="quoted">${title}</p>`,
  });

export const open: Open = (page) => {
  const filter = { search: 'werbung', filter: 'blocked', category: 'all', offset: 50 };
  const form = inlineForm(page, {
    fields: (now: typeof settings) => fields(SETTINGS, now),
    submit: async (data) => Object.assign(settings, valuesIn(SETTINGS, data)),
    saved: 'Gespeichert.',
  });
  const button = (words: string, work: () => unknown, look = 'line') =>
    html`<button type="button" class="btn ${look} small" @click=${press(page, work)}>${words}</button>`;
  return view({
    draw: () => html`
      ${filters({
        search: { label: 'Suche', placeholder: 'Nutzername, E-Mail oder ID' },
        choices: [
          { name: 'filter', label: 'Anzeigen', options: { all: 'Alle', online: 'Online', blocked: 'Gesperrt' } },
          { name: 'category', label: 'Kategorie', options: { all: 'Alle Kategorien', spam: 'Werbung' }, list: true },
        ],
        values: filter,
        note: '3 Einträge',
        change(values) {
          Object.assign(filter, values, { offset: 0 });
          page.redraw();
        },
      })}
      ${panel(
        { title: 'Serverproben', detail: 'Letzte verfügbare Messung' },
        table(
          ['Dienst', 'Aktuelle Probe', num('Antwortzeit')],
          PROBES.map(({ name, state, time }, at) => ({ key: name, cells: [name, state, time], chosen: at === 1 })),
          { look: 'edge' },
        ),
      )}
      ${sheet(
        row(
          figure({ label: 'Clients online', value: 318, note: 'Letzte 60 Sekunden' }),
          figure({ label: 'Datenbank', value: '250 ms', note: 'Übersichtsabfragen', health: 'attention' }),
          figure({ label: 'Medien', value: undefined, note: 'Nicht gemeldet' }),
        ),
        row(
          panel({ title: 'Datenbanken', detail: '12 Stände' }, html`<p class="note">Letzte Sicherung: heute</p>`),
          panel({ title: 'Einrichtung', health: 'attention' }, html`<p class="note">Nicht vollständig auslesbar</p>`),
          panel({ title: 'Projekt', health: 'critical' }, html`<p class="note">Prüfsumme nicht bestätigt</p>`),
        ),
        row(
          panel(
            { title: 'Store-Paket' },
            facts([
              ['Version', '0.38.16'],
              ['Größe', '1.50 MiB'],
              ['Kennung', shortId('3d7f0b2a9c5e41868e1a4f6d0b93c725')],
              ['Geprüft', undefined],
            ]),
            fold('earlier', 'Frühere Einreichungsunterlagen', nothingHere('Keine früheren Unterlagen.')),
          ),
          panel(
            { title: 'Sicherung' },
            gauge('Bestätigter lokaler Fortschritt', '64 %', { value: 64 }),
            gauge('Wartet auf den Serverarbeiter', ''),
            gauge('Analysen heute', '46 von 50', { value: 46, most: 50, high: 0.8 }),
          ),
        ),
        row(
          panel(
            { title: 'Konten' },
            html`<p>${roleBadge('owner')} · ${roleBadge('user')} · ${stage({ level: 12, points: 29480, color: '#8658bb' })}</p>`,
            days([0, 2, 1, 0, 0, 3, 5, 1, 0].map((count, at) => ({ day: `${at + 1}.8.`, count }))),
          ),
          panel({ title: 'SEO & Sichtbarkeit' }, form(settings)),
        ),
      )}
      ${sheet(
        row(
          panel({ title: 'Antwortzeiten' }, lineChart(TIMES)),
          panel({ title: 'Fehlgeschlagene Proben' }, lineChart([], { error: true })),
          panel({ title: 'Medien-Speicher' }, shares(MEDIA)),
        ),
        row(
          panel({ title: 'Abhängigkeiten' }, topology({}, { press: () => page.redraw() })),
          panel(
            { title: 'Community · Inhalte' },
            ranks([
              { label: 'Beiträge', value: 38_204 },
              { label: 'Videos', value: 1203 },
            ]),
          ),
        ),
      )}
      ${panel(
        { title: 'Wiederherstellungspunkte' },
        html`<p class="quoted">Sonnenaufgang am Falkengrat. Oben liegt noch ein Baum quer.</p>
        <div class="rows"><div class="entry"><b>Anmeldung in vier Sprachen</b><small>stand-51d07ac4 · 21.08.2026, 18:55</small>${button(
          'Ansehen',
          () => read(page),
          'quiet',
        )}${button('Bearbeiten', () => edit(page))}${button('Löschen', () => ask(page), 'bad')}</div></div>`,
      )}
      ${pager(
        filter.offset,
        true,
        50,
        (offset) => {
          filter.offset = offset;
          page.redraw();
        },
        'Ältere Einträge liegen im Archiv.',
      )}`,
  });
};
