// Who runs this server.
import type { AboutWords } from './about-words.ts';

const FIELDS = ['{name}', '{place}'] as const;

export const IMPRINT: AboutWords = {
  page: 'impressum',
  title: { de: 'Impressum', en: 'Legal notice', es: 'Aviso legal', fr: 'Mentions légales' },
  lead: {
    de: 'Wer für diesen Server und diese Seiten da ist.',
    en: 'Who is responsible for this server and these pages.',
    es: 'Quién está detrás de este servidor y de estas páginas.',
    fr: 'Qui s’occupe de ce serveur et de ces pages.',
  },
  parts: [
    {
      id: 'betreiber',
      title: { de: 'Betreiber', en: 'Operator', es: 'Responsable', fr: 'Exploitant' },
      rows: [
        {
          de: [
            'Ein Server zum Ausprobieren',
            'Noch hat niemand gesagt, wer ihn betreibt. Gib hier nichts an, was dir wichtig ist.',
          ],
          en: [
            'A server for trying out',
            'Nobody has said yet who runs it. Don’t enter anything here that matters to you.',
          ],
          es: [
            'Un servidor de prueba',
            'Nadie ha dicho todavía quién lo gestiona. No escribas aquí nada que te importe.',
          ],
          fr: ['Un serveur d’essai', 'Personne n’a encore dit qui l’exploite. N’indique rien ici qui compte pour toi.'],
          known: { name: 'operator', row: { de: FIELDS, en: FIELDS, es: FIELDS, fr: FIELDS } },
        },
      ],
    },
    {
      id: 'inhalte',
      title: { de: 'Inhalte', en: 'Contents', es: 'Contenidos', fr: 'Contenus' },
      rows: [
        {
          de: [
            'Was Menschen hier schreiben',
            'Beiträge, Bilder und Kommentare stammen von denen, deren Name dabeisteht. Was nicht sein darf, meldest du im Menü daneben mit [Inhalt melden].',
          ],
          en: [
            'What people write here',
            'Posts, pictures and comments are by the people whose names appear beside them. If something mustn’t be there, report it in the menu next to it with [Inhalt melden].',
          ],
          es: [
            'Lo que la gente escribe aquí',
            'Las publicaciones, imágenes y comentarios son de las personas cuyo nombre aparece al lado. Lo que no deba estar ahí, denúncialo en el menú de al lado con [Inhalt melden].',
          ],
          fr: [
            'Ce que les gens écrivent ici',
            'Les publications, images et commentaires sont de ceux dont le nom figure à côté. Signale ce qui ne doit pas s’y trouver dans le menu voisin, avec [Inhalt melden].',
          ],
        },
      ],
    },
    {
      id: 'software',
      title: { de: 'Software', en: 'Software', es: 'Software', fr: 'Logiciels' },
      rows: [
        {
          de: ['Lizenzen', 'Diese Seiten enthalten freie Software und eine freie Schrift.'],
          en: ['Licences', 'These pages contain free software and a free typeface.'],
          es: ['Licencias', 'Estas páginas contienen software libre y una tipografía libre.'],
          fr: ['Licences', 'Ces pages contiennent des logiciels libres et une police libre.'],
          way: {
            text: { de: 'Lizenzen lesen', en: 'Read the licences', es: 'Leer las licencias', fr: 'Lire les licences' },
            to: 'licences.txt',
          },
        },
      ],
    },
  ],
};
