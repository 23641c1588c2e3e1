// Mails about a new version, to those who ordered them: one for each of them and each build. Whatever stops the
// server meanwhile, it goes on after its start, and nobody gets two: anyone who may have got one gets no other.

import { PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import { pageAddress } from '../../app/shared/site-pages.ts';
import { languageOf } from '../../app/shared/texts/language.ts';
import type { Ground, OpenEndpoint } from '../endpoint.ts';
import { type MailTexts, mailText, type OutgoingMail } from '../mail.ts';
import { inTransaction, migrate } from '../migrations.ts';
import { operatingOf } from '../operating.ts';
import { stopPage } from '../stop-page.ts';

const STEPS = [
  `CREATE TABLE release_news (
    build TEXT PRIMARY KEY, version TEXT NOT NULL, published INTEGER NOT NULL, mailed INTEGER
  ) WITHOUT ROWID;
  -- What is still to be sent.
  CREATE TABLE release_letters (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, build TEXT NOT NULL
  ) WITHOUT ROWID;
  -- In each letter, the way out.
  CREATE TABLE release_stops (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, key TEXT NOT NULL UNIQUE
  ) WITHOUT ROWID;`,
];
export const migrateReleaseNews = (database: Ground['database']): void => migrate(database, 'release-news', STEPS);

export const NEWS_STOP_PAGE = '/neuigkeiten-abbestellen.php';
const AT_ONCE = 50;
/** In milliseconds: how long it takes at the latest until mails that were paused go on. */
const LOOK = 60_000;

const WORDS: MailTexts = {
  de: [
    'Tivora {version} ist da',
    `Hallo {username},

es gibt eine neue Version von Tivora: {version}.

Was die App kann, und wo du sie bekommst:
{downloads}

Du möchtest keine Neuigkeiten mehr? Hier bestellst du sie ab:
{stop}`,
  ],
  en: [
    'Tivora {version} is here',
    `Hello {username},

There is a new version of Tivora: {version}.

What the app can do, and where to get it:
{downloads}

You’d rather not get any more news? Unsubscribe here:
{stop}`,
  ],
  es: [
    'Ya está aquí Tivora {version}',
    `Hola, {username}:

Hay una versión nueva de Tivora: {version}.

Qué puede hacer la app y dónde conseguirla:
{downloads}

¿Prefieres no recibir más novedades? Date de baja aquí:
{stop}`,
  ],
  fr: [
    'Tivora {version} est là',
    `Bonjour {username},

Il y a une nouvelle version de Tivora : {version}.

Ce que l’app sait faire, et où la trouver :
{downloads}

Tu préfères ne plus recevoir de nouveautés ? Désabonne-toi ici :
{stop}`,
  ],
};

export interface ReleaseNewsJob {
  /** Announces each build once; people who have switched the mails off get none of it later. */
  announce(app: { readonly version: string; readonly build: string }): void;
  close(): void;
}

/** `settle` comes back once what was written is on the disk: without power, too, nobody gets two. */
export function createReleaseNews(
  ground: Pick<Ground, 'database' | 'clock' | 'settings' | 'mail'>,
  settle: () => Promise<unknown> = async () => {},
): ReleaseNewsJob {
  const { database, clock, settings } = ground;
  const operating = operatingOf(settings);
  const remember = database.prepare('INSERT OR IGNORE INTO release_news (build, version, published) VALUES (?, ?, ?)');
  const clear = database.prepare('DELETE FROM release_letters');
  const fill = database.prepare('INSERT INTO release_letters SELECT account, ? FROM people_release_mail');
  const nextLetters = database.prepare(
    `SELECT accounts.id, username, email, version, release_letters.build, language
      FROM release_letters JOIN accounts ON accounts.id = release_letters.account
        JOIN release_news ON release_news.build = release_letters.build
        JOIN people_release_mail ON people_release_mail.account = release_letters.account LIMIT ${AT_ONCE}`,
  );
  const take = database.prepare('DELETE FROM release_letters WHERE account = ?');
  const givenStop = database.prepare('INSERT OR IGNORE INTO release_stops VALUES (?, lower(hex(randomblob(16))))');
  const stopOf = database.prepare('SELECT key FROM release_stops WHERE account = ?');
  const mailed = database.prepare('UPDATE release_news SET mailed = ? WHERE build = ?');
  let running = false;
  let closed = false;

  const isOn = () => {
    const { releaseMailEnabled, releaseMailAppEnabled } = operating.now().values;
    return releaseMailEnabled && releaseMailAppEnabled;
  };
  /** The letters are off the list before they go out. */
  const batch = () =>
    inTransaction(database, () =>
      nextLetters.all().map(({ username, email, version, language, ...row }) => {
        const [id, build] = [String(row.id), String(row.build)];
        take.run(id);
        givenStop.run(id);
        mailed.run(clock.now(), build);
        const stop = `https://${PRODUCT_HOST}${NEWS_STOP_PAGE}?key=${stopOf.get(id)?.key}`;
        const downloads = pageAddress('downloads', languageOf(language) ?? 'de');
        const words = mailText(WORDS, language, { username, version, downloads, stop });
        return { to: String(email), ...words, toMany: true } satisfies OutgoingMail;
      }),
    );
  async function run(): Promise<void> {
    if (running) return;
    running = true;
    try {
      while (!closed && isOn()) {
        const mails = batch();
        if (mails.length === 0) return;
        await settle();
        await Promise.all(mails.map(ground.mail));
      }
    } finally {
      running = false;
    }
  }
  const go = () => void run().catch(console.error);
  const looking = setInterval(go, LOOK).unref();
  go();

  return {
    announce({ version, build }) {
      inTransaction(database, () => {
        if (remember.run(build, version, clock.now()).changes === 0) return;
        // Nobody needs to hear of the build before any more.
        clear.run();
        if (isOn()) fill.run(build);
      });
      go();
    },
    close() {
      closed = true;
      clearInterval(looking);
    },
  };
}

/** The page to which the link in a mail leads. */
export const openNewsStopPage: OpenEndpoint = ({ database, people }) => {
  const known = database.prepare('SELECT account FROM release_stops WHERE key = ?');
  const accountOf = (key: string) => known.get(key)?.account as string | undefined;
  return stopPage({
    path: NEWS_STOP_PAGE,
    heading: 'Neuigkeiten von Tivora',
    isStopped(key) {
      const account = accountOf(key);
      return account === undefined ? undefined : !people.releaseMail.wants(account);
    },
    stop: (key) => people.releaseMail.stop(accountOf(key) ?? ''),
    question: 'Möchtest du keine E-Mails über neue Versionen mehr bekommen?',
    button: 'Neuigkeiten abbestellen',
    done: 'Du bekommst keine Neuigkeiten mehr. In deinem Profil kannst du sie jederzeit wieder bestellen.',
  });
};
