// What app, extension and server keep of people, for how long, and who sees it. Anyone who stores something new, or
// keeps something longer, says so here.
import type { AboutWords } from './about-words.ts';
import { ELSE, THE_END } from './privacy-besides.ts';
import { OF_MEMBERS } from './privacy-of-members.ts';
import { IN_APP, IN_BROWSER } from './privacy-on-device.ts';
import { IN_PUBLIC } from './privacy-on-server.ts';

export const PRIVACY: AboutWords = {
  page: 'datenschutz',
  title: { de: 'Datenschutz', en: 'Privacy', es: 'Privacidad', fr: 'Confidentialité' },
  lead: {
    de: 'Tivora bringt Menschen zusammen, die dieselbe öffentliche Webseite lesen. Hier steht, was App, Erweiterung und dieser Server dafür behalten, wie lange, und wer es sieht.',
    en: 'Tivora brings people together who read the same public website. This page says what the app, the extension and this server keep for that, for how long, and who sees it.',
    es: 'Tivora reúne a quienes leen el mismo sitio público. Aquí lees qué guardan para ello la app, la extensión y este servidor, cuánto tiempo y quién lo ve.',
    fr: 'Tivora réunit les gens qui lisent le même site public. Voici ce que l’app, l’extension et ce serveur gardent pour cela, combien de temps, et qui le voit.',
  },
  parts: [IN_PUBLIC, OF_MEMBERS, IN_APP, IN_BROWSER, ELSE, THE_END],
};
