// Who one is here: the profile, the way in, and the way out.
import type { GuideSection } from './section.ts';

export const ACCOUNT: readonly GuideSection[] = [
  {
    id: 'profile',
    de: {
      title: 'Konto und Profil',
      lead: 'Dein Profil zeigt anderen so viel von dir, wie du willst. Jede Angabe hat ihren eigenen Leserkreis.',
      questions: [
        'Wie bearbeite ich mein Profil?',
        'Wie ändere ich mein Profilbild?',
        'Wer sieht meine persönlichen Angaben?',
        'Wie bestimme ich, wer mir schreiben darf?',
        'Unbekannte sollen mich nicht anschreiben',
      ],
      steps: [
        'Klicke oben auf [◉ Mein Profil] und dann auf [Profil bearbeiten].',
        'Lege ein Bild ab und fülle aus, was du zeigen möchtest.',
        'Wähle neben jeder Angabe, wer sie sieht: [Öffentlich], [Freunde] oder [Nur ich].',
        'Weiter unten bestimmst du, wer dir schreiben und wer dich einladen darf. Klicke auf [Profil speichern].',
        'Wie andere dich sehen, zeigt [Öffentliche Ansicht].',
      ],
    },
    en: {
      title: 'Account and profile',
      lead: 'Your profile shows others as much of you as you like. Each detail has readers of its own.',
      questions: [
        'How do I edit my profile?',
        'How do I change my profile picture?',
        'Who sees my personal details?',
        'How do I decide who may write to me?',
        'How do I stop strangers from messaging me?',
      ],
      steps: [
        'Click [◉ Mein Profil] at the top, then [Profil bearbeiten].',
        'Drop a picture, and fill in what you want to show.',
        'Beside each detail, choose who sees it: [Öffentlich], [Freunde] or [Nur ich].',
        'Further down you decide who may write to you and who may invite you. Click [Profil speichern].',
        '[Öffentliche Ansicht] shows how others see you.',
      ],
    },
    es: {
      title: 'Cuenta y perfil',
      lead: 'Tu perfil muestra a los demás lo que tú quieras. Cada dato tiene sus propios lectores.',
      questions: [
        '¿Cómo edito mi perfil?',
        '¿Cómo cambio mi foto de perfil?',
        '¿Quién ve mis datos personales?',
        '¿Cómo decido quién puede escribirme?',
        'No quiero que me escriban desconocidos',
      ],
      steps: [
        'Haz clic arriba en [◉ Mein Profil] y luego en [Profil bearbeiten].',
        'Suelta una imagen y rellena lo que quieras mostrar.',
        'Junto a cada dato, elige quién lo ve: [Öffentlich], [Freunde] o [Nur ich].',
        'Más abajo decides quién puede escribirte y quién puede invitarte. Haz clic en [Profil speichern].',
        '[Öffentliche Ansicht] te enseña cómo te ven los demás.',
      ],
    },
    fr: {
      title: 'Compte et profil',
      lead: 'Ton profil montre de toi ce que tu veux. Chaque information a ses propres lecteurs.',
      questions: [
        'Comment modifier mon profil ?',
        'Comment changer ma photo de profil ?',
        'Qui voit mes informations personnelles ?',
        'Comment décider qui peut m’écrire ?',
        'Comment empêcher des inconnus de m’écrire ?',
      ],
      steps: [
        'Clique en haut sur [◉ Mein Profil], puis sur [Profil bearbeiten].',
        'Dépose une image et remplis ce que tu veux montrer.',
        'À côté de chaque information, choisis qui la voit : [Öffentlich], [Freunde] ou [Nur ich].',
        'Plus bas, tu décides qui peut t’écrire et qui peut t’inviter. Clique sur [Profil speichern].',
        '[Öffentliche Ansicht] te montre comment les autres te voient.',
      ],
    },
  },
  {
    id: 'anmeldung',
    under: 'profile',
    de: {
      title: 'Anmelden und Passwort',
      lead: 'Du kommst mit einem Code aus deiner E-Mail hinein, mit deinem Passwort oder mit einem Passkey.',
      questions: [
        'Ich habe mein Passwort vergessen',
        'Wie kann ich mich anmelden oder abmelden?',
        'Wie ändere ich mein Passwort oder meine E-Mail-Adresse?',
        'Wie richte ich einen Passkey oder eine Authenticator-App ein?',
        'Der Anmeldecode kommt nicht an',
      ],
      steps: [
        'Klicke links unten auf [Anmelden / Konto erstellen]. Wähle [E-Mail-Code] oder [Passwort].',
        'Passwort weg? [Passwort vergessen?] schickt dir einen Code, mit dem du ein neues festlegst.',
        'Kommt kein Code an, sieh im Spam-Ordner nach, und lass dir einen neuen schicken: [Neuen Code senden].',
        'Passwort, E-Mail-Adresse, Passkeys und Authenticator-App änderst du auf deiner Kontoseite. Klicke links unten auf deinen Namen und dann auf [Anmeldung & Sicherheit].',
        'Im selben Fenster steht [Abmelden].',
      ],
    },
    en: {
      title: 'Sign in, and passwords',
      lead: 'You get in with a code from your e-mail, with your password or with a passkey.',
      questions: [
        'I forgot my password',
        'How do I sign in, log in or log out?',
        'How do I change my password or my e-mail address?',
        'How do I set up a passkey or an authenticator app?',
        'The sign-in code doesn’t arrive',
      ],
      steps: [
        'Click [Anmelden / Konto erstellen] at the bottom left. Choose [E-Mail-Code] or [Passwort].',
        'Password gone? [Passwort vergessen?] sends you a code with which you set a new one.',
        'If no code arrives, look in your spam folder, and have another one sent: [Neuen Code senden].',
        'Change password, e-mail address, passkeys and authenticator app on your account page. Click your name at the bottom left, then [Anmeldung & Sicherheit].',
        'The same window has [Abmelden].',
      ],
    },
    es: {
      title: 'Iniciar sesión y contraseña',
      lead: 'Entras con un código que recibes por correo, con tu contraseña o con una llave de acceso.',
      questions: [
        'He olvidado mi contraseña',
        '¿Cómo inicio o cierro sesión?',
        '¿Cómo cambio mi contraseña o mi correo electrónico?',
        '¿Cómo configuro una llave de acceso o una app de autenticación?',
        'No me llega el código de acceso',
      ],
      steps: [
        'Haz clic abajo a la izquierda en [Anmelden / Konto erstellen]. Elige [E-Mail-Code] o [Passwort].',
        '¿Sin contraseña? [Passwort vergessen?] te envía un código con el que pones una nueva.',
        'Si no llega ningún código, mira en la carpeta de spam y pide otro: [Neuen Code senden].',
        'Cambia la contraseña, el correo, las llaves de acceso y la app de autenticación en la página de tu cuenta. Haz clic abajo a la izquierda en tu nombre y luego en [Anmeldung & Sicherheit].',
        'En la misma ventana está [Abmelden].',
      ],
    },
    fr: {
      title: 'Se connecter et mot de passe',
      lead: 'Tu entres avec un code reçu par e-mail, avec ton mot de passe ou avec une clé d’accès.',
      questions: [
        'J’ai oublié mon mot de passe',
        'Comment me connecter ou me déconnecter ?',
        'Comment changer mon mot de passe ou mon adresse e-mail ?',
        'Comment configurer une clé d’accès ou une app d’authentification ?',
        'Le code de connexion n’arrive pas',
      ],
      steps: [
        'Clique en bas à gauche sur [Anmelden / Konto erstellen]. Choisis [E-Mail-Code] ou [Passwort].',
        'Plus de mot de passe ? [Passwort vergessen?] t’envoie un code pour en choisir un nouveau.',
        'Si aucun code n’arrive, regarde dans les spams et fais-en envoyer un autre : [Neuen Code senden].',
        'Change mot de passe, adresse e-mail, clés d’accès et app d’authentification sur la page de ton compte. Clique sur ton nom en bas à gauche, puis sur [Anmeldung & Sicherheit].',
        'La même fenêtre contient [Abmelden].',
      ],
    },
  },
  {
    id: 'konto-loeschen',
    under: 'profile',
    de: {
      title: 'Das Konto löschen',
      lead: 'Mit dem Konto gehen deine Beiträge, Kommentare und Nachrichten. Das lässt sich nicht rückgängig machen.',
      questions: [
        'Wie lösche ich mein Konto?',
        'Wie kündige ich oder steige ganz aus?',
        'Was passiert mit meinen Beiträgen?',
      ],
      steps: [
        'Klicke links unten auf deinen Namen und dann auf [Anmeldung & Sicherheit]. Deine Kontoseite öffnet sich im Browser.',
        'Klicke dort ganz unten auf [Konto löschen].',
        'Gib zur Bestätigung Passwort und Benutzernamen ein und klicke auf [Konto endgültig löschen].',
      ],
      notes: ['Rechnungen bleiben aufbewahrt, weil das Gesetz es verlangt.'],
    },
    en: {
      title: 'Delete your account',
      lead: 'Your posts, comments and messages go with the account. This can’t be undone.',
      questions: ['How do I delete my account?', 'How do I cancel or leave for good?', 'What happens to my posts?'],
      steps: [
        'Click your name at the bottom left, then [Anmeldung & Sicherheit]. Your account page opens in the browser.',
        'Click [Konto löschen] at its very end.',
        'To confirm, type your password and your user name, and click [Konto endgültig löschen].',
      ],
      notes: ['Invoices are kept, because the law asks for it.'],
    },
    es: {
      title: 'Eliminar tu cuenta',
      lead: 'Con la cuenta se van tus publicaciones, comentarios y mensajes. No se puede deshacer.',
      questions: ['¿Cómo elimino mi cuenta?', '¿Cómo me doy de baja para siempre?', '¿Qué pasa con mis publicaciones?'],
      steps: [
        'Haz clic abajo a la izquierda en tu nombre y luego en [Anmeldung & Sicherheit]. La página de tu cuenta se abre en el navegador.',
        'Haz clic al final del todo en [Konto löschen].',
        'Para confirmar, escribe tu contraseña y tu nombre de usuario, y haz clic en [Konto endgültig löschen].',
      ],
      notes: ['Las facturas se conservan porque lo exige la ley.'],
    },
    fr: {
      title: 'Supprimer ton compte',
      lead: 'Tes publications, commentaires et messages partent avec le compte. C’est irréversible.',
      questions: [
        'Comment supprimer mon compte ?',
        'Comment résilier ou partir pour de bon ?',
        'Que deviennent mes publications ?',
      ],
      steps: [
        'Clique sur ton nom en bas à gauche, puis sur [Anmeldung & Sicherheit]. La page de ton compte s’ouvre dans le navigateur.',
        'Tout en bas, clique sur [Konto löschen].',
        'Pour confirmer, saisis ton mot de passe et ton nom d’utilisateur, puis clique sur [Konto endgültig löschen].',
      ],
      notes: ['Les factures sont conservées, car la loi l’exige.'],
    },
  },
];
