// Every part of the kit in all its states: for its pictures and tests, and for anyone who looks for a part.
import { html, render, type TemplateResult } from 'lit-html';
import { card } from '../kit/card.ts';
import { choices } from '../kit/choices.ts';
import { codeField } from '../kit/code-field.ts';
import { countryField } from '../kit/country-field.ts';
import { openConfirm, openForm } from '../kit/form.ts';
import { icon } from '../kit/icon.ts';
import { nameCard } from '../kit/name-card.ts';
import { menuRows, openMenu } from '../kit/options-menu.ts';
import { createPagedList } from '../kit/paged-list.ts';
import { passwordField } from '../kit/password-field.ts';
import { crew, person } from '../kit/person.ts';
import { measureScrollbar } from '../kit/scrollbar.ts';
import { starField, stars } from '../kit/stars.ts';
import { empty, failed, loading } from '../kit/states.ts';
import { statusLine } from '../kit/status.ts';
import { dayOf, fullTime, timeTag, when } from '../kit/time.ts';
import { toast } from '../kit/toast.ts';
import { showTooltips } from '../kit/tooltips.ts';
import { conversation, settle } from './conversation.ts';

const NOW = Date.now();
const DAY = 86_400_000;
const nothing = () => {};
const ENTRIES = [
  { label: 'Favorit speichern', sign: 'star', run: nothing },
  { label: 'Im Browser öffnen', sign: 'ext', disabled: true, run: nothing },
  { label: 'Bilder zeigen', checked: true, run: nothing },
  { label: 'Ton abspielen', checked: false, run: nothing },
  'line',
  { label: 'Beitrag löschen', sign: 'trash', danger: true, run: nothing },
] as const;

const chosen: Record<string, string> = { lines: 'all', pills: 'all', modes: 'chat' };
const row = (look: 'lines' | 'pills' | 'modes', options: readonly (readonly [string, string, number?])[]) =>
  choices({
    look,
    label: look,
    options: options.map(([value, label, note]) => ({ value, label, ...(note ? { note } : {}) })),
    chosen: chosen[look] ?? '',
    choose(value) {
      chosen[look] = value;
      draw();
    },
  });

const posts = createPagedList({
  load: async (offset) => ({ items: [offset + 1, offset + 2], more: offset < 4 }),
  key: String,
  row: (post) => html`Beitrag ${post}`,
  nothing: () => empty({ heading: 'Keine Beiträge' }),
  redraw: () => draw(),
  signal: new AbortController().signal,
});

const form = () =>
  openForm({
    heading: 'Beitrag schreiben',
    send: 'Veröffentlichen',
    fields: () => html`<label class="field"><span>Titel</span><input name="title" class="input" required></label>
      <label class="field"><span>Text</span><textarea name="text" class="input" rows="3"></textarea></label>`,
    more: ({ close }) => html`<button type="button" class="btn quiet out" @click=${close}>Abbrechen</button>`,
    submit: async (data) => ({ ok: data.get('title') !== 'Nein', error: 'So darf er nicht heißen.', field: 'title' }),
  });
const question = () =>
  openConfirm({
    heading: 'Beitrag löschen?',
    text: 'Seine Kommentare gehen mit.',
    send: 'Löschen',
    submit: async () => ({ ok: true }),
  });

const PARTS: Readonly<Record<string, () => TemplateResult>> = {
  Menschen: () => html`<div class="row">
      ${person({ name: 'Aylin Demir' })} ${person({ name: 'Kerstin Vogt', online: true })} ${person({ name: 'Mira' }, 's')}
      ${person({ name: 'Jonas Brandt', online: true }, 'l')} ${crew('group')} ${crew('chat', 's')}
    </div>
    <div class="row">${Array.from({ length: 9 }, (_, id) => person({ name: 'Gast', guest: `g:${id}abc` }))}
      ${person({ name: 'Gast', guest: 'g:0abc' }, 's')}${person({ name: 'Gast', guest: 'g:0abc', online: true }, 'l')}</div>`,
  Gespräch: conversation,
  Zeit: () =>
    html`${[0, DAY, 3 * DAY, 400 * DAY].map(
      (ago) =>
        html`<p>${timeTag(NOW - ago)} · ${dayOf(NOW - ago)} <span class="muted">${fullTime(NOW - ago)}</span></p>`,
    )}<p hidden>${when(NOW)}</p>`,
  Menü: () => html`<div class="menu">${menuRows(ENTRIES, nothing)}</div>
    <p class="row"><button id="menu" type="button" class="btn line" aria-haspopup="menu"
      @click=${(event: Event) => openMenu(event.currentTarget as HTMLElement, ENTRIES)}>Menü öffnen</button></p>`,
  Namenskarte: () => {
    const card = nameCard('Gast 212', ({ draw }) =>
      draw(html`<div class="who">${person({ name: 'Gast 212', guest: 'g:212' }, 'l')}<div><b>Gast 212</b><small>Gast · kein öffentliches Kontoprofil</small></div></div>
        <div class="menu">${menuRows([{ label: 'Blockieren', sign: 'block', run: nothing }], nothing)}</div>`),
    );
    return html`<button id="name" type="button" class="who-is" aria-haspopup="dialog" title="Kontaktmöglichkeiten"
      @click=${card.pin} @pointerenter=${card.rest} @pointerleave=${card.leave}>Gast 212</button>`;
  },
  'Lädt, leer, misslungen': () => html`${loading()}
    ${empty({ sign: 'hello', heading: 'Noch keine Beiträge', text: 'Was du hier schreibst, sehen alle auf dieser Seite.', action: html`<button type="button" class="btn soft">Beitrag schreiben</button>` })}
    ${failed('Die Beiträge konnten nicht geladen werden.', nothing)}`,
  Auswahl: () => html`<div class="row">${row('lines', [
    ['all', 'Unterhaltungen'],
    ['new', 'Einladungen', 3],
  ])}</div>
    <div class="row">${row('pills', [
      ['all', 'Alle'],
      ['unread', 'Ungelesen'],
      ['groups', 'Gruppen'],
    ])}</div>
    <div class="row">${row('modes', [
      ['site', 'Webseite'],
      ['chat', 'Chat'],
      ['both', 'Beides'],
    ])}</div>`,
  'Seitenweise Liste': () => posts.draw(),
  Beitrag: () =>
    html`${card({
      face: person({ name: 'Jonas Brandt' }, 's'),
      name: 'Jonas Brandt',
      at: NOW - DAY,
      title: 'Zwei Stunden reichen nicht',
      quote: 'Für den Gratweg solltest du etwa zwei Stunden einplanen.',
      body: 'Mit Pausen an den drei Aussichten waren es bei uns eher drei. Mit Kindern lieber den halben Tag.',
      foot: html`${stars(4.7)}<span>4,7 / 5 · 9 Bewertungen</span><button type="button">14 Kommentare</button><button type="button">Merken</button>`,
    })}`,
  Sterne: () => html`<div class="row">${stars()}${stars(2.5)}${stars(5)}</div>
    ${starField({ name: 'help', label: 'Hilfreich', value: 3, names: ['Schwach', 'Ausbaufähig', 'Solide', 'Gut', 'Ausgezeichnet'] })}`,
  'Sechs Ziffern': () => codeField({ name: 'code', label: 'Code aus deiner E-Mail' }),
  Felder: () => html`<label class="field"><span>Dein Anzeigename</span><input class="input" value="Mira Wolff"></label>
    <label class="field"><span>Falsch</span><input class="input" aria-invalid="true" value="hoehenweg"></label>
    <label class="field"><span>Gesperrt</span><input class="input" disabled value="mira.w"></label>
    <label class="field"><span>Fest</span><input class="input" readonly value="Wolff"></label>
    ${passwordField({ name: 'password', label: 'Passwort', autocomplete: 'off' })}
    ${countryField({ name: 'country', label: 'Land', value: 'Deutschland' })}
    <label class="field"><span>Auswahl</span><span class="pick wide"><select><option>Neueste zuerst</option></select>${icon('open', 's')}</span></label>
    <div class="row"><label class="check"><input type="checkbox" checked><span>An</span></label>
      <label class="check"><input type="checkbox"><span>Aus</span></label>
      <button type="button" class="switch" role="switch" aria-checked="true" aria-label="An"></button>
      <button type="button" class="switch" role="switch" aria-checked="false" aria-label="Aus"></button></div>`,
  Knöpfe: () => html`<div class="row">${['main', 'soft', 'line', 'quiet', 'bad'].map(
    (look) => html`<button type="button" class="btn ${look}">Speichern</button>`,
  )}<button type="button" class="btn icon" title="Teilen" aria-label="Teilen">${icon('share')}</button>
    <button type="button" class="btn main" disabled>Gesperrt</button></div>
    <div class="row"><button type="button" class="btn line is-hover">Zeiger darüber</button>
    <button type="button" class="btn quiet is-press">Gedrückt</button>
    <button type="button" class="btn main is-focus">Im Fokus</button></div>`,
  Meldungen: () => html`${statusLine({ text: 'Einstellungen gespeichert.' })}${statusLine({
    text: 'Der Chat ist gerade nicht erreichbar.',
    tone: 'bad',
    action: html`<button type="button" class="btn small line">Erneut verbinden</button>`,
  })}
    <div class="row"><button id="toast-bad" type="button" class="btn line" @click=${() => toast('Das hat nicht geklappt.', { tone: 'bad' })}>Fehler</button>
    <button id="toast-undo" type="button" class="btn line" @click=${() => toast('Gast 212 ist blockiert.', { action: { label: 'Rückgängig', run: nothing } })}>Mit Knopf</button></div>`,
  Dialoge: () => html`<div class="row"><button id="form" type="button" class="btn line" @click=${form}>Formular</button>
    <button id="question" type="button" class="btn line" @click=${question}>Rückfrage</button></div>`,
};

const page = document.createElement('main');
page.className = 'gallery';
document.body.append(page);
function draw(): void {
  render(
    html`<h1 class="sr">Die Teile von Tivora</h1>${Object.entries(PARTS).map(([name, part]) => html`<section><h2>${name}</h2>${part()}</section>`)}`,
    page,
  );
  settle();
}
measureScrollbar();
draw();
void posts.reload();
showTooltips();
