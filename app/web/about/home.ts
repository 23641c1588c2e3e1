// The home page: what Tivora is, in the guide's words, and the ways to app, account and guide.
import { accountPage, pageAddress } from '../../shared/site-pages.ts';
import { GUIDE } from '../../shared/support/guide/guide.ts';
import { inEachLanguage } from '../../shared/texts/language.ts';
import type { AboutRow, AboutWords, InAll } from './about-words.ts';
import { GET_THE_APP } from './get-the-app.ts';

const HOW: InAll = { de: 'So geht es', en: 'How it works', es: 'Cómo se hace', fr: 'Comment faire' };

const fromGuide = (wanted: string): AboutRow[] =>
  GUIDE.filter(({ id }) => id === wanted).map((section) => ({
    ...inEachLanguage((language) => [section[language].title, section[language].lead] as const),
    way: { text: HOW, to: (language) => `${pageAddress('ANLEITUNG', language)}#${wanted}` },
  }));

export const HOME: AboutWords = {
  page: 'index',
  title: {
    de: 'Gespräche zu jeder Seite',
    en: 'A chat on every page',
    es: 'Un chat en cada página',
    fr: 'Un chat sur chaque page',
  },
  lead: {
    de: 'Tivora zeigt dir, wer gerade dieselbe Webseite liest wie du. Ihr könnt dort miteinander reden.',
    en: 'Tivora shows you who is reading the same website as you. You can talk to each other there.',
    es: 'Tivora te muestra quién está leyendo el mismo sitio web que tú. Allí podéis hablar.',
    fr: 'Tivora te montre qui lit le même site que toi. Vous pouvez vous y parler.',
  },
  parts: [
    {
      id: 'los',
      title: { de: 'So geht es los', en: 'How to begin', es: 'Cómo empezar', fr: 'Pour commencer' },
      rows: [
        GET_THE_APP,
        {
          de: ['Ein Konto anlegen', 'Damit schreibst du Beiträge, findest Freunde und führst private Gespräche.'],
          en: ['Create an account', 'With it you write posts, find friends and have private conversations.'],
          es: ['Crea una cuenta', 'Con ella publicas, encuentras amigos y mantienes conversaciones privadas.'],
          fr: ['Crée un compte', 'Avec lui, tu publies, trouves des amis et mènes des conversations privées.'],
          way: {
            text: { de: 'Zum Konto', en: 'To the account', es: 'Ir a la cuenta', fr: 'Vers le compte' },
            to: accountPage,
          },
        },
        {
          de: ['In der Anleitung blättern', 'Sie zeigt jeden Schritt, auch mit Bildern.'],
          en: ['Leaf through the guide', 'It shows each step, with pictures, too.'],
          es: ['Hojea la guía', 'Muestra cada paso, también con imágenes.'],
          fr: ['Feuillette le guide', 'Il montre chaque étape, aussi en images.'],
          way: {
            text: { de: 'Zur Anleitung', en: 'To the guide', es: 'Ir a la guía', fr: 'Vers le guide' },
            to: (language) => pageAddress('ANLEITUNG', language),
          },
        },
      ],
    },
    {
      id: 'was',
      title: { de: 'Was dich erwartet', en: 'What to expect', es: 'Qué te espera', fr: 'Ce qui t’attend' },
      rows: ['chat', 'second-layer', 'profile', 'browser'].flatMap(fromGuide),
    },
  ],
};
