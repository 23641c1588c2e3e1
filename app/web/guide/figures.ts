// What a step speaks of, as it looks in the app: the buttons that it names, and for some the place where they are.

import { SIGNS } from '../../page/kit/label.ts';
import { escaped } from '../../shared/escaped.ts';
import { type Part, partsOf } from '../../shared/support/guide/words.ts';
import type { Language } from '../../shared/texts/language.ts';
import { sign } from '../markup.ts';

/** Buttons that are only a sign in the app, or have one beside their words. */
const DRAWN: Readonly<Record<string, string>> = {
  Einstellungen: 'gear',
  'Chat-Einstellungen': 'gear',
  'Unsichtbar machen': 'eye',
  'Seite dauerhaft ausblenden': 'eyeoff',
  'In einem eigenen Fenster öffnen': 'ext',
  'Im Browser öffnen': 'ext',
  '↙ In die App': 'dockin',
  Stummschalten: 'mute',
  Sprachnachricht: 'mic',
  'Datei hinzufügen': 'clip',
  'Persönlicher Chat': 'chat',
  'Gruppe erstellen': 'group',
  'Alle Chats': 'chat',
  Mitglieder: 'group',
  Merken: 'mark',
  Standard: 'reset',
  'Link kopieren': 'link',
  'Öffentlich teilen …': 'share',
  'Inhalt melden': 'flag',
  Blockieren: 'block',
  'Eigene Nachricht löschen': 'trash',
  'Eigenen Beitrag löschen': 'trash',
  'Anmeldung & Sicherheit': 'lock',
  'Verifizierte Mitgliedschaft': 'seal',
  Öffentlich: 'globe',
  Freunde: 'group',
  'Nur ich': 'lock',
  '◉ Mein Profil': 'person',
  '✦ Feedback melden': 'feedback',
};
const MOST = 3;

function button({ text, german = '' }: Part): string {
  const name = DRAWN[german] ?? SIGNS[german.slice(0, 1)] ?? SIGNS[german.slice(-1)];
  return `<span class="btn line">${name ? sign(name, 's') : ''}${escaped(text)}</span>`;
}

/** A row of the app's list of pages. */
function rowWith(point?: string): string {
  const signs = ['layer', 'chat', 'eye', 'more'].map(
    (name) => `<i class="${name === point ? 'point' : ''}">${sign(name)}</i>`,
  );
  return `<div class="page-row"><span class="mark placed">E</span><span><b>example.com</b><small>example.com/page</small></span><span>${signs.join('')}</span></div>`;
}

const PLACES: Readonly<Record<string, readonly (string | undefined)[]>> = {
  'seiten-verstecken': [rowWith(), rowWith('eye')],
  'second-layer': [rowWith('layer')],
};

export function figureFor(section: string, step: number, text: string, language: Language): string {
  const place = PLACES[section]?.[step];
  if (place) return place;
  return partsOf(text, language)
    .filter(({ names }) => names)
    .slice(0, MOST)
    .map(button)
    .join('');
}
