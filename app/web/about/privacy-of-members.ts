// What the server keeps of an account.
import type { AboutPart } from './about-words.ts';
import { FOR_EVER, OPERATORS, WITH_ACCOUNT, YOU_AND_OPERATORS } from './privacy-terms.ts';

export const OF_MEMBERS: AboutPart = {
  id: 'konto-daten',
  title: { de: 'Mit Konto', en: 'With an account', es: 'Con una cuenta', fr: 'Avec un compte' },
  rows: [
    {
      de: [
        'Deine Angaben',
        'Benutzername, E-Mail-Adresse, Name, Geburtsdatum und, wenn du sie angibst, deine Anschrift und deine Institution.',
        WITH_ACCOUNT.de,
        'du und die Betreiber; Benutzernamen und Institution alle',
      ],
      en: [
        'Your details',
        'User name, email address, name, date of birth and, if you give them, your postal address and your institution.',
        WITH_ACCOUNT.en,
        'you and the operators; user name and institution everybody',
      ],
      es: [
        'Tus datos',
        'Nombre de usuario, correo, nombre, fecha de nacimiento y, si las indicas, tu dirección postal y tu institución.',
        WITH_ACCOUNT.es,
        'tú y los responsables; el nombre de usuario y la institución, todos',
      ],
      fr: [
        'Tes données',
        'Nom d’utilisateur, adresse e-mail, nom, date de naissance et, si tu les indiques, ton adresse postale et ton institution.',
        WITH_ACCOUNT.fr,
        'toi et les exploitants ; le nom d’utilisateur et l’institution, tout le monde',
      ],
    },
    {
      de: [
        'Womit du dich anmeldest',
        'Ein Prüfwert deines Passworts, deine Passkeys, der Schlüssel deiner Authenticator-App, und wann du dich angemeldet hast.',
        'bis du es entfernst oder dein Konto endet; Prüfwerte deiner Anmeldungen einen Tag länger, damit deine Apps vom Ende erfahren',
        OPERATORS.de,
      ],
      en: [
        'What you sign in with',
        'A check value of your password, your passkeys, the key of your authenticator app, and when you signed in.',
        'until you remove it or your account ends; check values of your sign-ins for one more day, so that your apps learn of the end',
        OPERATORS.en,
      ],
      es: [
        'Con qué inicias sesión',
        'Un valor de comprobación de tu contraseña, tus llaves de acceso, la clave de tu app de autenticación y cuándo iniciaste sesión.',
        'hasta que lo quites o termine tu cuenta; valores de comprobación de tus sesiones, un día más, para que tus apps sepan del final',
        OPERATORS.es,
      ],
      fr: [
        'De quoi te connecter',
        'Une valeur de contrôle de ton mot de passe, tes clés d’accès, la clé de ton app d’authentification et les dates de tes connexions.',
        'jusqu’à ce que tu le retires ou à la fin de ton compte ; des valeurs de contrôle de tes connexions, un jour de plus, pour que tes apps apprennent la fin',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Private Gespräche',
        'Texte und Dateien. Auf dem Weg sind sie verschlüsselt, auf dem Server nicht.',
        'bis du sie löschst oder dein Konto endet',
        'wer im Gespräch ist; technisch auch die Betreiber',
      ],
      en: [
        'Private conversations',
        'Texts and files. On their way they are encrypted, on the server they aren’t.',
        'until you delete them or your account ends',
        'who is in the conversation; technically the operators, too',
      ],
      es: [
        'Conversaciones privadas',
        'Textos y archivos. Van cifrados por el camino, pero no en el servidor.',
        'hasta que los borres o termine tu cuenta',
        'quien esté en la conversación; técnicamente, también los responsables',
      ],
      fr: [
        'Conversations privées',
        'Textes et fichiers. Ils sont chiffrés en chemin, mais pas sur le serveur.',
        'jusqu’à ce que tu les supprimes ou à la fin de ton compte',
        'qui est dans la conversation ; techniquement aussi les exploitants',
      ],
    },
    {
      de: [
        'Was du dir merkst',
        'Freundschaften, Blockierungen, Favoriten, gespeicherte Webseiten, gelesene Hinweise und wie deine Seiten angeordnet sind.',
        'bis du es änderst',
        'du und die Betreiber; Freundschaften, wem dein Profil sie zeigt',
      ],
      en: [
        'What you keep',
        'Friendships, blocks, favourites, saved websites, notices that you read, and how your pages are arranged.',
        'until you change it',
        'you and the operators; friendships, whom your profile shows them to',
      ],
      es: [
        'Lo que guardas',
        'Amistades, bloqueos, favoritos, sitios guardados, avisos leídos y la disposición de tus páginas.',
        'hasta que lo cambies',
        'tú y los responsables; amistades, aquellos a quienes las muestre tu perfil',
      ],
      fr: [
        'Ce que tu gardes',
        'Amitiés, blocages, favoris, sites enregistrés, avis lus et la disposition de tes pages.',
        'jusqu’à ce que tu le changes',
        'toi et les exploitants ; amitiés, ceux à qui ton profil les montre',
      ],
    },
    {
      de: [
        'Deine Stufe',
        'Deine Punkte, wofür und wann es sie gab, auch an welchem Tag du in welchem Chat geschrieben hast.',
        'bis dein Konto endet, auch wenn du das Geschriebene löschst',
        'die Stufe alle, das Übrige die Betreiber',
      ],
      en: [
        'Your level',
        'Your points, what they were for and when, also on which day you wrote in which chat.',
        'until your account ends, also if you delete what you wrote',
        'the level everybody, the rest the operators',
      ],
      es: [
        'Tu nivel',
        'Tus puntos, por qué y cuándo los recibiste, también qué día escribiste en qué chat.',
        'hasta que termine tu cuenta, aunque borres lo escrito',
        'el nivel, todos; lo demás, los responsables',
      ],
      fr: [
        'Ton niveau',
        'Tes points, leur raison et leur date, y compris quel jour tu as écrit dans quel chat.',
        'jusqu’à la fin de ton compte, même si tu supprimes ce que tu as écrit',
        'le niveau, tout le monde ; le reste, les exploitants',
      ],
    },
    {
      de: [
        'Rechnungen',
        'Mit deinem Namen und deiner Anschrift, wenn du zahlendes Mitglied bist. Dazu, bis wann du gezahlt hast und ob deine Identität geprüft ist.',
        FOR_EVER.de,
        YOU_AND_OPERATORS.de,
      ],
      en: [
        'Invoices',
        'With your name and address, if you are a paying member. Also until when you have paid, and whether your identity was checked.',
        FOR_EVER.en,
        YOU_AND_OPERATORS.en,
      ],
      es: [
        'Facturas',
        'Con tu nombre y dirección, si eres miembro de pago. También hasta cuándo has pagado y si se comprobó tu identidad.',
        FOR_EVER.es,
        YOU_AND_OPERATORS.es,
      ],
      fr: [
        'Factures',
        'Avec ton nom et ton adresse, si tu es membre payant. Aussi jusqu’à quand tu as payé, et si ton identité a été vérifiée.',
        FOR_EVER.fr,
        YOU_AND_OPERATORS.fr,
      ],
    },
    {
      de: [
        'Kündigungen',
        'Was du in das Formular schreibst, mit dem du einen Vertrag kündigst, und seine Sprache.',
        FOR_EVER.de,
        OPERATORS.de,
      ],
      en: [
        'Cancellations',
        'What you write into the form with which you end a contract, and its language.',
        FOR_EVER.en,
        OPERATORS.en,
      ],
      es: [
        'Cancelaciones',
        'Lo que escribes en el formulario con el que cancelas un contrato, y su idioma.',
        FOR_EVER.es,
        OPERATORS.es,
      ],
      fr: [
        'Résiliations',
        'Ce que tu écris dans le formulaire avec lequel tu résilies un contrat, et sa langue.',
        FOR_EVER.fr,
        OPERATORS.fr,
      ],
    },
  ],
};
