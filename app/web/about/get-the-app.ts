// The first step of every newcomer, on the home page and where an invitation arrives.
import { pageAddress } from '../../shared/site-pages.ts';
import type { AboutRow } from './about-words.ts';

export const GET_THE_APP: AboutRow = {
  de: ['Die App holen', 'Sie läuft unter Windows und kostet nichts.'],
  en: ['Get the app', 'It runs on Windows and costs nothing.'],
  es: ['Consigue la app', 'Funciona en Windows y no cuesta nada.'],
  fr: ['Prends l’app', 'Elle fonctionne sous Windows et ne coûte rien.'],
  way: {
    text: {
      de: 'Zu den Downloads',
      en: 'To the downloads',
      es: 'Ir a las descargas',
      fr: 'Vers les téléchargements',
    },
    to: (language) => pageAddress('downloads', language),
    main: true,
  },
};
