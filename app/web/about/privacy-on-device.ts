// What stays on somebody's own computer: in the app's profile folder, and in the browser extension.
import type { AboutPart } from './about-words.ts';

export const IN_APP: AboutPart = {
  id: 'app-daten',
  title: { de: 'In der App', en: 'In the app', es: 'En la app', fr: 'Dans l’app' },
  rows: [
    {
      de: [
        'Einstellungen',
        'Dein Name, deine E-Mail-Adresse, Favoriten, hinzugefügte und ausgeblendete Seiten, gemerkte Webseiten und die Anordnung der Fenster.',
        'bis du sie änderst, auch nach dem Abmelden',
        'wer dein Benutzerkonto auf dem Computer benutzt',
      ],
      en: [
        'Settings',
        'Your name, your email address, favourites, added and hidden pages, saved websites and how the windows are arranged.',
        'until you change them, also after signing out',
        'whoever uses your account on the computer',
      ],
      es: [
        'Ajustes',
        'Tu nombre, tu correo, favoritos, páginas añadidas y ocultas, sitios guardados y la disposición de las ventanas.',
        'hasta que los cambies, también tras cerrar la sesión',
        'quien use tu cuenta de usuario en el ordenador',
      ],
      fr: [
        'Réglages',
        'Ton nom, ton adresse e-mail, les favoris, les pages ajoutées et masquées, les sites enregistrés et la disposition des fenêtres.',
        'jusqu’à ce que tu les changes, même après la déconnexion',
        'qui utilise ta session sur l’ordinateur',
      ],
    },
    {
      de: [
        'Anmeldung',
        'Der Schlüssel deiner Anmeldung und, wenn du es willst, dein Passwort. Beides ist verschlüsselt.',
        'bis du dich abmeldest; das Passwort, bis du es entfernst',
        'nur die App',
      ],
      en: [
        'Sign-in',
        'The key of your sign-in and, if you want that, your password. Both are encrypted.',
        'until you sign out; the password until you remove it',
        'only the app',
      ],
      es: [
        'Inicio de sesión',
        'La clave de tu sesión y, si quieres, tu contraseña. Ambas están cifradas.',
        'hasta que cierres la sesión; la contraseña, hasta que la quites',
        'solo la app',
      ],
      fr: [
        'Connexion',
        'La clé de ta connexion et, si tu le souhaites, ton mot de passe. Les deux sont chiffrés.',
        'jusqu’à ta déconnexion ; le mot de passe, jusqu’à ce que tu le retires',
        'l’app seule',
      ],
    },
    {
      de: [
        'Entwürfe',
        'Texte, die du angefangen und noch nicht gesendet hast, verschlüsselt.',
        'bis du sie sendest oder löschst; nach 30 Tagen räumt die App sie beim nächsten Öffnen weg',
        'nur du',
      ],
      en: [
        'Drafts',
        'Texts that you have begun and not sent yet, encrypted.',
        'until you send or delete them; after 30 days the app clears them away when it next opens them',
        'only you',
      ],
      es: [
        'Borradores',
        'Textos que has empezado y aún no has enviado, cifrados.',
        'hasta que los envíes o borres; pasados 30 días, la app los retira al volver a abrirlos',
        'solo tú',
      ],
      fr: [
        'Brouillons',
        'Les textes commencés et pas encore envoyés, chiffrés.',
        'jusqu’à l’envoi ou la suppression ; après 30 jours, l’app les retire à la prochaine ouverture',
        'toi seulement',
      ],
    },
    {
      de: [
        'Tagebuch der App',
        'Wann sie startete, endete und nach Updates sah, und was dabei schiefging. Keine Adressen, keine Texte.',
        'die neuesten 130 KB',
        'wer dein Benutzerkonto auf dem Computer benutzt',
      ],
      en: [
        'The app’s diary',
        'When it started, ended and looked for updates, and what went wrong. No addresses, no texts.',
        'the newest 130 KB',
        'whoever uses your account on the computer',
      ],
      es: [
        'El diario de la app',
        'Cuándo se abrió, se cerró y buscó actualizaciones, y qué falló. Ni direcciones ni textos.',
        'los 130 KB más recientes',
        'quien use tu cuenta de usuario en el ordenador',
      ],
      fr: [
        'Le journal de l’app',
        'Quand elle a démarré, s’est fermée et a cherché des mises à jour, et ce qui a échoué. Ni adresses ni textes.',
        'les 130 Ko les plus récents',
        'qui utilise ta session sur l’ordinateur',
      ],
    },
    {
      de: [
        'Webseiten im Fenster',
        'Eine Webseite, die du in Tivora ansiehst, sieht dich wie in jedem Browser. Ihre Cookies liegen in einem Ordner für sich.',
        'bis du sie schließt oder die App endet; nach einem Absturz bis zum nächsten Start',
        'die Webseite',
      ],
      en: [
        'Websites in the window',
        'A website that you look at in Tivora sees you as in any browser. Its cookies lie in a folder of their own.',
        'until you close it or the app ends; after a crash, until the next start',
        'the website',
      ],
      es: [
        'Sitios web en la ventana',
        'Un sitio que miras en Tivora te ve como en cualquier navegador. Sus cookies están en una carpeta aparte.',
        'hasta que lo cierres o la app termine; tras un fallo, hasta el siguiente inicio',
        'el sitio web',
      ],
      fr: [
        'Sites dans la fenêtre',
        'Un site que tu regardes dans Tivora te voit comme dans tout navigateur. Ses cookies sont dans un dossier à part.',
        'jusqu’à sa fermeture ou celle de l’app ; après un plantage, jusqu’au prochain démarrage',
        'le site',
      ],
    },
    {
      de: [
        'Filme und Musik anderer',
        'Sie laden erst, wenn du sie abspielst. Dann erfährt der Anbieter deine Netzwerkadresse und kann Cookies in der App ablegen.',
        'bis du den Profilordner löschst',
        'der Anbieter, zum Beispiel YouTube',
      ],
      en: [
        'Films and music of others',
        'They load only when you play them. The provider then learns your network address and can leave cookies in the app.',
        'until you delete the profile folder',
        'the provider, such as YouTube',
      ],
      es: [
        'Películas y música de otros',
        'Se cargan solo cuando las reproduces. Entonces el proveedor conoce tu dirección de red y puede dejar cookies en la app.',
        'hasta que borres la carpeta de perfil',
        'el proveedor, por ejemplo YouTube',
      ],
      fr: [
        'Films et musique d’autrui',
        'Ils ne se chargent que quand tu les lances. Le fournisseur apprend alors ton adresse réseau et peut déposer des cookies dans l’app.',
        'jusqu’à la suppression du dossier de profil',
        'le fournisseur, par exemple YouTube',
      ],
    },
    {
      de: [
        'So geht es weg',
        'All das liegt im Ordner „Tivora“ deiner Anwendungsdaten. Beende die App und lösche ihn. Hast du das Profil einmal repariert, liegen daneben Sicherungen: Lösche auch sie.',
      ],
      en: [
        'How it goes',
        'All of this lies in the folder “Tivora” of your application data. Quit the app and delete it. If you ever repaired the profile, backups lie beside it: delete them, too.',
      ],
      es: [
        'Cómo se borra',
        'Todo esto está en la carpeta «Tivora» de tus datos de aplicaciones. Cierra la app y bórrala. Si alguna vez reparaste el perfil, al lado hay copias de seguridad: bórralas también.',
      ],
      fr: [
        'Comment cela s’efface',
        'Tout cela se trouve dans le dossier « Tivora » de tes données d’application. Quitte l’app et supprime-le. Si tu as déjà réparé le profil, des sauvegardes se trouvent à côté : supprime-les aussi.',
      ],
    },
  ],
};

export const IN_BROWSER: AboutPart = {
  id: 'browser-daten',
  title: {
    de: 'In der Erweiterung',
    en: 'In the extension',
    es: 'En la extensión',
    fr: 'Dans l’extension',
  },
  rows: [
    {
      de: [
        'Offene Tabs',
        'Mit *Tabs übertragen* bekommt die App auf diesem Computer Adresse und Titel deiner öffentlichen Tabs. Von geschützten erfährt sie nur, auf welcher Website sie sind.',
        'solange sie offen sind',
        'die App',
      ],
      en: [
        'Open tabs',
        'With *Share tabs*, the app on this computer gets address and title of your public tabs. Of protected ones it learns only on which website they are.',
        'as long as they are open',
        'the app',
      ],
      es: [
        'Pestañas abiertas',
        'Con *Compartir pestañas*, la app de este ordenador recibe la dirección y el título de tus pestañas públicas. De las protegidas solo sabe en qué sitio están.',
        'mientras estén abiertas',
        'la app',
      ],
      fr: [
        'Onglets ouverts',
        'Avec *Partager les onglets*, l’app de cet ordinateur reçoit l’adresse et le titre de tes onglets publics. Des onglets protégés, elle n’apprend que le site.',
        'tant qu’ils sont ouverts',
        'l’app',
      ],
    },
    {
      de: [
        'Deine Auswahl',
        'Schalter, Sprache, Kopplungscode, versteckte Tabs und eine zufällige Kennung dieses Browsers.',
        'bis du die Erweiterung entfernst',
        'der Browser und die App',
      ],
      en: [
        'Your choices',
        'Switches, language, pairing code, hidden tabs and a random name for this browser.',
        'until you remove the extension',
        'the browser and the app',
      ],
      es: [
        'Tus elecciones',
        'Interruptores, idioma, código de vinculación, pestañas ocultas y un identificador aleatorio de este navegador.',
        'hasta que quites la extensión',
        'el navegador y la app',
      ],
      fr: [
        'Tes choix',
        'Interrupteurs, langue, code d’association, onglets masqués et un identifiant aléatoire de ce navigateur.',
        'jusqu’au retrait de l’extension',
        'le navigateur et l’app',
      ],
    },
    {
      de: [
        'Live-Seitenhinweise',
        'Nur wenn du sie erlaubst: Dann meldet die Erweiterung dem Server deine offenen öffentlichen Seiten, unter einer Kennung, die jeden Tag wechselt.',
        '90 Sekunden im Arbeitsspeicher des Servers',
        'andere nur als Zahl',
      ],
      en: [
        'Live page hints',
        'Only if you allow them: the extension then tells the server your open public pages, under a name that changes every day.',
        '90 seconds in the server’s memory',
        'others, only as a number',
      ],
      es: [
        'Avisos en directo',
        'Solo si los permites: la extensión comunica entonces al servidor tus páginas públicas abiertas, con un identificador que cambia cada día.',
        '90 segundos en la memoria del servidor',
        'los demás, solo como número',
      ],
      fr: [
        'Infos en direct',
        'Seulement si tu les autorises : l’extension signale alors au serveur tes pages publiques ouvertes, sous un identifiant qui change chaque jour.',
        '90 secondes dans la mémoire du serveur',
        'les autres, seulement comme un nombre',
      ],
    },
  ],
};
