// Friends, and how far one has come.
import type { GuideSection } from './section.ts';

export const PEOPLE: readonly GuideSection[] = [
  {
    id: 'online-freunde',
    under: 'profile',
    de: {
      title: 'Freunde finden und treffen',
      lead: 'Sieh, welche Freunde gerade da sind, und geh mit einem Klick zu ihnen.',
      questions: [
        'Wie finde ich Freunde und füge sie hinzu?',
        'Wie sehe ich, welche Freunde online sind?',
        'Wie nehme ich eine Freundschaftsanfrage an?',
        'Wie beende ich eine Freundschaft?',
      ],
      steps: [
        'Klicke oben auf „Freunde“. Du siehst, wer online ist und, wenn sie es teilen, auf welcher Seite.',
        'Klicke auf [Freunde & Anfragen], gib einen Benutzernamen ein und wähle [Profil finden].',
        'Im Profil klickst du auf [Als Freund hinzufügen].',
        'Anfragen an dich stehen am selben Ort: [Annehmen] oder [Ablehnen].',
      ],
    },
    en: {
      title: 'Find and meet friends',
      lead: 'See which friends are around right now, and go to them with one click.',
      questions: [
        'How do I find friends and add them?',
        'How do I see which friends are online?',
        'How do I accept a friend request?',
        'How do I end a friendship?',
      ],
      steps: [
        'Click “Friends” at the top. You see who is online and, if they share it, on which page.',
        'Click [Freunde & Anfragen], type a user name and choose [Profil finden].',
        'In the profile, click [Als Freund hinzufügen].',
        'Requests to you stand in the same place: [Annehmen] or [Ablehnen].',
      ],
    },
    es: {
      title: 'Encontrar amigos y reunirte con ellos',
      lead: 'Mira qué amigos están ahora y ve con ellos con un clic.',
      questions: [
        '¿Cómo encuentro amigos y los añado?',
        '¿Cómo veo qué amigos están en línea?',
        '¿Cómo acepto una solicitud de amistad?',
        '¿Cómo termino una amistad?',
      ],
      steps: [
        'Haz clic arriba en «Amigos». Ves quién está en línea y, si lo comparten, en qué página.',
        'Haz clic en [Freunde & Anfragen], escribe un nombre de usuario y elige [Profil finden].',
        'En el perfil, haz clic en [Als Freund hinzufügen].',
        'Las solicitudes para ti están en el mismo sitio: [Annehmen] o [Ablehnen].',
      ],
    },
    fr: {
      title: 'Trouver et rejoindre des amis',
      lead: 'Vois quels amis sont là en ce moment, et rejoins-les en un clic.',
      questions: [
        'Comment trouver des amis et les ajouter ?',
        'Comment voir quels amis sont en ligne ?',
        'Comment accepter une demande d’ami ?',
        'Comment mettre fin à une amitié ?',
      ],
      steps: [
        'Clique en haut sur « Amis ». Tu vois qui est en ligne et, s’ils le partagent, sur quelle page.',
        'Clique sur [Freunde & Anfragen], saisis un nom d’utilisateur et choisis [Profil finden].',
        'Dans le profil, clique sur [Als Freund hinzufügen].',
        'Les demandes qui te sont faites sont au même endroit : [Annehmen] ou [Ablehnen].',
      ],
    },
  },
  {
    id: 'updates-and-sharing',
    under: 'profile',
    de: {
      title: 'Freunde zu Tivora einladen',
      lead: 'Mit Leuten, die du kennst, macht das Web mehr Freude.',
      questions: [
        'Wie lade ich Freunde zu Tivora ein?',
        'Wie empfehle ich Tivora weiter?',
        'Wie erfahre ich von Neuigkeiten?',
      ],
      steps: [
        'Klicke oben auf [✦ Freunde einladen].',
        'Kopiere den Link, oder gib E-Mail-Adressen ein und klicke auf [Einladung prüfen].',
        'Von neuen Versionen hörst du per E-Mail, wenn du möchtest: [◉ Mein Profil], dann [Neuigkeiten per E-Mail].',
      ],
      notes: ['Lade nur Leute ein, die damit einverstanden sind.'],
    },
    en: {
      title: 'Invite friends to Tivora',
      lead: 'The web is more fun with people you know.',
      questions: ['How do I invite friends to Tivora?', 'How do I recommend Tivora?', 'How do I hear about news?'],
      steps: [
        'Click [✦ Freunde einladen] at the top.',
        'Copy the link, or type email addresses and click [Einladung prüfen].',
        'If you like, you hear about new versions by email: [◉ Mein Profil], then [Neuigkeiten per E-Mail].',
      ],
      notes: ['Invite only people who agree to it.'],
    },
    es: {
      title: 'Invitar a amigos a Tivora',
      lead: 'La web es más divertida con gente que conoces.',
      questions: [
        '¿Cómo invito a mis amigos a Tivora?',
        '¿Cómo recomiendo Tivora?',
        '¿Cómo me entero de las novedades?',
      ],
      steps: [
        'Haz clic arriba en [✦ Freunde einladen].',
        'Copia el enlace, o escribe direcciones de correo y haz clic en [Einladung prüfen].',
        'Si quieres, te avisamos por correo de las versiones nuevas: [◉ Mein Profil] y luego [Neuigkeiten per E-Mail].',
      ],
      notes: ['Invita solo a quien esté de acuerdo.'],
    },
    fr: {
      title: 'Inviter des amis sur Tivora',
      lead: 'Le web est plus agréable avec des gens que tu connais.',
      questions: [
        'Comment inviter des amis sur Tivora ?',
        'Comment recommander Tivora ?',
        'Comment être informé des nouveautés ?',
      ],
      steps: [
        'Clique en haut sur [✦ Freunde einladen].',
        'Copie le lien, ou saisis des adresses e-mail et clique sur [Einladung prüfen].',
        'Si tu veux, un e-mail t’annonce les nouvelles versions : [◉ Mein Profil], puis [Neuigkeiten per E-Mail].',
      ],
      notes: ['N’invite que des gens qui sont d’accord.'],
    },
  },
  {
    id: 'walkthrough-progress-0640',
    under: 'profile',
    de: {
      title: 'Stufen und Fortschritt',
      lead: 'Für alles, was der Community hilft, bekommst du Punkte. Mit ihnen steigst du auf und bekommst mehr Möglichkeiten.',
      questions: [
        'Wie steige ich auf?',
        'Wofür bekomme ich Punkte oder XP?',
        'Was bedeuten Stufe und Farbe des Rings?',
        'Welche Auszeichnungen gibt es?',
      ],
      steps: [
        'Klicke oben auf [◉ Mein Profil] und dann auf [Auszeichnungen & Stufen].',
        'Dort stehen deine Stufe, deine Auszeichnungen und der Titel, den andere bei dir sehen.',
        '[Alle Stufen und Freischaltungen] zeigt, was noch kommt und was wie viel zählt.',
      ],
      notes: ['Gäste sammeln keine Punkte. Dieselbe Tat zählt nur einmal.'],
    },
    en: {
      title: 'Levels and progress',
      lead: 'You get points for all that helps the community. With them you rise, and can do more.',
      questions: [
        'How do I reach the next level?',
        'What do I get points or XP for?',
        'What do the level and the ring’s colour mean?',
        'Which awards are there?',
      ],
      steps: [
        'Click [◉ Mein Profil] at the top, then [Auszeichnungen & Stufen].',
        'There you find your level, your awards, and the title that others see beside your name.',
        '[Alle Stufen und Freischaltungen] shows what is still to come, and what counts how much.',
      ],
      notes: ['Guests collect no points. The same deed counts only once.'],
    },
    es: {
      title: 'Niveles y progreso',
      lead: 'Recibes puntos por todo lo que ayuda a la comunidad. Con ellos subes de nivel y puedes hacer más cosas.',
      questions: [
        '¿Cómo subo de nivel?',
        '¿Por qué recibo puntos o XP?',
        '¿Qué significan el nivel y el color del anillo?',
        '¿Qué distinciones hay?',
      ],
      steps: [
        'Haz clic arriba en [◉ Mein Profil] y luego en [Auszeichnungen & Stufen].',
        'Allí están tu nivel, tus distinciones y el título que los demás ven junto a tu nombre.',
        '[Alle Stufen und Freischaltungen] muestra lo que falta por llegar y cuánto cuenta cada cosa.',
      ],
      notes: ['Los invitados no reúnen puntos. La misma acción cuenta una sola vez.'],
    },
    fr: {
      title: 'Niveaux et progression',
      lead: 'Tu reçois des points pour tout ce qui aide la communauté. Grâce à eux, tu montes et tu peux en faire plus.',
      questions: [
        'Comment monter de niveau ?',
        'Pour quoi reçoit-on des points ou des XP ?',
        'Que signifient le niveau et la couleur de l’anneau ?',
        'Quelles distinctions existe-t-il ?',
      ],
      steps: [
        'Clique en haut sur [◉ Mein Profil], puis sur [Auszeichnungen & Stufen].',
        'Tu y trouves ton niveau, tes distinctions et le titre que les autres voient près de ton nom.',
        '[Alle Stufen und Freischaltungen] montre ce qui vient ensuite, et ce qui compte pour combien.',
      ],
      notes: ['Les invités ne gagnent pas de points. La même action ne compte qu’une fois.'],
    },
  },
];
