// What keeps the app going, and what to do when it doesn't.
import type { GuideSection } from './section.ts';

export const UPKEEP: readonly GuideSection[] = [
  {
    id: 'updates',
    de: {
      title: 'Updates',
      lead: 'Neue Versionen lädt Tivora von selbst. Bevor es neu startet, sichert es, was du gerade schreibst.',
      questions: [
        'Wie aktualisiere ich Tivora?',
        'Wie installiere ich eine neue Version?',
        'Welche Version habe ich?',
        'Wie verschiebe ich den Neustart für ein Update?',
        'Warum startet die App neu?',
      ],
      steps: [
        'Oben rechts steht deine Version. Ein Klick darauf sucht nach einer neuen oder öffnet sie.',
        'Im Fenster, das sich öffnet, startet [Herunterladen & neu starten] das Update.',
        'Ist ein Update bereit, kündigt Tivora den Neustart an. Mit [Später] verschiebst du ihn.',
      ],
      notes: ['Einstellungen, Entwürfe und verbundene Browser bleiben erhalten.'],
    },
    en: {
      title: 'Updates',
      lead: 'Tivora loads new versions by itself. Before it restarts, it saves what you are writing.',
      questions: [
        'How do I update Tivora?',
        'How do I install a new version?',
        'Which version do I have?',
        'How do I postpone the restart for an update?',
        'Why does the app restart?',
      ],
      steps: [
        'Your version stands at the top right. A click on it looks for a new one, or opens it.',
        'In the window that opens, [Herunterladen & neu starten] begins the update.',
        'When an update is ready, Tivora announces the restart. [Später] postpones it.',
      ],
      notes: ['Settings, drafts and connected browsers are kept.'],
    },
    es: {
      title: 'Actualizaciones',
      lead: 'Tivora descarga las versiones nuevas por sí solo. Antes de reiniciarse, guarda lo que estás escribiendo.',
      questions: [
        '¿Cómo actualizo Tivora?',
        '¿Cómo instalo una versión nueva?',
        '¿Qué versión tengo?',
        '¿Cómo aplazo el reinicio de una actualización?',
        '¿Por qué se reinicia la app?',
      ],
      steps: [
        'Arriba a la derecha está tu versión. Un clic en ella busca una nueva o la abre.',
        'En la ventana que se abre, [Herunterladen & neu starten] inicia la actualización.',
        'Cuando hay una actualización lista, Tivora anuncia el reinicio. [Später] lo aplaza.',
      ],
      notes: ['Los ajustes, los borradores y los navegadores conectados se conservan.'],
    },
    fr: {
      title: 'Mises à jour',
      lead: 'Tivora charge les nouvelles versions tout seul. Avant de redémarrer, il enregistre ce que tu es en train d’écrire.',
      questions: [
        'Comment mettre Tivora à jour ?',
        'Comment installer une nouvelle version ?',
        'Quelle version ai-je ?',
        'Comment reporter le redémarrage pour une mise à jour ?',
        'Pourquoi l’app redémarre-t-elle ?',
      ],
      steps: [
        'Ta version figure en haut à droite. Un clic dessus en cherche une nouvelle, ou l’ouvre.',
        'Dans la fenêtre qui s’ouvre, [Herunterladen & neu starten] lance la mise à jour.',
        'Quand une mise à jour est prête, Tivora annonce le redémarrage. [Später] le reporte.',
      ],
      notes: ['Réglages, brouillons et navigateurs connectés sont conservés.'],
    },
  },
  {
    id: 'hilfe-9',
    de: {
      title: 'Hinweise und Töne',
      lead: 'Du entscheidest, wann Tivora sich meldet und wie es klingt.',
      questions: [
        'Wie schalte ich den Ton oder die Benachrichtigungen aus?',
        'Wie ändere ich den Klang?',
        'Wie schalte ich ein einzelnes Gespräch stumm?',
        'Ich höre nichts, wenn neue Nachrichten kommen',
      ],
      steps: [
        'Klicke rechts unten auf das Zahnrad: [Chat-Einstellungen].',
        'Nimm bei [Sound bei neuen Nachrichten] das Häkchen weg, oder wähle für jede Art von Chat einen eigenen Klang.',
        'Ein einzelnes Gespräch bringst du in seinem Kopf mit [Stummschalten] zur Ruhe.',
        'Den Ton für Updates stellst du in den [Einstellungen] ein, unter [Klang für Hinweise].',
      ],
      notes: [
        'Hörst du gar nichts? Probiere in den Einstellungen [▶ Anhören], und prüfe die Lautstärke deines Computers.',
      ],
    },
    en: {
      title: 'Notifications and sounds',
      lead: 'You decide when Tivora speaks up, and how it sounds.',
      questions: [
        'How do I turn off the sound or the notifications?',
        'How do I change the tone?',
        'How do I mute a single conversation?',
        'I hear nothing when new messages arrive',
      ],
      steps: [
        'Click the gear at the bottom right: [Chat-Einstellungen].',
        'Untick [Sound bei neuen Nachrichten], or choose a tone for each kind of chat.',
        'Silence a single conversation in its head with [Stummschalten].',
        'Set the tone for updates in the [Einstellungen], under [Klang für Hinweise].',
      ],
      notes: ['You hear nothing at all? Try [▶ Anhören] in the settings, and check your computer’s volume.'],
    },
    es: {
      title: 'Notificaciones y sonidos',
      lead: 'Tú decides cuándo te avisa Tivora y cómo suena.',
      questions: [
        '¿Cómo desactivo el sonido o las notificaciones?',
        '¿Cómo cambio el tono?',
        '¿Cómo silencio una sola conversación?',
        'No oigo nada cuando llegan mensajes nuevos',
      ],
      steps: [
        'Haz clic en el engranaje de abajo a la derecha: [Chat-Einstellungen].',
        'Desmarca [Sound bei neuen Nachrichten] o elige un tono para cada tipo de chat.',
        'Silencia una sola conversación en su cabecera con [Stummschalten].',
        'El tono de las actualizaciones se elige en los [Einstellungen], en [Klang für Hinweise].',
      ],
      notes: ['¿No oyes nada de nada? Prueba [▶ Anhören] en los ajustes y revisa el volumen de tu ordenador.'],
    },
    fr: {
      title: 'Notifications et sons',
      lead: 'Tu décides quand Tivora se manifeste, et avec quel son.',
      questions: [
        'Comment couper le son ou les notifications ?',
        'Comment changer la sonnerie ?',
        'Comment mettre une seule conversation en sourdine ?',
        'Je n’entends rien quand de nouveaux messages arrivent',
      ],
      steps: [
        'Clique sur la roue dentée en bas à droite : [Chat-Einstellungen].',
        'Décoche [Sound bei neuen Nachrichten], ou choisis un son pour chaque sorte de chat.',
        'Fais taire une seule conversation, dans son en-tête, avec [Stummschalten].',
        'Le son des mises à jour se règle dans les [Einstellungen], sous [Klang für Hinweise].',
      ],
      notes: [
        'Tu n’entends rien du tout ? Essaie [▶ Anhören] dans les réglages, et vérifie le volume de ton ordinateur.',
      ],
    },
  },
  {
    id: 'hilfe-10',
    de: {
      title: 'Wenn etwas nicht geht',
      lead: 'Meist hilft einer dieser Schritte. Geh sie der Reihe nach durch.',
      questions: [
        'Tivora verbindet sich nicht oder ist offline',
        'Meine Tabs erscheinen nicht in der App',
        'Die App funktioniert nicht, hängt oder zeigt einen Fehler',
        'Warum steht dort „Anmeldung abgelaufen“?',
        'Wie repariere ich die App, wenn ein Update fehlschlägt?',
      ],
      steps: [
        'Sieh links unten unter deinem Namen nach. Steht dort „Pausiert“, klicke oben rechts auf [▶ Fortsetzen].',
        'Ist die Anmeldung abgelaufen, klicke auf [Erneut anmelden].',
        'Fehlen deine Tabs? Klicke im Browser auf das Puzzleteil, dann auf Tivora, und schalte *Tabs übertragen* ein. Die Seite muss öffentlich sein.',
        'Ist der Server gerade nicht erreichbar, verbindet sich Tivora von selbst wieder. Was du geschrieben hast, bleibt stehen.',
        'Hilft nichts davon, beende Tivora und starte es neu. Unter Windows prüft [◈ App prüfen / reparieren] links unten auch die Updates.',
      ],
    },
    en: {
      title: 'When something doesn’t work',
      lead: 'One of these steps usually helps. Take them in order.',
      questions: [
        'Tivora doesn’t connect or is offline',
        'My tabs don’t appear in the app',
        'The app doesn’t work, hangs or shows an error',
        'Why does it say “Sign-in expired”?',
        'How do I repair the app when an update failed?',
      ],
      steps: [
        'Look below your name at the bottom left. If it says “Paused”, click [▶ Fortsetzen] at the top right.',
        'If your sign-in has expired, click [Erneut anmelden].',
        'Are your tabs missing? In the browser, click the puzzle piece, then Tivora, and turn on *Share tabs*. The page has to be public.',
        'If the server can’t be reached, Tivora reconnects by itself. What you wrote stays where it is.',
        'If nothing helps, quit Tivora and start it again. On Windows, [◈ App prüfen / reparieren] at the bottom left checks the updates, too.',
      ],
    },
    es: {
      title: 'Cuando algo no funciona',
      lead: 'Casi siempre ayuda uno de estos pasos. Síguelos en orden.',
      questions: [
        'Tivora no se conecta o está sin conexión',
        'Mis pestañas no aparecen en la app',
        'La app no funciona, se cuelga o muestra un error',
        '¿Por qué dice «Sesión caducada»?',
        '¿Cómo reparo la app cuando falla una actualización?',
      ],
      steps: [
        'Mira debajo de tu nombre, abajo a la izquierda. Si está en pausa, haz clic arriba a la derecha en [▶ Fortsetzen].',
        'Si tu sesión ha caducado, haz clic en [Erneut anmelden].',
        '¿Faltan tus pestañas? En el navegador, haz clic en la pieza de puzle, luego en Tivora, y activa *Compartir pestañas*. La página tiene que ser pública.',
        'Si no se llega al servidor, Tivora se vuelve a conectar solo. Lo que has escrito se queda donde está.',
        'Si nada ayuda, cierra Tivora del todo y vuelve a abrirlo. En Windows, [◈ App prüfen / reparieren], abajo a la izquierda, revisa también las actualizaciones.',
      ],
    },
    fr: {
      title: 'Quand quelque chose ne marche pas',
      lead: 'L’une de ces étapes aide presque toujours. Suis-les dans l’ordre.',
      questions: [
        'Tivora ne se connecte pas ou est hors ligne',
        'Mes onglets n’apparaissent pas dans l’app',
        'L’app ne fonctionne pas, se fige ou affiche une erreur',
        'Pourquoi est-il écrit « Session expirée » ?',
        'Comment réparer l’app quand une mise à jour échoue ?',
      ],
      steps: [
        'Regarde sous ton nom, en bas à gauche. Si c’est en pause, clique en haut à droite sur [▶ Fortsetzen].',
        'Si ta session a expiré, clique sur [Erneut anmelden].',
        'Il manque tes onglets ? Dans le navigateur, clique sur la pièce de puzzle, puis sur Tivora, et active *Partager les onglets*. La page doit être publique.',
        'Si le serveur est injoignable, Tivora se reconnecte tout seul. Ce que tu as écrit reste en place.',
        'Si rien n’y fait, quitte Tivora et relance-le. Sous Windows, [◈ App prüfen / reparieren], en bas à gauche, vérifie aussi les mises à jour.',
      ],
    },
  },
  {
    id: 'rueckmeldung',
    under: 'hilfe-10',
    de: {
      title: 'Dem Tivora-Team schreiben',
      lead: 'Dir fehlt etwas, oder etwas ist kaputt? Sag es denen, die Tivora machen. Öffentlich wird davon nichts.',
      questions: [
        'Wie melde ich einen Fehler in der App?',
        'Ich habe eine Idee oder einen Wunsch für eine neue Funktion',
        'Wie gebe ich Feedback?',
        'Wie erreiche ich das Team oder den Support?',
      ],
      steps: [
        'Klicke oben rechts auf die Sprechblase: [✦ Feedback melden].',
        'Wähle, worum es geht, und schreib, was passiert ist oder was du dir wünschst.',
        'Ein Bild hilft oft: [Screenshot auswählen]. Sieh nach, dass darauf nichts Privates steht.',
        'Klicke auf [Feedback senden]. Du bekommst eine Vorgangsnummer.',
      ],
    },
    en: {
      title: 'Write to the Tivora team',
      lead: 'You miss something, or something is broken? Tell those who make Tivora. None of it becomes public.',
      questions: [
        'How do I report a bug or an error in the app?',
        'I have an idea or a wish for a new feature',
        'How do I give feedback?',
        'How do I contact the team or support?',
      ],
      steps: [
        'Click the speech bubble at the top right: [✦ Feedback melden].',
        'Choose what it is about, and write what happened or what you wish for.',
        'A picture often helps: [Screenshot auswählen]. Make sure that it shows nothing private.',
        'Click [Feedback senden]. You get a number for your report.',
      ],
    },
    es: {
      title: 'Escribir al equipo de Tivora',
      lead: '¿Echas algo en falta o algo no va bien? Díselo a quienes hacen Tivora. Nada de eso se publica.',
      questions: [
        '¿Cómo informo de un error en la app?',
        'Tengo una idea o un deseo para una función nueva',
        '¿Cómo envío comentarios o sugerencias?',
        '¿Cómo contacto con el equipo o el soporte?',
      ],
      steps: [
        'Haz clic en el bocadillo de arriba a la derecha: [✦ Feedback melden].',
        'Elige de qué se trata y escribe qué ha pasado o qué deseas.',
        'Una imagen suele ayudar: [Screenshot auswählen]. Comprueba que no muestre nada privado.',
        'Haz clic en [Feedback senden]. Recibes un número para tu mensaje.',
      ],
    },
    fr: {
      title: 'Écrire à l’équipe de Tivora',
      lead: 'Il te manque quelque chose, ou quelque chose est cassé ? Dis-le à ceux qui font Tivora. Rien n’en devient public.',
      questions: [
        'Comment signaler un bug ou une erreur dans l’app ?',
        'J’ai une idée ou un souhait de nouvelle fonction',
        'Comment donner mon avis sur Tivora ?',
        'Comment contacter l’équipe ou l’assistance ?',
      ],
      steps: [
        'Clique sur la bulle en haut à droite : [✦ Feedback melden].',
        'Choisis de quoi il s’agit, et écris ce qui s’est passé ou ce que tu souhaites.',
        'Une image aide souvent : [Screenshot auswählen]. Vérifie qu’elle ne montre rien de privé.',
        'Clique sur [Feedback senden]. Tu reçois un numéro de suivi.',
      ],
    },
  },
  {
    id: 'sprache',
    under: 'fragen',
    de: {
      title: 'Sprache, Farben und Größe',
      lead: 'Tivora spricht vier Sprachen, kann hell oder dunkel sein und so groß, wie du es brauchst.',
      questions: [
        'Wie ändere ich die Sprache?',
        'Wie schalte ich das dunkle Design ein?',
        'Die Schrift ist zu klein, wie mache ich sie größer?',
      ],
      steps: [
        'Sprache: Öffne links unten die [Einstellungen], wähle bei [App-Sprache] deine und klicke auf [Einstellungen speichern].',
        'Farben: Der Mond oben rechts in der Leiste schaltet auf [☾ Dunkel], die Sonne wieder auf [☀ Hell].',
        'Größe: Klicke in derselben Leiste auf die Prozentzahl. Auch Strg und + oder − ändern sie.',
      ],
    },
    en: {
      title: 'Language, colours and size',
      lead: 'Tivora speaks four languages, can be light or dark, and as large as you need it.',
      questions: [
        'How do I change the language?',
        'How do I turn on dark mode?',
        'The text is too small, how do I make it bigger?',
      ],
      steps: [
        'Language: open the [Einstellungen] at the bottom left, choose yours under [App-Sprache] and click [Einstellungen speichern].',
        'Colours: the moon at the right of the tool bar switches to [☾ Dunkel], the sun back to [☀ Hell].',
        'Size: click the percentage in the same bar. Ctrl and + or − change it, too.',
      ],
    },
    es: {
      title: 'Idioma, colores y tamaño',
      lead: 'Tivora habla cuatro idiomas, puede ser claro u oscuro y tan grande como lo necesites.',
      questions: [
        '¿Cómo cambio el idioma?',
        '¿Cómo activo el modo oscuro?',
        'La letra es muy pequeña, ¿cómo la hago más grande?',
      ],
      steps: [
        'Idioma: abre abajo a la izquierda los [Einstellungen], elige el tuyo en [App-Sprache] y haz clic en [Einstellungen speichern].',
        'Colores: la luna, a la derecha de la barra, cambia a [☾ Dunkel]; el sol vuelve a [☀ Hell].',
        'Tamaño: haz clic en el porcentaje de la misma barra. También lo cambian Ctrl y + o −.',
      ],
    },
    fr: {
      title: 'Langue, couleurs et taille',
      lead: 'Tivora parle quatre langues, peut être clair ou sombre, et aussi grand que tu en as besoin.',
      questions: [
        'Comment changer la langue ?',
        'Comment activer le mode sombre ?',
        'Le texte est trop petit, comment l’agrandir ?',
      ],
      steps: [
        'Langue : ouvre en bas à gauche les [Einstellungen], choisis la tienne sous [App-Sprache] et clique sur [Einstellungen speichern].',
        'Couleurs : la lune, à droite de la barre, passe en [☾ Dunkel] ; le soleil revient en [☀ Hell].',
        'Taille : clique sur le pourcentage dans la même barre. Ctrl et + ou − la changent aussi.',
      ],
    },
  },
  {
    id: 'neu0190',
    de: {
      title: 'Neu in Tivora',
      lead: 'Ab jetzt hilft dir TVR-KI: Frag in eigenen Worten, und du bekommst die passenden Schritte.',
      questions: ['Was ist neu in Tivora?', 'Wie benutze ich TVR-KI?', 'Welche Neuerungen bringt diese Version?'],
      steps: [
        'Klicke oben auf „TVR-KI“, und stelle deine Frage.',
        'Die Antwort nennt dir die Schritte und führt mit einem Link zur passenden Stelle dieser Anleitung.',
        'Fragst du nach etwas, worüber andere geschrieben haben, zeigt sie dir deren öffentliche Beiträge.',
      ],
      notes: [
        'Diese Anleitung öffnest du jederzeit unten im Fenster: [So funktioniert’s ↗]. Sie ist auch ohne Internet da.',
      ],
    },
    en: {
      title: 'New in Tivora',
      lead: 'From now on TVR-KI helps you: ask in your own words, and you get the right steps.',
      questions: ['What is new in Tivora?', 'How do I use TVR-KI?', 'What does this version bring?'],
      steps: [
        'Click “TVR-KI” at the top, and ask your question.',
        'The answer names the steps, and its link leads to the right place in this guide.',
        'If you ask about something that others wrote about, it shows you their public posts.',
      ],
      notes: [
        'Open this guide at any time at the bottom of the window: [So funktioniert’s ↗]. It is there without the internet, too.',
      ],
    },
    es: {
      title: 'Novedades de Tivora',
      lead: 'Desde ahora te ayuda TVR-KI: pregunta con tus propias palabras y recibes los pasos adecuados.',
      questions: ['¿Qué hay de nuevo en Tivora?', '¿Cómo uso TVR-KI?', '¿Qué novedades trae esta versión?'],
      steps: [
        'Haz clic arriba en «TVR-KI» y haz tu pregunta.',
        'La respuesta te da los pasos, y su enlace lleva al lugar adecuado de esta guía.',
        'Si preguntas por algo de lo que otros han escrito, te muestra sus publicaciones públicas.',
      ],
      notes: ['Abre esta guía cuando quieras, abajo en la ventana: [So funktioniert’s ↗]. También está sin internet.'],
    },
    fr: {
      title: 'Nouveautés de Tivora',
      lead: 'Désormais, TVR-KI t’aide : pose ta question avec tes mots, et tu reçois les bonnes étapes.',
      questions: ['Quoi de neuf dans Tivora ?', 'Comment utiliser TVR-KI ?', 'Qu’apporte cette version ?'],
      steps: [
        'Clique en haut sur « TVR-KI » et pose ta question.',
        'La réponse te donne les étapes, et son lien mène au bon endroit de ce guide.',
        'Si tu demandes quelque chose dont d’autres ont parlé, elle te montre leurs publications publiques.',
      ],
      notes: [
        'Ouvre ce guide à tout moment en bas de la fenêtre : [So funktioniert’s ↗]. Il est là même sans internet.',
      ],
    },
  },
];
