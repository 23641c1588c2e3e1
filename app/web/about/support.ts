// How one helps to pay for Tivora: as a member, or once. And how one leaves again.
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { SUPPORT_WAYS, type SupportWay } from '../../shared/console/billing-actions.ts';
import { money } from '../../shared/formats.ts';
import { MEMBERSHIP_PRICE } from '../../shared/membership/memberships.ts';
import { SUPPORT_TEXTS } from '../../shared/membership/support-texts.ts';
import { accountPage } from '../../shared/site-pages.ts';
import { LANGUAGES, type Language } from '../../shared/texts/language.ts';
import type { AboutRow, AboutWords, InAll } from './about-words.ts';

type Texts = (typeof SUPPORT_TEXTS)[Language];

const inAll = <Value>(of: (texts: Texts, language: Language) => Value) =>
  Object.fromEntries(LANGUAGES.map((language) => [language, of(SUPPORT_TEXTS[language], language)])) as InAll<Value>;
/** The text without its arrow: it stands on a button already. */
const plain = (text: string) => text.replace(' ↗', '');

const MEMBERSHIP: InAll = {
  de: 'Verifizierte Mitgliedschaft',
  en: 'Verified membership',
  es: 'Membresía verificada',
  fr: 'Adhésion vérifiée',
};
const ONCE: InAll = { de: 'Einmalig', en: 'Once', es: 'Una sola vez', fr: 'Une seule fois' };

/** A way to contribute once. The server fills in the address, once there is one. */
function way(name: SupportWay): AboutRow {
  const words = inAll(() => [name, ''] as const);
  const text = inAll((texts) => `${plain(texts.once)} · ${name}`);
  return { ...words, onlyKnown: true, known: { name, row: { ...words, way: { text, to: '{address}' } } } };
}

/** The contribution's own words stand there only while there is a way for it. */
const CONTRIBUTION: AboutRow = {
  de: ['Freiwilliger Beitrag', 'Einmalig kannst du Tivora noch nicht unterstützen: Dafür gibt es noch keinen Weg.'],
  en: ['Voluntary contribution', 'You can’t make a one-time contribution yet: there is no way for it so far.'],
  es: ['Aportación voluntaria', 'Todavía no puedes hacer una aportación única: aún no hay ninguna forma de hacerla.'],
  fr: ['Contribution volontaire', 'Il n’est pas encore possible de faire une contribution ponctuelle.'],
  known: {
    name: 'support',
    row: {
      de: [
        'Freiwilliger Beitrag',
        `${SUPPORT_TEXTS.de.contribution} Welche Wege es dafür gerade gibt, steht hier darunter.`,
      ],
      en: [
        'Voluntary contribution',
        `${SUPPORT_TEXTS.en.contribution} The ways available at the moment are listed below.`,
      ],
      es: [
        'Aportación voluntaria',
        `${SUPPORT_TEXTS.es.contribution} Las formas disponibles en este momento aparecen aquí debajo.`,
      ],
      fr: [
        'Contribution volontaire',
        `${SUPPORT_TEXTS.fr.contribution} Les moyens disponibles en ce moment figurent ci-dessous.`,
      ],
    },
  },
};

export const SUPPORT: AboutWords = {
  page: 'unterstuetzen',
  title: inAll(({ title }) => title),
  lead: inAll(({ text }) => text),
  parts: [
    {
      id: 'mitgliedschaft',
      title: MEMBERSHIP,
      rows: [
        {
          ...inAll(
            ({ monthly, privacy }, language) => [money(MEMBERSHIP_PRICE, 'EUR', language) + monthly, privacy] as const,
          ),
          way: {
            text: { de: 'Zum Konto', en: 'To the account', es: 'Ir a la cuenta', fr: 'Vers le compte' },
            to: accountPage,
            main: true,
          },
        },
      ],
    },
    {
      id: 'freiwillig',
      title: ONCE,
      rows: [CONTRIBUTION, ...SUPPORT_WAYS.map(way)],
    },
    {
      id: 'kuendigen',
      title: { de: 'Kündigen', en: 'Cancelling', es: 'Cancelar', fr: 'Résilier' },
      rows: [
        {
          de: [
            'Vertrag beenden',
            'In deinem Konto mit einem Klick, oder hier ohne Anmeldung. Was du bezahlt hast, gilt bis zum Ende des Monats weiter.',
          ],
          en: [
            'End a contract',
            'With one click in your account, or here without signing in. What you have paid for stays valid until the end of that month.',
          ],
          es: [
            'Terminar un contrato',
            'Con un clic en tu cuenta, o aquí sin iniciar sesión. Lo que has pagado sigue siendo válido hasta el final de ese mes.',
          ],
          fr: [
            'Mettre fin à un contrat',
            'D’un clic dans ton compte, ou ici sans te connecter. Ce que tu as payé reste valable jusqu’à la fin du mois en question.',
          ],
          way: {
            text: {
              de: 'Verträge hier kündigen',
              en: 'Cancel contracts here',
              es: 'Cancelar contratos aquí',
              fr: 'Résilier des contrats ici',
            },
            to: (language) => `https://${PRODUCT_HOST}/vertrag-kuendigen.php?lang=${language}`,
          },
        },
      ],
    },
  ],
};
