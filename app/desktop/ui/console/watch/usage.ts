// How Tivora is used: only sums, in which no single person can be found.
import { html, nothing, type TemplateResult } from 'lit-html';
import { NONE, number } from '../../../../shared/console/formats.ts';
import type { UsageItem, WebsiteDay } from '../../../../shared/console/watch-actions.ts';
import { wordFor } from '../../../../shared/word-for.ts';
import { ranks } from '../blocks/bars.ts';
import { lineChart } from '../blocks/line-chart.ts';
import { panel } from '../blocks/panel.ts';
import { num, table } from '../blocks/table.ts';
import { type Open, view } from '../page.ts';

const NAMES: Readonly<Record<string, string>> = {
  web: 'Web-App',
  desktop: 'PC-App',
  age: 'Altersgruppen',
  gender: 'Geschlecht',
  tenure: 'Mitgliedsdauer',
  layer: 'Second Layer',
  'website-chat': 'Webseiten-Chat',
  'private-chat': 'Persönliche Chats & Gruppen',
  profile: 'Profil',
  navigation: 'Navigation',
  female: 'Weiblich',
  male: 'Männlich',
  diverse: 'Divers',
  unspecified: 'Keine Angabe',
  under18: 'Unter 18',
  new: 'Unter einem Monat',
  month: '1–11 Monate',
  year: '1–2 Jahre',
  longer: 'Länger',
  home: 'Startseite',
  downloads: 'Downloads',
  help: 'Anleitung',
  view: 'Seitenaufrufe',
  download: 'Downloadklicks',
  active: 'Aktive Lesezeit',
};
const nameOf = (key: string) => wordFor(NAMES, key);
const minutesOf = (seconds: number) => Math.round(seconds / 60);

function app(dimension: string, items: readonly UsageItem[]): TemplateResult {
  const sums = new Map<string, number>();
  for (const { dimension: each, bucket, seconds, suppressed } of items) {
    if (each === dimension) sums.set(bucket, (sums.get(bucket) ?? 0) + (suppressed ? 0 : (seconds ?? 0)));
  }
  const rows = Array.from(sums, ([bucket, seconds]) => {
    const [label, minutes] = [nameOf(bucket), number(minutesOf(seconds))];
    return { label, value: seconds, words: `${minutes} min`, told: `${label} · ${minutes} Minuten` };
  });
  return html`<section><h3>${nameOf(dimension)}</h3>${
    rows.length > 0 ? ranks(rows) : html`<p class="note">Noch keine freiwilligen Meldungen.</p>`
  }</section>`;
}

const MONTHS = ['Monat', 'Bereich', 'Gruppe', num('Meldungen'), num('Aktive Minuten')] as const;
const DAYS = ['Tag', 'Seite', 'Ereignis', num('Anzahl'), num('Aktive Minuten')] as const;

const monthly = (note: string, items: readonly UsageItem[]): TemplateResult =>
  panel(
    { title: 'Freiwillige Nutzungsstatistik', detail: 'Monatliche Summen' },
    html`<p class="note">${note}${items.length > 0 ? ` Die Balken zählen alle Monate seit ${items.at(-1)?.month} zusammen.` : ''}</p>`,
    app('web', items),
    app('desktop', items),
    table(
      MONTHS,
      items.map(({ month, dimension, bucket, suppressed, samples, seconds }) => ({
        key: `${month} ${dimension} ${bucket}`,
        cells: [
          month,
          nameOf(dimension),
          nameOf(bucket),
          suppressed ? html`<span class="muted">Kleine Gruppe ausgeblendet</span>` : number(samples),
          seconds === null ? NONE : number(minutesOf(seconds)),
        ],
      })),
      { empty: 'Noch keine Monatssummen.' },
    ),
  );

function daily(website: readonly WebsiteDay[]): TemplateResult {
  const views = new Map<string, number>();
  for (const { day, event, count } of website) if (event === 'view') views.set(day, (views.get(day) ?? 0) + count);
  // A day's point stands at noon, so that no time zone moves it to another day.
  const points = [...views]
    .sort(([one], [another]) => (one < another ? -1 : 1))
    .map(([day, value]) => ({ at: Date.parse(`${day}T12:00:00Z`) / 1000, value }));
  return panel(
    { title: 'Website · freiwillige Tagesstatistik', detail: 'Letzte 90 Tage' },
    html`<p class="note">Seitenaufrufe sind keine eindeutigen Personen. Keine Konten oder Besucherverläufe.</p>`,
    points.length > 0 ? lineChart(points, { dates: true }) : nothing,
    table(
      DAYS,
      website.map(({ day, page, event, count, seconds }) => ({
        key: `${day} ${page} ${event}`,
        cells: [day, nameOf(page), nameOf(event), number(count), number(minutesOf(seconds))],
      })),
      { empty: 'Noch keine freiwilligen Meldungen.' },
    ),
  );
}

export const open: Open = (page) =>
  view({
    load: () => page.ask('admin-usage', {}),
    draw: ({ note, items, website = [] }) =>
      html`<div class="sheet"><div class="row usage">${monthly(note, items)}${daily(website)}</div></div>`,
  });
