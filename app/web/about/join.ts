// Where an invitation arrives: what Tivora is, and the way in.
import { accountPage, pageAddress } from '../../shared/site-pages.ts';
import type { AboutWords } from './about-words.ts';
import { GET_THE_APP } from './get-the-app.ts';

export const JOIN: AboutWords = {
  page: 'mitmachen',
  title: {
    de: 'Du bist im Web nicht allein',
    en: 'You are not alone on the web',
    es: 'En la web tienes compañía',
    fr: 'Sur le web, tu as de la compagnie',
  },
  lead: {
    de: 'Tivora zeigt dir, wer gerade dieselbe Webseite liest wie du. Ihr könnt dort miteinander reden.',
    en: 'Tivora shows you who is reading the same website as you. You can talk to each other there.',
    es: 'Tivora te muestra quién está leyendo el mismo sitio web que tú. Allí podéis hablar.',
    fr: 'Tivora te montre qui lit le même site que toi. Vous pouvez vous y parler.',
  },
  parts: [
    {
      id: 'was',
      title: { de: 'Was dich erwartet', en: 'What to expect', es: 'Qué te espera', fr: 'Ce qui t’attend' },
      rows: [
        {
          de: [
            'Ein Chat zu jeder Seite',
            'Für jede öffentliche Webseite, die du offen hast, gibt es einen. Lesen und schreiben kannst du ohne Konto.',
          ],
          en: [
            'A chat for every page',
            'There is one for each public website that you have open. You can read and write without an account.',
          ],
          es: [
            'Un chat para cada página',
            'Hay uno para cada sitio público que tienes abierto. Puedes leer y escribir sin cuenta.',
          ],
          fr: [
            'Un chat pour chaque page',
            'Il y en a un pour chaque site public que tu as ouvert. Tu peux lire et écrire sans compte.',
          ],
        },
        {
          de: [
            'Der Second Layer',
            'Neben der Seite liegt ein Brett für Beiträge, Fotos, Videos und Bewertungen. Was dort steht, bleibt für die Nächsten.',
          ],
          en: [
            'The Second Layer',
            'Beside the page lies a board for posts, photos, videos and reviews. What is posted there stays for those who come next.',
          ],
          es: [
            'El Second Layer',
            'Junto a la página hay un tablón para publicaciones, fotos, vídeos y reseñas. Lo que está allí queda para quienes vengan después.',
          ],
          fr: [
            'Le Second Layer',
            'À côté de la page se trouve un tableau pour les publications, photos, vidéos et avis. Ce qui y figure reste pour les suivants.',
          ],
        },
      ],
    },
    {
      id: 'los',
      title: { de: 'So geht es los', en: 'How to begin', es: 'Cómo empezar', fr: 'Pour commencer' },
      rows: [
        GET_THE_APP,
        {
          de: ['Den Browser verbinden', 'Wenn du magst: Dann erscheinen deine offenen Seiten von selbst.'],
          en: ['Connect your browser', 'If you like: your open pages then appear by themselves.'],
          es: ['Conecta tu navegador', 'Si quieres: así tus páginas abiertas aparecen solas.'],
          fr: ['Connecte ton navigateur', 'Si tu veux : tes pages ouvertes apparaissent alors d’elles-mêmes.'],
          way: {
            text: { de: 'Zur Erweiterung', en: 'To the extension', es: 'Ir a la extensión', fr: 'Vers l’extension' },
            to: (language) => `${pageAddress('downloads', language)}#browser-plugin`,
          },
        },
        {
          de: [
            'Mitglied werden',
            'Mit einem Konto schreibst du Beiträge, findest Freunde und führst private Gespräche.',
          ],
          en: ['Become a member', 'With an account you write posts, find friends and have private conversations.'],
          es: ['Hazte miembro', 'Con una cuenta publicas, encuentras amigos y mantienes conversaciones privadas.'],
          fr: ['Deviens membre', 'Avec un compte, tu publies, trouves des amis et mènes des conversations privées.'],
          way: {
            text: { de: 'Konto anlegen', en: 'Create an account', es: 'Crear una cuenta', fr: 'Créer un compte' },
            to: (language) => `${accountPage(language)}&mode=register`,
          },
        },
      ],
    },
  ],
};
