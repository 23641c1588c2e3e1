// Every part of the kit in all its states: for its pictures and tests, and for who looks for a part.
import { html, render, type TemplateResult } from 'lit-html';
import { nameCard } from '../kit/name-card.ts';
import { menuRows, openMenu } from '../kit/options-menu.ts';
import { crew, person } from '../kit/person.ts';
import { empty, failed, loading } from '../kit/states.ts';
import { dayOf, fullTime, timeTag, when } from '../kit/time.ts';
import { showTooltips } from '../kit/tooltips.ts';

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

const PARTS: Readonly<Record<string, () => TemplateResult>> = {
  Menschen: () => html`<div class="row">
      ${person({ name: 'Aylin Demir' })} ${person({ name: 'Kerstin Vogt', online: true })} ${person({ name: 'Mira' }, 's')}
      ${person({ name: 'Jonas Brandt', online: true }, 'l')} ${crew('group')} ${crew('chat', 's')}
    </div>
    <div class="row">${Array.from({ length: 9 }, (_, id) => person({ name: 'Gast', guest: `g:${id}abc` }))}
      ${person({ name: 'Gast', guest: 'g:0abc' }, 's')}${person({ name: 'Gast', guest: 'g:0abc', online: true }, 'l')}</div>`,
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
      draw(html`<header>${person({ name: 'Gast 212', guest: 'g:212' }, 'l')}<div><b>Gast 212</b><small>Gast · kein öffentliches Kontoprofil</small></div></header>
        <div class="menu">${menuRows([{ label: 'Blockieren', sign: 'block', run: nothing }], nothing)}</div>`),
    );
    return html`<button id="name" type="button" class="who-is" aria-haspopup="dialog" title="Kontaktmöglichkeiten"
      @click=${card.pin} @pointerenter=${card.rest} @pointerleave=${card.leave}>Gast 212</button>`;
  },
  'Lädt, leer, misslungen': () => html`${loading()}
    ${empty({ sign: 'hello', heading: 'Noch keine Beiträge', text: 'Was du hier schreibst, sehen alle auf dieser Seite.', action: html`<button type="button" class="btn soft">Beitrag schreiben</button>` })}
    ${failed('Die Beiträge konnten nicht geladen werden.', nothing)}`,
};

render(
  html`<main class="gallery">${Object.entries(PARTS).map(([name, part]) => html`<section><h2>${name}</h2>${part()}</section>`)}</main>`,
  document.body,
);
showTooltips();
