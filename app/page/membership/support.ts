// The words with which Tivora asks for support, and the way to the page about it. They are short enough to stand here in
// all languages: the page that shows them may have no catalogue.
import { render } from 'lit-html';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { label } from '../kit/label.ts';
import { previewBase } from '../preview-base.ts';

const TEXTS = {
  de: {
    lang: 'de',
    path: '/unterstuetzen.html',
    button: 'Tivora unterstützen ↗',
    once: 'Einmalig beitragen ↗',
    title: 'Hilf uns, Tivora unabhängig zu halten',
    text: 'Entwicklung, Server und der sichere Betrieb kosten Geld. Mit einer verifizierten Mitgliedschaft trägst du diese Kosten mit und hilfst uns, Tivora in unabhängiger Hand zu halten. Wir wollen ein offenes Internet, in dem Menschen ihre Gespräche selbst gestalten.',
    monthly: ' / Monat',
    privacy: 'Die Grundfunktionen bleiben kostenlos. Deine Ausweisdaten bleiben privat.',
    contribution: 'Du kannst Tivora auch mit einem freiwilligen einmaligen Beitrag unterstützen.',
    error: 'Die Unterstützungsseite konnte nicht geöffnet werden.',
  },
  en: {
    lang: 'en',
    path: '/unterstuetzen.en.html',
    button: 'Support Tivora ↗',
    once: 'Make a one-time contribution ↗',
    title: 'Help us keep Tivora independent',
    text: 'Development, servers and safe operation cost money. With a verified membership you share these costs and help us keep Tivora in independent hands. We want an open internet in which people shape their own conversations.',
    monthly: ' / month',
    privacy: 'The basic functions stay free. Your identity documents stay private.',
    contribution: 'You can also support Tivora with a voluntary one-time contribution.',
    error: 'The support page could not be opened.',
  },
  es: {
    lang: 'es',
    path: '/unterstuetzen.es.html',
    button: 'Apoyar a Tivora ↗',
    once: 'Hacer una aportación puntual ↗',
    title: 'Ayúdanos a mantener Tivora independiente',
    text: 'El desarrollo, los servidores y un funcionamiento seguro cuestan dinero. Con una membresía verificada compartes estos costes y nos ayudas a mantener Tivora en manos independientes. Queremos un internet abierto en el que las personas den forma a sus propias conversaciones.',
    monthly: ' / mes',
    privacy:
      'Las funciones básicas siguen siendo gratuitas. Los datos de tu documento de identidad siguen siendo privados.',
    contribution: 'También puedes apoyar a Tivora con una aportación puntual y voluntaria.',
    error: 'No se pudo abrir la página de apoyo.',
  },
  fr: {
    lang: 'fr',
    path: '/unterstuetzen.fr.html',
    button: 'Soutenir Tivora ↗',
    once: 'Faire une contribution ponctuelle ↗',
    title: 'Aide-nous à garder Tivora indépendant',
    text: 'Le développement, les serveurs et une exploitation sûre coûtent de l’argent. Avec une adhésion vérifiée, tu partages ces coûts et tu nous aides à garder Tivora entre des mains indépendantes. Nous voulons un internet ouvert où les gens façonnent eux-mêmes leurs conversations.',
    monthly: ' / mois',
    privacy: 'Les fonctions de base restent gratuites. Les données de ta pièce d’identité restent privées.',
    contribution: 'Tu peux aussi soutenir Tivora par une contribution ponctuelle et volontaire.',
    error: 'La page de soutien n’a pas pu être ouverte.',
  },
} as const;

export function supportTexts(language = document.documentElement.lang) {
  const short = language.split('-')[0]?.toLowerCase() ?? '';
  return Object.hasOwn(TEXTS, short) ? TEXTS[short as keyof typeof TEXTS] : TEXTS.de;
}

export interface SupportOptions {
  readonly oneTime?: boolean;
  reportError?(text: string): void;
}

/** A button, or a link on a page that is only being looked at. `open` leads outside the app. */
export function supportAction(
  open: (address: string) => Promise<{ readonly ok: boolean } | undefined>,
  { oneTime = false, reportError }: SupportOptions = {},
): HTMLElement {
  const { path, button, once, error } = supportTexts();
  const fragment = oneTime ? '#freiwillig' : '';
  const base = previewBase();
  const action = document.createElement(base ? 'a' : 'button');
  action.className = 'btn line';
  render(label(oneTime ? once : button), action);
  if (action instanceof HTMLAnchorElement) {
    action.href = `${location.origin}${base}${path.slice(1)}${fragment}`;
    action.target = '_blank';
    action.rel = 'noopener noreferrer';
    return action;
  }
  action.type = 'button';
  action.addEventListener('click', async () => {
    action.disabled = true;
    const opened = await open(`https://${PRODUCT_HOST}${path}${fragment}`).catch(() => undefined);
    action.disabled = false;
    if (!opened?.ok) reportError?.(error);
  });
  return action;
}
