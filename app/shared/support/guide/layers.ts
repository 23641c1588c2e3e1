// What people leave beside a page: posts, pictures, ratings.
import type { GuideSection } from './section.ts';

export const LAYERS: readonly GuideSection[] = [
  {
    id: 'second-layer',
    de: {
      title: 'Beiträge im Second Layer',
      lead: 'Der Second Layer ist die Pinnwand neben einer Seite: für alles, was länger stehen bleiben soll als ein Chat.',
      questions: [
        'Was ist der Second Layer?',
        'Wie schreibe ich einen Beitrag?',
        'Wie kommentiere oder beantworte ich einen Beitrag?',
        'Wie lösche oder bearbeite ich meinen Beitrag?',
        'Wie lade ich ein Bild oder Video hoch?',
      ],
      steps: [
        'Zeige links auf die Seite und klicke auf die Raute. Ihr Second Layer öffnet sich.',
        'Klicke auf [Beitrag zu dieser Seite schreiben], gib Titel und Text ein und klicke auf [Veröffentlichen].',
        'Bilder und Videos stellst du unter [Bilder] oder [Videos] mit [Hochladen] ein.',
        'Zum Antworten öffnest du einen Beitrag und klickst auf [Kommentar schreiben].',
        'Ein ⋯ an deinem Beitrag führt zu [Eigenen Beitrag löschen].',
      ],
      notes: ['Beiträge sind öffentlich und tragen deinen Benutzernamen. Zum Schreiben brauchst du ein Konto.'],
    },
    en: {
      title: 'Posts in the Second Layer',
      lead: 'The Second Layer is the pinboard beside a page: for all that should stay longer than a chat.',
      questions: [
        'What is the Second Layer?',
        'How do I write a post?',
        'How do I comment on a post or answer it?',
        'How do I delete or edit my post?',
        'How do I upload a picture or video?',
      ],
      steps: [
        'Point at the page at the left and click the diamond. Its Second Layer opens.',
        'Click [Beitrag zu dieser Seite schreiben], type a title and a text, and click [Veröffentlichen].',
        'Add pictures and videos under [Bilder] or [Videos] with [Hochladen].',
        'To answer, open a post and click [Kommentar schreiben].',
        'The ⋯ at your post leads to [Eigenen Beitrag löschen].',
      ],
      notes: ['Posts are public and carry your user name. To write you need an account.'],
    },
    es: {
      title: 'Publicaciones en el Second Layer',
      lead: 'El Second Layer es el tablón junto a una página: para todo lo que debe durar más que un chat.',
      questions: [
        '¿Qué es el Second Layer?',
        '¿Cómo escribo una publicación?',
        '¿Cómo comento una publicación o respondo?',
        '¿Cómo borro o edito mi publicación?',
        '¿Cómo subo una imagen o un vídeo?',
      ],
      steps: [
        'Señala la página a la izquierda y haz clic en el rombo. Se abre su Second Layer.',
        'Haz clic en [Beitrag zu dieser Seite schreiben], escribe un título y un texto, y haz clic en [Veröffentlichen].',
        'Añade imágenes y vídeos en [Bilder] o [Videos] con [Hochladen].',
        'Para responder, abre una publicación y haz clic en [Kommentar schreiben].',
        'El ⋯ de tu publicación lleva a [Eigenen Beitrag löschen].',
      ],
      notes: ['Las publicaciones son públicas y llevan tu nombre de usuario. Para escribir necesitas una cuenta.'],
    },
    fr: {
      title: 'Publier dans le Second Layer',
      lead: 'Le Second Layer est le tableau à côté d’une page : pour tout ce qui doit durer plus longtemps qu’un chat.',
      questions: [
        'Qu’est-ce que le Second Layer ?',
        'Comment écrire une publication ?',
        'Comment commenter une publication ou y répondre ?',
        'Comment supprimer ou modifier ma publication ?',
        'Comment mettre en ligne une image ou une vidéo ?',
      ],
      steps: [
        'Pointe sur la page à gauche et clique sur le losange. Son Second Layer s’ouvre.',
        'Clique sur [Beitrag zu dieser Seite schreiben], saisis un titre et un texte, puis clique sur [Veröffentlichen].',
        'Ajoute des images et des vidéos sous [Bilder] ou [Videos] avec [Hochladen].',
        'Pour répondre, ouvre une publication et clique sur [Kommentar schreiben].',
        'Le ⋯ de ta publication mène à [Eigenen Beitrag löschen].',
      ],
      notes: ['Les publications sont publiques et portent ton nom d’utilisateur. Pour écrire, il te faut un compte.'],
    },
  },
  {
    id: 'bewerten',
    under: 'second-layer',
    de: {
      title: 'Eine Webseite bewerten',
      lead: 'Ein paar Sterne und Worte helfen den Nächsten. Jede Person zählt einmal.',
      questions: [
        'Wie bewerte ich eine Webseite?',
        'Wie gebe ich Sterne oder schreibe eine Rezension?',
        'Wie ändere ich meine Bewertung oder ziehe sie zurück?',
      ],
      steps: [
        'Öffne den Second Layer der Seite.',
        'Klicke unter [Bewertungen] auf [Sterne & Bewertung schreiben].',
        'Vergib Sterne. Was du nicht kennst, lässt du bei [Kann ich nicht beurteilen]. Eigene Worte kannst du dazuschreiben.',
        'Klicke auf [Bewertung speichern]. Eine neue Bewertung ersetzt deine alte; über ⋯ nimmst du sie zurück.',
      ],
    },
    en: {
      title: 'Rate a website',
      lead: 'Stars and a few words help those who come next. Each person counts once.',
      questions: [
        'How do I rate a website?',
        'How do I give stars or write a review?',
        'How do I change my rating or take it back?',
      ],
      steps: [
        'Open the page’s Second Layer.',
        'Under [Bewertungen], click [Sterne & Bewertung schreiben].',
        'Give stars. Leave what you don’t know at [Kann ich nicht beurteilen]. You can add words of your own.',
        'Click [Bewertung speichern]. A new rating replaces your old one; the ⋯ takes it back.',
      ],
    },
    es: {
      title: 'Valorar un sitio web',
      lead: 'Unas estrellas y unas palabras ayudan a quien viene después. Cada persona cuenta una vez.',
      questions: [
        '¿Cómo valoro un sitio web?',
        '¿Cómo doy estrellas o escribo una reseña?',
        '¿Cómo cambio mi valoración o la retiro?',
      ],
      steps: [
        'Abre el Second Layer de la página.',
        'En [Bewertungen], haz clic en [Sterne & Bewertung schreiben].',
        'Da estrellas. Lo que no conozcas, déjalo en [Kann ich nicht beurteilen]. Puedes añadir tus propias palabras.',
        'Haz clic en [Bewertung speichern]. Una valoración nueva sustituye a la anterior; con ⋯ la retiras.',
      ],
    },
    fr: {
      title: 'Évaluer un site',
      lead: 'Des étoiles et quelques mots aident les suivants. Chaque personne compte une fois.',
      questions: [
        'Comment évaluer un site ?',
        'Comment donner des étoiles ou écrire un avis ?',
        'Comment changer mon évaluation ou la retirer ?',
      ],
      steps: [
        'Ouvre le Second Layer de la page.',
        'Sous [Bewertungen], clique sur [Sterne & Bewertung schreiben].',
        'Donne des étoiles. Laisse ce que tu ne connais pas sur [Kann ich nicht beurteilen]. Tu peux ajouter tes propres mots.',
        'Clique sur [Bewertung speichern]. Une nouvelle évaluation remplace l’ancienne ; le ⋯ la retire.',
      ],
    },
  },
  {
    id: 'suchen',
    under: 'second-layer',
    de: {
      title: 'Etwas wiederfinden',
      lead: 'Gesucht wird dort, wo es steht: Öffentliches links, Persönliches rechts.',
      questions: [
        'Wie suche ich nach Beiträgen?',
        'Wie finde ich eine alte Nachricht wieder?',
        'Wo sind meine Lesezeichen?',
      ],
      steps: [
        'Tippe links oben ein Wort in [Second Layer durchsuchen]. Die Liste zeigt nur noch passende Seiten.',
        'Enter sucht das Wort in allen öffentlichen Beiträgen, Kommentaren und Bewertungen.',
        'Persönliche Chats durchsuchst du rechts mit [Chats & Nachrichten suchen].',
        'Was du mit [Merken] behalten hast, steht im Second Layer unter [Lesezeichen].',
      ],
    },
    en: {
      title: 'Find something again',
      lead: 'Search where it stands: what is public at the left, what is personal at the right.',
      questions: ['How do I search for posts?', 'How do I find an old message again?', 'Where are my bookmarks?'],
      steps: [
        'Type a word into [Second Layer durchsuchen] at the top left. The list shows only pages that fit.',
        'Enter looks for the word in all public posts, comments and reviews.',
        'Search your personal chats at the right with [Chats & Nachrichten suchen].',
        'What you kept with [Merken] stands in the Second Layer under [Lesezeichen].',
      ],
    },
    es: {
      title: 'Volver a encontrar algo',
      lead: 'Busca donde está: lo público a la izquierda, lo personal a la derecha.',
      questions: ['¿Cómo busco publicaciones?', '¿Cómo encuentro un mensaje antiguo?', '¿Dónde están mis marcadores?'],
      steps: [
        'Escribe una palabra arriba a la izquierda en [Second Layer durchsuchen]. La lista muestra solo las páginas que encajan.',
        'Intro busca la palabra en todas las publicaciones, los comentarios y las reseñas públicos.',
        'Busca en tus chats personales a la derecha con [Chats & Nachrichten suchen].',
        'Lo que guardaste con [Merken] está en el Second Layer, en [Lesezeichen].',
      ],
    },
    fr: {
      title: 'Retrouver quelque chose',
      lead: 'Cherche là où ça se trouve : le public à gauche, le personnel à droite.',
      questions: [
        'Comment chercher des publications ?',
        'Comment retrouver un ancien message ?',
        'Où sont mes signets ?',
      ],
      steps: [
        'Tape un mot en haut à gauche dans [Second Layer durchsuchen]. La liste ne montre plus que les pages qui conviennent.',
        'Entrée cherche le mot dans toutes les publications et tous les commentaires et avis publics.',
        'Cherche dans tes chats privés à droite avec [Chats & Nachrichten suchen].',
        'Ce que tu as gardé avec [Merken] se trouve dans le Second Layer, sous [Lesezeichen].',
      ],
    },
  },
  {
    id: 'teilen-und-entwuerfe',
    under: 'second-layer',
    de: {
      title: 'Teilen und Entwürfe',
      lead: 'Ein Link führt andere genau zu deinem Fund. Und was du nicht fertig geschrieben hast, geht nicht verloren.',
      questions: [
        'Wie teile ich einen Beitrag oder kopiere seinen Link?',
        'Mein Entwurf ist verschwunden, wo finde ich ihn?',
        'Wie schreibe ich später weiter?',
      ],
      steps: [
        'Klicke am Beitrag auf ⋯ und wähle [Öffentlich teilen …] oder [Link kopieren].',
        'Einen halben Beitrag schließt du mit [Schließen · Entwurf behalten].',
        'Klicke unten im Fenster auf [Entwürfe] und dort auf [Weiterschreiben].',
      ],
      notes: ['Entwürfe bleiben bis zu 30 Tage auf diesem Gerät.'],
    },
    en: {
      title: 'Share, and keep drafts',
      lead: 'A link leads others right to what you found. And what you didn’t finish writing isn’t lost.',
      questions: [
        'How do I share a post or copy its link?',
        'My text is gone, where do I find the draft?',
        'How do I go on writing later?',
      ],
      steps: [
        'Click ⋯ at the post and choose [Öffentlich teilen …] or [Link kopieren].',
        'Close a half-written post with [Schließen · Entwurf behalten].',
        'Click [Entwürfe] at the bottom of the window, then [Weiterschreiben].',
      ],
      notes: ['Drafts stay on this device for up to 30 days.'],
    },
    es: {
      title: 'Compartir y guardar borradores',
      lead: 'Un enlace lleva a otros justo a lo que encontraste. Y lo que no terminaste de escribir no se pierde.',
      questions: [
        '¿Cómo comparto una publicación o copio su enlace?',
        'Mi texto ha desaparecido, ¿dónde está el borrador?',
        '¿Cómo sigo escribiendo más tarde?',
      ],
      steps: [
        'Haz clic en ⋯ junto a la publicación y elige [Öffentlich teilen …] o [Link kopieren].',
        'Cierra una publicación a medias con [Schließen · Entwurf behalten].',
        'Haz clic abajo en [Entwürfe] y allí en [Weiterschreiben].',
      ],
      notes: ['Los borradores se quedan hasta 30 días en este dispositivo.'],
    },
    fr: {
      title: 'Partager et garder des brouillons',
      lead: 'Un lien mène les autres droit à ta trouvaille. Et ce que tu n’as pas fini d’écrire n’est pas perdu.',
      questions: [
        'Comment partager une publication ou copier son lien ?',
        'Mon texte a disparu, où est le brouillon ?',
        'Comment continuer à écrire plus tard ?',
      ],
      steps: [
        'Clique sur ⋯ près de la publication et choisis [Öffentlich teilen …] ou [Link kopieren].',
        'Ferme une publication à moitié écrite avec [Schließen · Entwurf behalten].',
        'Clique en bas sur [Entwürfe], puis sur [Weiterschreiben].',
      ],
      notes: ['Les brouillons restent jusqu’à 30 jours sur cet appareil.'],
    },
  },
];
