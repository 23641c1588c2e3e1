// What else reaches the server, and how all of it goes.
import { accountPage, pageAddress } from '../../shared/site-pages.ts';
import type { AboutPart } from './about-words.ts';
import { FOR_EVER, OPERATORS } from './privacy-terms.ts';

export const ELSE: AboutPart = {
  id: 'weiteres',
  title: { de: 'Außerdem', en: 'Besides', es: 'Además', fr: 'En outre' },
  rows: [
    {
      de: [
        'Netzwerkadresse',
        'Der Server sieht sie bei jeder Anfrage und zählt mit ihr, wer zu oft kommt. Aufgeschrieben wird höchstens ein Prüfwert mit einem geheimen Schlüssel.',
        'höchstens einen Tag im Arbeitsspeicher; der Prüfwert so lange wie das, wozu er gehört',
        OPERATORS.de,
      ],
      en: [
        'Network address',
        'The server sees it with each request and counts by it who comes too often. At most a check value with a secret key is written down.',
        'at most a day in memory; the check value as long as what it belongs to',
        OPERATORS.en,
      ],
      es: [
        'Dirección de red',
        'El servidor la ve en cada petición y cuenta con ella quién viene demasiado. Como mucho se anota un valor de comprobación con una clave secreta.',
        'como mucho un día en memoria; el valor, tanto como aquello a lo que pertenece',
        OPERATORS.es,
      ],
      fr: [
        'Adresse réseau',
        'Le serveur la voit à chaque requête et compte grâce à elle qui vient trop souvent. Il note tout au plus une valeur de contrôle avec une clé secrète.',
        'un jour au plus en mémoire ; la valeur, aussi longtemps que ce à quoi elle appartient',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Feedback',
        'Dein Text, die Sprache der App und was du dazugibst: E-Mail-Adresse, Bildschirmfoto, Angaben zum Gerät. Liest auch ein KI-Dienst den Text, steht es im Formular; alles andere bleibt hier.',
        FOR_EVER.de,
        OPERATORS.de,
      ],
      en: [
        'Feedback',
        'Your text, the app’s language and what you add: email address, screenshot, facts about the device. If an AI service reads the text, too, the form says so; everything else stays here.',
        FOR_EVER.en,
        OPERATORS.en,
      ],
      es: [
        'Comentarios para nosotros',
        'Tu texto, el idioma de la app y lo que añadas: correo, captura de pantalla, datos del dispositivo. Si también lo lee un servicio de IA, el formulario lo dice; todo lo demás se queda aquí.',
        FOR_EVER.es,
        OPERATORS.es,
      ],
      fr: [
        'Retours',
        'Ton texte, la langue de l’app et ce que tu y joins : adresse e-mail, capture d’écran, données sur l’appareil. Si un service d’IA le lit aussi, le formulaire le dit ; tout le reste demeure ici.',
        FOR_EVER.fr,
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Nutzungsstatistik',
        '[Freiwillige Nutzungsstatistik] ist an, bis du sie ausschaltest. Es kommen Gruppen wie dein Alter und deine Minuten in jedem Bereich der App an, und der Server zählt sie nur zu Summen eines Monats zusammen.',
        'die Summen ohne Ende',
        OPERATORS.de,
      ],
      en: [
        'Usage statistics',
        '[Freiwillige Nutzungsstatistik] is on until you turn it off. Groups such as your age and your minutes in each area of the app arrive, and the server only adds them up to sums of a month.',
        'the sums, without end',
        OPERATORS.en,
      ],
      es: [
        'Estadísticas de uso',
        '[Freiwillige Nutzungsstatistik]: activadas hasta que las desactives. Llegan grupos como tu edad y tus minutos en cada área de la app, y el servidor solo los suma en totales de un mes.',
        'los totales, sin límite',
        OPERATORS.es,
      ],
      fr: [
        'Statistiques d’utilisation',
        '[Freiwillige Nutzungsstatistik] : actives tant que tu ne les désactives pas. Des groupes comme ton âge et tes minutes dans chaque partie de l’app arrivent, et le serveur les additionne seulement en totaux d’un mois.',
        'les totaux, sans limite',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Als Gast',
        'Eine Kennung deiner App, dein Gastname und wann du zuletzt da warst. Meldest du dich in dieser App an, auch, zu welchem Konto sie gehört.',
        'ohne Ende; zu welchem Konto, bis das endet',
        OPERATORS.de,
      ],
      en: [
        'As a guest',
        'A name that your app made up for itself, your guest name and when you were last here. If you sign in with that app, also which account it belongs to.',
        'without end; which account, until that ends',
        OPERATORS.en,
      ],
      es: [
        'Como invitado',
        'Un identificador de tu app, tu nombre de invitado y cuándo estuviste por última vez. Si inicias sesión en esa app, también a qué cuenta pertenece.',
        'sin límite; a qué cuenta, hasta que esta termine',
        OPERATORS.es,
      ],
      fr: [
        'En tant qu’invité',
        'Un identifiant de ton app, ton nom d’invité et ta dernière visite. Si tu te connectes dans cette app, aussi à quel compte elle appartient.',
        'sans limite ; à quel compte, jusqu’à la fin de celui-ci',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Sperren und Bewerbungen',
        'Wer gesperrt ist und warum, was jemand dagegen einwendet, wer sich für die Moderation bewirbt, und was die Betreiber an Konten ändern.',
        'höchstens, bis das Konto endet; von Gästen ohne Ende',
        OPERATORS.de,
      ],
      en: [
        'Blocks and applications',
        'Who is shut out and why, what somebody says against it, who applies to be a moderator, and what the operators change about accounts.',
        'at most until the account ends; of guests, without end',
        OPERATORS.en,
      ],
      es: [
        'Bloqueos y solicitudes',
        'Quién está excluido y por qué, qué alega en contra, quién se ofrece para moderar y qué cambian los responsables en las cuentas.',
        'como mucho hasta que termine la cuenta; de los invitados, sin límite',
        OPERATORS.es,
      ],
      fr: [
        'Blocages et candidatures',
        'Quels accès sont bloqués et pourquoi, ce que quelqu’un y oppose, qui se propose pour la modération, et ce que les exploitants changent aux comptes.',
        'au plus jusqu’à la fin du compte ; pour les invités, sans limite',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Fragen an die Hilfe',
        'Der Server behält sie nicht. Antwortet eine KI von außen, sagt es dir die Hilfe vorher, und der Server zählt, wie viele Fragen dein Browser oder deine App stellt.',
        'nur die Zahl, für den Tag',
        'niemand',
      ],
      en: [
        'Questions to the help',
        'The server doesn’t keep them. Where an AI outside answers, the help tells you beforehand, and the server counts how many questions your browser or app asks.',
        'only the number, for the day',
        'nobody',
      ],
      es: [
        'Preguntas a la ayuda',
        'El servidor no las guarda. Si responde una IA externa, la ayuda te avisa antes y el servidor cuenta cuántas preguntas hace tu navegador o tu app.',
        'solo el número, durante el día',
        'nadie',
      ],
      fr: [
        'Questions à l’aide',
        'Le serveur ne les garde pas. Si une IA externe répond, l’aide te le dit avant, et le serveur compte les questions que pose ton navigateur ou ton app.',
        'seulement le nombre, pour la journée',
        'personne',
      ],
    },
    {
      de: [
        'Hinweise der Betreiber',
        'Welche du gesehen und bestätigt hast, und welche Fehler deine App gemeldet hat: nur deren Kennung, keine Inhalte.',
        'Fehler einen Tag, das Übrige höchstens 30 Tage',
        OPERATORS.de,
      ],
      en: [
        'Notices from the operators',
        'Which of them you saw and confirmed, and which errors your app reported: only what kind they were, nothing of yours.',
        'errors a day, the rest 30 days at most',
        OPERATORS.en,
      ],
      es: [
        'Avisos de los responsables',
        'Cuáles has visto y confirmado, y qué errores ha comunicado tu app: solo de qué tipo, nada de tu contenido.',
        'los errores un día y lo demás 30 días como mucho',
        OPERATORS.es,
      ],
      fr: [
        'Avis des exploitants',
        'Ceux que tu as vus et confirmés, et les erreurs que ton app a signalées : seulement leur type, aucun contenu.',
        'les erreurs un jour, le reste 30 jours au plus',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'E-Mails an dich',
        'Dieser Server schreibt sie in eine Datei auf seinem Rechner. Ist ein Maildienst angeschlossen, gehen sie auch über ihn hinaus. Von Menschen, die jemand einlädt, bleibt danach nur ein Prüfwert.',
        'die neuesten 500, und ebenso viele mit Neuigkeiten',
        OPERATORS.de,
      ],
      en: [
        'Emails to you',
        'This server writes them into a file on its computer. If a mail service is connected, they also go out through it. Of people whom somebody invites, only a check value stays after that.',
        'the newest 500, and as many with news',
        OPERATORS.en,
      ],
      es: [
        'Correos para ti',
        'Este servidor los escribe en un archivo de su ordenador. Si hay un servicio de correo conectado, también salen a través de él. De las personas invitadas queda después solo un valor de comprobación.',
        'los 500 más recientes, y otros tantos con novedades',
        OPERATORS.es,
      ],
      fr: [
        'E-mails pour toi',
        'Ce serveur les écrit dans un fichier de son ordinateur. Si un service de messagerie est connecté, ils partent aussi par lui. Des personnes invitées, il ne reste ensuite qu’une valeur de contrôle.',
        'les 500 plus récents, et autant de nouvelles',
        OPERATORS.fr,
      ],
    },
    {
      de: [
        'Cookies dieser Seiten',
        'Eines für die Anmeldung und eines für das Gespräch mit der Hilfe. Sprache, Größe, Helligkeit und bestätigte Hinweise merkt sich dein Browser, und was du beim Registrieren schreibst, solange der Tab offen ist, außer Passwörtern.',
        'bis du sie löschst, höchstens 400 Tage nach dem letzten Besuch',
        'dieser Server',
      ],
      en: [
        'Cookies of these pages',
        'One for signing in and one for talking to the help. Your browser remembers language, size, brightness and the notices that you confirmed, and, as long as the tab is open, what you write to register, except passwords.',
        'until you delete them, at most 400 days after the last visit',
        'this server',
      ],
      es: [
        'Cookies de estas páginas',
        'Una para iniciar sesión y otra para hablar con la ayuda. Tu navegador recuerda el idioma, el tamaño, el brillo y los avisos que has confirmado, y lo que escribes al registrarte mientras la pestaña está abierta, salvo las contraseñas.',
        'hasta que las borres, como mucho 400 días después de la última visita',
        'este servidor',
      ],
      fr: [
        'Cookies de ces pages',
        'Un pour la connexion et un pour parler avec l’aide. Ton navigateur retient la langue, la taille, la luminosité et les avis que tu as confirmés, et ce que tu écris pour t’inscrire tant que l’onglet est ouvert, sauf les mots de passe.',
        'jusqu’à ce que tu les supprimes, au plus 400 jours après la dernière visite',
        'ce serveur',
      ],
    },
  ],
};

export const THE_END: AboutPart = {
  id: 'loeschen',
  title: { de: 'Löschen und fragen', en: 'Deleting and asking', es: 'Borrar y preguntar', fr: 'Supprimer et demander' },
  rows: [
    {
      de: [
        'Dein Konto löschen',
        'Damit gehen deine Angaben, Beiträge, Kommentare, Nachrichten und Dateien, auch die geschützten Kopien. Es bleiben Rechnungen, Kündigungen, Feedback ohne deine Adresse, die Datei mit E-Mails und Summen ohne deinen Namen.',
      ],
      en: [
        'Delete your account',
        'With it go your details, posts, comments, messages and files, the protected copies, too. Invoices, cancellations, feedback without your address, the file with emails and sums without your name stay.',
      ],
      es: [
        'Borrar tu cuenta',
        'Con ella se van tus datos, publicaciones, comentarios, mensajes y archivos, también las copias protegidas. Quedan facturas, cancelaciones, comentarios para nosotros sin tu dirección, el archivo de correos y totales sin tu nombre.',
      ],
      fr: [
        'Supprimer ton compte',
        'Tes données, publications, commentaires, messages et fichiers partent avec lui, les copies protégées aussi. Restent les factures, les résiliations, les retours sans ton adresse, le fichier des e-mails et des totaux sans ton nom.',
      ],
      way: {
        text: { de: 'Zum Konto', en: 'To the account', es: 'Ir a la cuenta', fr: 'Vers le compte' },
        to: accountPage,
      },
    },
    {
      de: [
        'Sicherungen',
        'Der Betreiber kann alles sichern, was der Server behält. Was du danach löschst, steht noch in der Sicherung, bis er auch sie löscht.',
      ],
      en: [
        'Backups',
        'The operator can back up all that the server keeps. What you delete afterwards still stands in the backup until they delete that, too.',
      ],
      es: [
        'Copias de seguridad',
        'El responsable puede hacer copias de todo lo que guarda el servidor. Lo que borres después sigue en la copia hasta que también la borre.',
      ],
      fr: [
        'Sauvegardes',
        'L’exploitant peut sauvegarder tout ce que le serveur garde. Ce que tu supprimes ensuite reste dans la sauvegarde jusqu’à ce qu’il la supprime aussi.',
      ],
    },
    {
      de: ['Noch Fragen?', 'Frag den Betreiber dieses Servers. Ob es schon einen gibt, steht im Impressum.'],
      en: ['More questions?', 'Ask the operator of this server. The legal notice says whether there is one yet.'],
      es: ['¿Más preguntas?', 'Pregunta al responsable de este servidor. El aviso legal dice si ya hay uno.'],
      fr: [
        'D’autres questions ?',
        'Demande à l’exploitant de ce serveur. Les mentions légales disent s’il y en a déjà un.',
      ],
      way: {
        text: {
          de: 'Zum Impressum',
          en: 'To the legal notice',
          es: 'Ir al aviso legal',
          fr: 'Vers les mentions légales',
        },
        to: (language) => pageAddress('impressum', language),
      },
    },
  ],
};
