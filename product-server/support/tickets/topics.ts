// What reports are about, by the words in them. Words are beginnings, as `plain-words.ts` leaves them.
import type { Language } from '../../../app/shared/texts/language.ts';

export interface Topic {
  readonly name: string;
  /** People with such a problem can't go on, or lose something. */
  readonly isUrgent?: true;
  readonly words: Readonly<Record<Language, string>>;
  /** What operators can look at first. */
  readonly step?: string;
}

/** The first topic that fits names the ticket. */
export const TOPICS: readonly Topic[] = [
  {
    name: 'Missbrauch oder Datenschutz',
    isUrgent: true,
    words: {
      de: 'gehackt betrug missbrauch datenschutz bedroh phishing',
      en: 'hacked scam abuse privacy threat phishing leak',
      es: 'hacke estafa abuso privacidad amenaza phishing',
      fr: 'pirat arnaque abus confidentialite menace phishing',
    },
    step: 'Betroffene Konten in der Nutzerverwaltung prüfen',
  },
  {
    name: 'Verlorene Inhalte',
    isUrgent: true,
    words: {
      de: 'verlor verschwund verschwind geloscht datenverlust',
      en: 'lost lose losing disappear vanish gone',
      es: 'perdi perdid desaparec',
      fr: 'perdu disparu disparai',
    },
    step: 'Im Löscharchiv nachsehen, ob es dort liegt',
  },
  {
    name: 'Absturz oder Stillstand',
    isUrgent: true,
    words: { de: 'hang', en: 'hang', es: 'cuelga bloquea', fr: 'fige bloque' },
    step: 'Mit demselben System und derselben Version nachstellen',
  },
  {
    name: 'Kein Zugang',
    isUrgent: true,
    words: {
      de: 'anmeld einlogg abmeld ausgesperrt gesperrt passwort bestatigungscode',
      en: 'login signin password locked',
      es: 'contrasena acceder sesion',
      fr: 'connecter identifiant',
    },
    step: 'Das Konto in der Nutzerverwaltung ansehen',
  },
  {
    name: 'Zahlung',
    isUrgent: true,
    words: {
      de: 'abgebucht zahlung bezahl rechnung abbuchung',
      en: 'charged payment paid invoice refund',
      es: 'cobra pago pagad factura',
      fr: 'paiement paye facture debite',
    },
    step: 'Die Buchung unter „Buchhaltung & Belege“ ansehen',
  },
  {
    name: 'Fehler',
    words: {
      de: 'fehler springt falsch doppelt kaputt verrutsch flacker funktionier leer uberlapp verdeckt',
      en: 'bug wrong broken twice jump flicker work empty overlap',
      es: 'error fallo falla mal doble roto salta vacio funciona',
      fr: 'bug faux casse double saute vide marche fonctionne',
    },
  },
  {
    name: 'Langsame Anzeige',
    words: { de: 'langsam ruckel dauert', en: 'slow lag', es: 'lent tarda', fr: 'lent rame' },
  },
];

export const PRAISE: Readonly<Record<Language, string>> = {
  de: 'danke super toll klasse spass grossartig',
  en: 'thank great awesome love nice fun',
  es: 'gracias genial encanta estupend',
  fr: 'merci super genial adore bravo',
};
