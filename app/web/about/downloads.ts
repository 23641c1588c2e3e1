// The app's newest version, and the extension for each browser.
import { type BrowserId, names, storeUrl } from '../../shared/browsers/stores.ts';
import { pageAddress } from '../../shared/site-pages.ts';
import type { Language } from '../../shared/texts/language.ts';
import type { AboutRow, AboutWords, InAll } from './about-words.ts';

const STORE: InAll = {
  de: 'Im Store öffnen ↗',
  en: 'Open the store ↗',
  es: 'Abrir la tienda ↗',
  fr: 'Ouvrir la boutique ↗',
};
const HOW: InAll = { de: 'So geht es', en: 'How it works', es: 'Cómo se hace', fr: 'Comment faire' };
const guideAt = (section: string) => (language: Language) => `${pageAddress('ANLEITUNG', language)}#${section}`;

const IN_STORE: InAll = {
  de: 'Sie hält sich von selbst aktuell.',
  en: 'It keeps itself up to date.',
  es: 'Se mantiene al día por sí sola.',
  fr: 'Elle se met à jour toute seule.',
};
const WITH_APP: InAll = {
  de: 'Noch in keinem Store. Der App liegt eine Testkopie bei.',
  en: 'In no store yet. A test copy comes with the app.',
  es: 'Aún no está en ninguna tienda. La app trae una copia de prueba.',
  fr: 'Pas encore en boutique. Une copie de test accompagne l’app.',
};

/** The extension sends people here for its test version. */
const TEST_VERSION: AboutRow = {
  de: ['Testversion', 'Sie liegt der App bei, und jedes Update der App erneuert sie.'],
  en: ['Test version', 'It comes with the app, and every update of the app renews it.'],
  es: ['Versión de prueba', 'Viene con la app, y cada actualización de la app la renueva.'],
  fr: ['Version de test', 'Elle accompagne l’app, et chaque mise à jour de l’app la renouvelle.'],
  way: { text: HOW, to: guideAt('testinstallation') },
};

function rowFor(id: BrowserId): AboutRow {
  const store = storeUrl(id);
  const words = store ? IN_STORE : WITH_APP;
  return {
    de: [names[id], words.de],
    en: [names[id], words.en],
    es: [names[id], words.es],
    fr: [names[id], words.fr],
    browser: id,
    way: store ? { text: STORE, to: store } : { text: HOW, to: guideAt('testinstallation') },
  };
}

export const DOWNLOADS: AboutWords = {
  page: 'downloads',
  title: { de: 'Downloads', en: 'Downloads', es: 'Descargas', fr: 'Téléchargements' },
  lead: {
    de: 'Die App, und dazu die Erweiterung für deinen Browser.',
    en: 'The app, and the extension for your browser to go with it.',
    es: 'La app y, para acompañarla, la extensión para tu navegador.',
    fr: 'L’app, et avec elle l’extension pour ton navigateur.',
  },
  parts: [
    {
      id: 'app',
      title: { de: 'Die App', en: 'The app', es: 'La app', fr: 'L’app' },
      rows: [
        {
          de: [
            'Hier ist noch keine Version veröffentlicht',
            'Wer den Quelltext hat, startet die App in seinem Ordner mit dem Befehl „npm start“.',
          ],
          en: [
            'No version is published here yet',
            'If you have the source code, start the app in its folder with the command “npm start”.',
          ],
          es: [
            'Aquí aún no se ha publicado ninguna versión',
            'Quien tenga el código fuente inicia la app en su carpeta con la orden «npm start».',
          ],
          fr: [
            'Aucune version n’est encore publiée ici',
            'Avec le code source, on démarre l’app dans son dossier par la commande « npm start ».',
          ],
          known: {
            name: 'release',
            row: {
              de: ['Tivora für Windows', 'Version {version} · {size} MB. Danach hält sich die App selbst aktuell.'],
              en: ['Tivora for Windows', 'Version {version} · {size} MB. After that, the app keeps itself up to date.'],
              es: ['Tivora para Windows', 'Versión {version} · {size} MB. Después, la app se mantiene al día sola.'],
              fr: ['Tivora pour Windows', 'Version {version} · {size} Mo. Ensuite, l’app se met à jour toute seule.'],
              way: {
                text: { de: 'Herunterladen', en: 'Download', es: 'Descargar', fr: 'Télécharger' },
                to: '{address}',
                main: true,
              },
            },
          },
        },
      ],
    },
    {
      id: 'browser-plugin',
      title: { de: 'Die Erweiterung', en: 'The extension', es: 'La extensión', fr: 'L’extension' },
      rows: [...(Object.keys(names) as BrowserId[]).map(rowFor), TEST_VERSION],
    },
  ],
};
