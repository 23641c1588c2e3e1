// What the server keeps of what people do in public.
import type { AboutPart } from './about-words.ts';

export const IN_PUBLIC: AboutPart = {
  id: 'oeffentlich',
  title: { de: 'Öffentlich', en: 'In public', es: 'En público', fr: 'En public' },
  rows: [
    {
      de: [
        'Wo du gerade bist',
        'Die öffentlichen Seiten, die du offen hast, damit ihr euch dort trefft. Mit [Unsichtbar machen] lässt du eine weg.',
        'nur im Arbeitsspeicher, bis rund 30 Sekunden nach dem letzten Zeichen der App',
        'wer auch dort ist, und deine Freunde',
      ],
      en: [
        'Where you are just now',
        'The public pages that you have open, so that you meet there. Leave one out with [Unsichtbar machen].',
        'only in memory, until about 30 seconds after the app’s last sign',
        'whoever is there, too, and your friends',
      ],
      es: [
        'Dónde estás ahora',
        'Las páginas públicas que tienes abiertas, para que os encontréis allí. Con [Unsichtbar machen] dejas una fuera.',
        'solo en memoria, hasta unos 30 segundos después de la última señal de la app',
        'quien también esté allí y tus amigos',
      ],
      fr: [
        'Où tu es en ce moment',
        'Les pages publiques que tu as ouvertes, pour vous y retrouver. Avec [Unsichtbar machen], tu en retires une.',
        'en mémoire seulement, jusqu’à environ 30 secondes après le dernier signe de l’app',
        'qui s’y trouve aussi, et tes amis',
      ],
    },
    {
      de: [
        'Nachrichten in Chats',
        'Dein Name, der Text, die Uhrzeit und die Seite.',
        'bis du sie löschst oder rund 300 neuere im selben Chat stehen; von Gästen auch kürzer',
        'alle',
      ],
      en: [
        'Messages in chats',
        'Your name, the text, the time and the page.',
        'until you delete them, or about 300 newer ones stand in the same chat; of guests, maybe less long',
        'everybody',
      ],
      es: [
        'Mensajes en los chats',
        'Tu nombre, el texto, la hora y la página.',
        'hasta que los borres o haya unos 300 más nuevos en el mismo chat; los de invitados, quizá menos',
        'todos',
      ],
      fr: [
        'Messages dans les chats',
        'Ton nom, le texte, l’heure et la page.',
        'jusqu’à ce que tu les supprimes ou qu’environ 300 plus récents soient dans le même chat ; pour les invités, parfois moins longtemps',
        'tout le monde',
      ],
    },
    {
      de: [
        'Was du veröffentlichst',
        'Beiträge, Bilder, Kommentare, Bewertungen und dein Profil.',
        'bis du es löschst',
        'alle; im Profil, wen du auswählst',
      ],
      en: [
        'What you publish',
        'Posts, pictures, comments, ratings and your profile.',
        'until you delete it',
        'everybody; in the profile, whom you choose',
      ],
      es: [
        'Lo que publicas',
        'Publicaciones, imágenes, comentarios, valoraciones y tu perfil.',
        'hasta que lo borres',
        'todos; en el perfil, quien tú elijas',
      ],
      fr: [
        'Ce que tu publies',
        'Publications, images, commentaires, évaluations et ton profil.',
        'jusqu’à ce que tu le supprimes',
        'tout le monde ; dans le profil, qui tu choisis',
      ],
    },
    {
      de: [
        'Was gelöscht wurde',
        'Von Öffentlichem, das du oder die Moderation löscht, bleibt eine geschützte Kopie, damit sich Missbrauch klären lässt. Ebenso von dem, was jemand meldet.',
        'bis dein Konto endet, danach nur ein Vermerk ohne Inhalt; von Gästen ohne Ende',
        'die Betreiber und, was gemeldet wurde, die Moderation',
      ],
      en: [
        'What was deleted',
        'Of public things that you or the moderators delete, a protected copy stays, so that abuse can be cleared up. The same goes for what somebody reports.',
        'until your account ends, then only a note without content; of guests, without end',
        'the operators and, for what was reported, the moderators',
      ],
      es: [
        'Lo que se borró',
        'De lo público que borráis tú o la moderación queda una copia protegida, para poder aclarar abusos. También de lo que alguien denuncia.',
        'hasta que termine tu cuenta, después solo una nota sin contenido; la de los invitados, sin límite',
        'los responsables y, en lo denunciado, la moderación',
      ],
      fr: [
        'Ce qui a été supprimé',
        'De ce que toi ou la modération supprimez en public, il reste une copie protégée, pour élucider les abus. Il en va de même de ce que quelqu’un signale.',
        'jusqu’à la fin de ton compte, puis seulement une note sans contenu ; pour les invités, sans limite',
        'les exploitants et, pour les signalements, la modération',
      ],
    },
    {
      de: [
        'Besuchte Second Layer',
        'Adresse und Titel einer Seite, deren Second Layer jemand geöffnet hat. Wer es war, merkt sich der Server höchstens einen Tag, im Arbeitsspeicher.',
        'ohne Ende',
        'alle',
      ],
      en: [
        'Visited Second Layers',
        'Address and title of a page whose Second Layer somebody opened. The server remembers who it was for a day at most, in memory.',
        'without end',
        'everybody',
      ],
      es: [
        'Second Layers visitados',
        'Dirección y título de una página cuyo Second Layer abrió alguien. Quién fue, el servidor lo recuerda un día como mucho, en memoria.',
        'sin límite',
        'todos',
      ],
      fr: [
        'Second Layers visités',
        'Adresse et titre d’une page dont quelqu’un a ouvert le Second Layer. Le serveur ne retient qui c’était qu’un jour au plus, en mémoire.',
        'sans limite',
        'tout le monde',
      ],
    },
  ],
};
