// What operators read about how messages reach people.
import type { OperatorMessagesOverview } from '../../../app/shared/console/messages-actions.ts';
import type { WordsIn } from '../../../app/shared/support/service-messages.ts';
import { LANGUAGES } from '../../../app/shared/texts/language.ts';

export const SEMANTICS: OperatorMessagesOverview['semantics'] = {
  draft: 'Ein Entwurf bleibt hier. Erst die Bestätigung in der Vorschau stellt ihn bereit.',
  offline: 'Wer offline ist, sieht die Meldung bei der Rückkehr, solange sie gilt.',
  offered: 'Angeboten: Die Meldung ging an so viele Konten und Sitzungen von Gästen, die nach Meldungen gefragt haben.',
  shown: 'Anzeige bestätigt: So viele Apps oder Seiten haben gemeldet, dass sie die Meldung zeigen.',
  acknowledged:
    'Bestätigt / geschlossen: So viele haben sie bestätigt und sehen sie nicht wieder. „Davon geschlossen“ zählt, wer dabei die angebotene Aktion nicht angeklickt hat.',
  privacy: 'Gezählt wird jedes Konto einmal. Wer eine Meldung gesehen oder bestätigt hat, steht hier nicht.',
};

export const COVERAGE_NOTE =
  'Gezählt werden Apps, die sich in der letzten Minute gemeldet haben. Eine Meldung an Apps ohne Versionsangabe kommt nicht an.';

export const PAUSED_NOTE =
  'Solange der Inhaber Betriebsmeldungen insgesamt ausgeschaltet hat, erscheint diese Meldung nirgends.';

const NAMES = { de: 'Deutsch', en: 'Englisch', es: 'Spanisch', fr: 'Französisch' };
const inList = new Intl.ListFormat('de');

export function noticeFor(texts: WordsIn): string {
  const missing = LANGUAGES.filter((language) => !texts[language]).map((language) => NAMES[language]);
  if (missing.length === 0) return 'Alle vier Sprachen haben ihren eigenen Text.';
  const verb = missing.length === 1 ? 'fehlt' : 'fehlen';
  return `${inList.format(missing)} ${verb}: Dort erscheint der deutsche Text mit dem Hinweis auf seine Sprache.`;
}
