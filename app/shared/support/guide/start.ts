// The first minutes.
import type { GuideSection } from './section.ts';

export const START: readonly GuideSection[] = [
  {
    id: 'app',
    de: {
      title: 'Tivora starten',
      lead: 'Eine Webadresse genügt, und du bist im Gespräch. Du brauchst dafür weder Konto noch Erweiterung.',
      questions: [
        'Wie fange ich an?',
        'Was ist Tivora, und wozu dient diese App?',
        'Erste Schritte',
        'Wie öffne ich den Chat einer Webseite ohne Erweiterung?',
        'Wie füge ich eine Webseite von Hand hinzu?',
      ],
      steps: [
        'Klicke links unten auf [＋ Webseite manuell hinzufügen].',
        'Gib eine Adresse ein, zum Beispiel beispiel.de, und klicke auf [Chat öffnen ↗].',
        'Schreib unten ein Hallo und drücke Enter. Wer dieselbe Webseite offen hat, liest es sofort.',
        'Sollen deine Tabs von selbst erscheinen? Verbinde deinen Browser mit [＋ Neuen Browser hinzufügen].',
      ],
    },
    en: {
      title: 'Get started with Tivora',
      lead: 'A web address is enough, and you are in a conversation. You need neither an account nor an extension.',
      questions: [
        'How do I start?',
        'What is Tivora, and what is this app for?',
        'First steps',
        'How do I open a website’s chat without the extension?',
        'How do I add a website by hand?',
      ],
      steps: [
        'Click [＋ Webseite manuell hinzufügen] at the bottom left.',
        'Type an address, such as example.com, and click [Chat öffnen ↗].',
        'Write hello at the bottom and press Enter. Whoever has the same website open reads it at once.',
        'Do you want your tabs to appear by themselves? Connect your browser with [＋ Neuen Browser hinzufügen].',
      ],
    },
    es: {
      title: 'Empezar con Tivora',
      lead: 'Basta una dirección web y ya estás conversando. No necesitas ni cuenta ni extensión.',
      questions: [
        '¿Cómo empiezo?',
        '¿Qué es Tivora y para qué sirve esta aplicación?',
        'Primeros pasos',
        '¿Cómo abro el chat de un sitio web sin la extensión?',
        '¿Cómo añado un sitio web a mano?',
      ],
      steps: [
        'Haz clic abajo a la izquierda en [＋ Webseite manuell hinzufügen].',
        'Escribe una dirección, por ejemplo ejemplo.es, y haz clic en [Chat öffnen ↗].',
        'Escribe un saludo abajo y pulsa Intro. Quien tenga abierto el mismo sitio lo lee al momento.',
        '¿Quieres que tus pestañas aparezcan solas? Conecta tu navegador con [＋ Neuen Browser hinzufügen].',
      ],
    },
    fr: {
      title: 'Démarrer avec Tivora',
      lead: 'Une adresse web suffit, et te voilà dans la conversation. Il ne faut ni compte ni extension.',
      questions: [
        'Par où commencer ?',
        'Qu’est-ce que Tivora, et à quoi sert cette application ?',
        'Premiers pas',
        'Comment ouvrir le chat d’un site sans l’extension ?',
        'Comment ajouter un site à la main ?',
      ],
      steps: [
        'Clique en bas à gauche sur [＋ Webseite manuell hinzufügen].',
        'Saisis une adresse, par exemple exemple.fr, puis clique sur [Chat öffnen ↗].',
        'Écris bonjour en bas et appuie sur Entrée. Ceux qui ont le même site ouvert le lisent aussitôt.',
        'Tu veux que tes onglets apparaissent d’eux-mêmes ? Connecte ton navigateur avec [＋ Neuen Browser hinzufügen].',
      ],
    },
  },
  {
    id: 'kostenlos-starten',
    under: 'app',
    de: {
      title: 'Kostenlos ein Konto erstellen',
      lead: 'Mit einem Konto schreibst du Beiträge, findest Freunde und führst persönliche Chats. Es kostet nichts.',
      questions: [
        'Wie erstelle ich ein Konto?',
        'Wie registriere ich mich?',
        'Was kostet Tivora? Ist es kostenlos?',
        'Brauche ich ein Konto, und was bringt es mir?',
      ],
      steps: [
        'Klicke links unten auf [Anmelden / Konto erstellen] und dann auf [Konto erstellen].',
        'Mit [Konto im Browser erstellen ↗] öffnet sich die Kontoseite. Wähle dort Benutzernamen und Passwort, und fülle die Felder aus. Deine Anschrift ist freiwillig.',
        'Klicke auf [Konto erstellen & Code senden], und gib den Code aus deiner E-Mail ein.',
        'Geh zurück zur App: Sie hat dich inzwischen selbst angemeldet.',
      ],
      notes: ['Öffentlich ist nur dein Benutzername. E-Mail-Adresse, Name und Anschrift bleiben privat.'],
    },
    en: {
      title: 'Create a free account',
      lead: 'With an account you write posts, find friends and chat in private. It costs nothing.',
      questions: [
        'How do I create an account?',
        'How do I register or sign up?',
        'What does Tivora cost? Is it free?',
        'Do I need an account, and what do I get from it?',
      ],
      steps: [
        'Click [Anmelden / Konto erstellen] at the bottom left, then [Konto erstellen].',
        '[Konto im Browser erstellen ↗] opens the account page. Choose a user name and a password there, and fill in the fields. Your postal address is optional.',
        'Click [Konto erstellen & Code senden], and type the code from your email.',
        'Go back to the app: it has signed you in by itself.',
      ],
      notes: ['Only your user name is public. Email address, name and postal address stay private.'],
    },
    es: {
      title: 'Crear una cuenta gratis',
      lead: 'Con una cuenta escribes publicaciones, encuentras amigos y chateas en privado. No cuesta nada.',
      questions: [
        '¿Cómo creo una cuenta?',
        '¿Cómo me registro?',
        '¿Cuánto cuesta Tivora? ¿Es gratis?',
        '¿Necesito una cuenta y qué me aporta?',
      ],
      steps: [
        'Haz clic abajo a la izquierda en [Anmelden / Konto erstellen] y después en [Konto erstellen].',
        'Con [Konto im Browser erstellen ↗] se abre la página de la cuenta. Elige allí un nombre de usuario y una contraseña, y rellena los campos. Tu dirección postal es opcional.',
        'Haz clic en [Konto erstellen & Code senden] y escribe el código que recibes por correo.',
        'Vuelve a la app: ya ha iniciado tu sesión.',
      ],
      notes: ['Solo tu nombre de usuario es público. El correo, el nombre y la dirección son privados.'],
    },
    fr: {
      title: 'Créer un compte gratuit',
      lead: 'Avec un compte, tu publies, tu trouves des amis et tu discutes en privé. C’est gratuit.',
      questions: [
        'Comment créer un compte ?',
        'Comment m’inscrire ?',
        'Combien coûte Tivora ? Est-ce gratuit ?',
        'Ai-je besoin d’un compte, et qu’est-ce que ça m’apporte ?',
      ],
      steps: [
        'Clique en bas à gauche sur [Anmelden / Konto erstellen], puis sur [Konto erstellen].',
        '[Konto im Browser erstellen ↗] ouvre la page du compte. Choisis-y un nom d’utilisateur et un mot de passe, puis remplis les champs. Ton adresse postale est facultative.',
        'Clique sur [Konto erstellen & Code senden], puis saisis le code reçu par e-mail.',
        'Reviens à l’app : elle a déjà ouvert ta session.',
      ],
      notes: ['Seul ton nom d’utilisateur est public. L’e-mail, le nom et l’adresse restent privés.'],
    },
  },
  {
    id: 'erklaervideos',
    under: 'app',
    de: {
      title: 'Das Fenster auf einen Blick',
      lead: 'Fünf Bereiche, und jeder hat seinen festen Platz.',
      questions: [
        'Wo finde ich was im Fenster?',
        'Erkläre mir die Oberfläche',
        'Gibt es ein Video oder einen Rundgang?',
        'Wie starte ich die Tour noch einmal?',
        'Was bedeuten die Bereiche?',
      ],
      steps: [
        'Links stehen deine Webseiten, nach Browsern geordnet, darunter dein Konto und die [Einstellungen].',
        'In der Mitte sprichst und liest du: [Webseiten-Chat] und [Second Layer], auf Wunsch nebeneinander.',
        'Rechts sind deine Leute: [Persönlich & Gruppen].',
        'Oben steht alles, was gerade offen ist. In die Adresszeile darunter kannst du jede Webadresse eingeben.',
        'Unten siehst du unter [Community & Statistik], wo gerade am meisten los ist.',
      ],
      notes: [
        'Möchtest du es gezeigt bekommen? In den [Einstellungen] führt dich [Rundgänge erneut ansehen] durch jeden Bereich.',
      ],
    },
    en: {
      title: 'The window at a glance',
      lead: 'Five areas, and each has its fixed place.',
      questions: [
        'Where do I find things in the window?',
        'Explain the interface',
        'Is there a video or a tour?',
        'How do I see the tour again?',
        'What do the areas mean?',
      ],
      steps: [
        'At the left are your websites, sorted by browser, and below them your account and the [Einstellungen].',
        'In the middle you talk and read: [Webseiten-Chat] and [Second Layer], side by side if you like.',
        'At the right are your people: [Persönlich & Gruppen].',
        'At the top is all that is open right now. Type any web address into the address bar below.',
        'At the bottom, [Community & Statistik] shows where most is going on.',
      ],
      notes: [
        'Would you rather be shown around? In the [Einstellungen], [Rundgänge erneut ansehen] leads you through each area.',
      ],
    },
    es: {
      title: 'La ventana de un vistazo',
      lead: 'Cinco zonas, y cada una tiene su sitio fijo.',
      questions: [
        '¿Dónde encuentro cada cosa en la ventana?',
        'Explícame la interfaz',
        '¿Hay un vídeo o una visita guiada?',
        '¿Cómo repito el recorrido?',
        '¿Qué significan las zonas?',
      ],
      steps: [
        'A la izquierda están tus sitios web, ordenados por navegador, y debajo tu cuenta y los [Einstellungen].',
        'En el centro hablas y lees: [Webseiten-Chat] y [Second Layer], uno al lado del otro si quieres.',
        'A la derecha está tu gente: [Persönlich & Gruppen].',
        'Arriba ves todo lo que está abierto. En la barra de direcciones de debajo puedes escribir cualquier dirección.',
        'Abajo, [Community & Statistik] muestra dónde hay más movimiento.',
      ],
      notes: [
        '¿Prefieres que te lo enseñen? En los [Einstellungen], [Rundgänge erneut ansehen] te lleva por cada zona.',
      ],
    },
    fr: {
      title: 'La fenêtre en un coup d’œil',
      lead: 'Cinq zones, et chacune a sa place.',
      questions: [
        'Où se trouve quoi dans la fenêtre ?',
        'Explique-moi l’interface',
        'Y a-t-il une vidéo ou une visite guidée ?',
        'Comment revoir la visite ?',
        'Que signifient les zones ?',
      ],
      steps: [
        'À gauche se trouvent tes sites, classés par navigateur, puis ton compte et les [Einstellungen].',
        'Au milieu, tu parles et tu lis : [Webseiten-Chat] et [Second Layer], côte à côte si tu veux.',
        'À droite, il y a tes proches : [Persönlich & Gruppen].',
        'En haut figure tout ce qui est ouvert. Dans la barre d’adresse en dessous, tu peux saisir n’importe quelle adresse.',
        'En bas, [Community & Statistik] montre où il se passe le plus de choses.',
      ],
      notes: [
        'Tu préfères qu’on te montre ? Dans les [Einstellungen], [Rundgänge erneut ansehen] te guide dans chaque zone.',
      ],
    },
  },
];
