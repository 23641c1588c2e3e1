// What the server says by itself until an owner changes it: a rule and a template for each error. All are off.
import type { Surface } from '../../app/shared/support/help.ts';
import type { ErrorCode, MessageAction, Severity, WordsIn } from '../../app/shared/support/service-messages.ts';
import type { MessageSettings } from './message-schema.ts';

interface First {
  readonly severity: Severity;
  readonly action: Exclude<MessageAction['kind'], 'link'>;
  readonly platforms: Surface[];
  readonly texts: Required<WordsIn>;
}

const FIRST: Readonly<Record<ErrorCode, First>> = {
  'update-failed': {
    severity: 'attention',
    action: 'open-updates',
    platforms: ['pcapp'],
    texts: {
      de: {
        title: 'Das Update kam nicht an',
        body: 'Tivora läuft mit der bisherigen Version weiter, und nichts ist verloren. Öffne die Updateanzeige und versuche es noch einmal.',
      },
      en: {
        title: 'The update didn’t arrive',
        body: 'Tivora goes on with the version you have, and nothing is lost. Open the updates and try again.',
      },
      es: {
        title: 'La actualización no ha llegado',
        body: 'Tivora sigue con la versión que tienes y no se ha perdido nada. Abre las actualizaciones e inténtalo de nuevo.',
      },
      fr: {
        title: 'La mise à jour n’est pas arrivée',
        body: 'Tivora continue avec la version actuelle, et rien n’est perdu. Ouvre les mises à jour et réessaie.',
      },
    },
  },
  'update-integrity': {
    severity: 'critical',
    action: 'check-update',
    platforms: ['pcapp'],
    texts: {
      de: {
        title: 'Ein Update war beschädigt',
        body: 'Die geladene Datei war nicht die, die wir veröffentlicht haben. Sie wurde nicht installiert. Suche noch einmal nach dem Update.',
      },
      en: {
        title: 'An update was damaged',
        body: 'The file that arrived wasn’t the one we published. It wasn’t installed. Check for the update again.',
      },
      es: {
        title: 'Una actualización estaba dañada',
        body: 'El archivo recibido no era el que publicamos. No se ha instalado. Busca la actualización otra vez.',
      },
      fr: {
        title: 'Une mise à jour était endommagée',
        body: 'Le fichier reçu n’était pas celui que nous avons publié. Il n’a pas été installé. Recherche de nouveau la mise à jour.',
      },
    },
  },
  'server-slow': {
    severity: 'info',
    action: 'none',
    platforms: ['pcapp', 'webapp'],
    texts: {
      de: {
        title: 'Tivora antwortet gerade langsam',
        body: 'Nachrichten und Beiträge kommen an, brauchen aber etwas länger. Du musst nichts tun.',
      },
      en: {
        title: 'Tivora is slow right now',
        body: 'Messages and posts do arrive, but take a little longer. There is nothing you need to do.',
      },
      es: {
        title: 'Tivora responde despacio',
        body: 'Los mensajes y las publicaciones llegan, pero tardan un poco más. No tienes que hacer nada.',
      },
      fr: {
        title: 'Tivora répond lentement',
        body: 'Les messages et les publications arrivent, mais avec un peu de retard. Tu n’as rien à faire.',
      },
    },
  },
  'server-offline': {
    severity: 'attention',
    action: 'none',
    platforms: ['pcapp', 'webapp'],
    texts: {
      de: {
        title: 'Keine Verbindung zu Tivora',
        body: 'Die App verbindet sich von selbst wieder. Was du gerade schreibst, bleibt stehen.',
      },
      en: {
        title: 'No connection to Tivora',
        body: 'The app connects again by itself. What you are writing stays where it is.',
      },
      es: {
        title: 'Sin conexión con Tivora',
        body: 'La app vuelve a conectarse sola. Lo que estás escribiendo se conserva.',
      },
      fr: {
        title: 'Pas de connexion à Tivora',
        body: 'L’app se reconnecte toute seule. Ce que tu es en train d’écrire reste là.',
      },
    },
  },
  'app-repair-needed': {
    severity: 'attention',
    action: 'app-repair',
    platforms: ['pcapp'],
    texts: {
      de: {
        title: 'Eine Reparatur hilft',
        body: 'Die App hat bei sich etwas gefunden, das nicht stimmt. Die Reparatur zeigt dir zuerst, was sie vorhat.',
      },
      en: {
        title: 'A repair will help',
        body: 'The app has found something wrong with itself. The repair shows you first what it is going to do.',
      },
      es: {
        title: 'Una reparación ayuda',
        body: 'La app ha encontrado algo que no está bien en ella misma. La reparación te muestra primero lo que va a hacer.',
      },
      fr: {
        title: 'Une réparation aidera',
        body: 'L’app a trouvé chez elle quelque chose d’anormal. La réparation te montre d’abord ce qu’elle va faire.',
      },
    },
  },
};

const codes = Object.entries(FIRST) as readonly (readonly [ErrorCode, First])[];

export const FIRST_SETTINGS = {
  enabled: true,
  websiteEnabled: true,
  pollSeconds: 60,
  maxAutomaticPerHour: 3,
  rules: Object.fromEntries(
    codes.map(([code, { platforms }]) => [
      code,
      { enabled: false, template: code, cooldownSeconds: 3600, ttlSeconds: 3600, platforms },
    ]),
  ) as MessageSettings['rules'],
  templates: Object.fromEntries(
    codes.map(([id, { texts, severity, action }]) => [id, { id, texts, severity, action: { kind: action } }]),
  ),
} satisfies MessageSettings;
