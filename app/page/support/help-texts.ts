// The help's own texts: it answers in the language that its reader chose for answers, whatever the page around it speaks.
import { catalogue } from '../../shared/texts/catalog.ts';
import { type Language, translate } from '../../shared/texts/language.ts';
import type { Text } from '../../shared/texts/sources.ts';

const HELP_TEXTS = {
  title: 'TVR-KI',
  about: 'Fragen zu Tivora, Schritt für Schritt',
  greeting: 'Hallo {name}!',
  hello: 'Was möchtest du mit Tivora machen? Ich erkläre dir die Funktionen Schritt für Schritt.',
  send: 'Frage senden',
  placeholder: 'Deine Frage zu Tivora …',
  close: 'Schließen',
  busy: 'Ich schaue in der Produktanleitung nach …',
  docs: 'Passende Anleitung',
  privacy:
    'Beim Senden gehen deine Frage und passende öffentliche Hilfetexte an OpenAI. Bitte keine Passwörter oder privaten Inhalte eingeben.',
  error: 'Die Hilfe ist gerade nicht erreichbar. Bitte versuche es erneut.',
  ai: 'KI-Antwort',
  guide: 'Aus der Anleitung',
  language: 'Antwortsprache',
  next: 'Nächste Seite',
  gone: 'Die Quellen lassen sich nicht mehr bestätigen. Zitate und Links wurden entfernt.',
  speak: 'Frage einsprechen',
  stop: 'Aufnahme stoppen',
  transcribing: 'Deine Aufnahme wird in Text umgewandelt …',
  ready: 'Text erkannt. Du kannst ihn bearbeiten und dann senden.',
  noMicrophone: 'Mikrofon nicht verfügbar. Prüfe die Freigabe oder tippe deine Frage.',
  noVoice: 'Spracheingabe ist derzeit nicht eingerichtet.',
  recordingPrivacy:
    'Eine Aufnahme startet nur nach deinem Klick. Nach dem Stoppen geht sie zur Texterkennung an OpenAI; sie wird bei Tivora nicht gespeichert.',
} satisfies Readonly<Record<string, Text>>;

export type HelpText = keyof typeof HELP_TEXTS;

export const helpText = (name: HelpText, language: Language): string =>
  translate(HELP_TEXTS[name], language, catalogue);

/** What the server says, in that language: it comes in German, unless the server knew better. */
export const serverText = (text: string, language: Language): string => translate(text, language, catalogue);
