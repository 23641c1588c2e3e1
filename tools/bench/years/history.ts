// What ten years leave with somebody, laid straight into the server's tables.
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { pairOf } from '../../../product-server/conversations/rights.ts';

/** How many conversations there are, each with a friend of its own, how many saved pages, and how many favourites. */
const GATHERED = { conversations: 2500, pages: 3000, favourites: 1000 };
const FOLDERS = 20;
const DAY = 86_400_000;

/** `account` is the one with the years, and `friend` somebody like all the others, who are made from them. */
export function layYears(dataDir: string, account: string, friend: string): void {
  const database = new DatabaseSync(join(dataDir, 'server.sqlite'));
  const other = database.prepare(`INSERT INTO accounts (id, username, email, password, profile, created)
    SELECT ?1, ?2, ?2 || '@post.example', password, profile, created FROM accounts WHERE id = ?3`);
  const friendship = database.prepare('INSERT INTO people_friendships (asker, asked, accepted) VALUES (?, ?, 1)');
  const talk = database.prepare("INSERT INTO conversations (id, type, pair, last, activity) VALUES (?, 'dm', ?, 1, ?)");
  const member = database.prepare(
    "INSERT INTO conversation_members (conversation, account, status, read) VALUES (?, ?, 'active', 1)",
  );
  const message = database.prepare(`INSERT INTO conversation_messages
    (id, conversation, sequence, author, body, words, created) VALUES (?1, ?1, 1, ?2, 'Bis morgen!', 'bis morgen!', ?3)`);
  const favourite = database.prepare(
    "INSERT INTO favourites (account, kind, url, title, layer) VALUES (?, 'page', ?, ?, '')",
  );
  const addressOf = (page: number) => `https://seite${page % 60}.example/artikel/${page}`;

  database.exec('BEGIN');
  for (let number = 1; number <= GATHERED.conversations; number++) {
    const id = number.toString(16).padStart(32, '0');
    const at = Date.now() - number * DAY;
    other.run(id, `Jonas${number}`, friend);
    friendship.run(account, id);
    talk.run(id, pairOf(account, id), at);
    for (const each of [account, id]) member.run(id, each);
    message.run(id, id, at);
  }
  for (let page = 0; page < GATHERED.favourites; page++) favourite.run(account, addressOf(page), `Artikel ${page}`);
  const folders = Array.from({ length: FOLDERS }, (_, number) => ({
    id: `ordner-${number}`,
    name: `Ordner ${number}`,
  }));
  const items = Array.from({ length: GATHERED.pages }, (_, page) => ({
    url: addressOf(page),
    title: `Artikel ${page}`,
    folder: `ordner-${page % FOLDERS}`,
    manual: true,
  }));
  database
    .prepare("INSERT INTO saved_pages (account, document, revision) VALUES (?, ?, 'gathered')")
    .run(account, JSON.stringify({ schema: 1, folders, items, removed: [] }));
  database.exec('COMMIT');
  database.close();
}
