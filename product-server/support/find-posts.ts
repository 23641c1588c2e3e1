// What others wrote about something, for people who ask what no guide can know. All of it is public, and may go again:
// an answer says what it rests on, and the page that shows it asks on.

import type { HelpAnswer } from '../../app/shared/support/help.ts';
import { catalogue } from '../../app/shared/texts/catalog.ts';
import { type Language, translate } from '../../app/shared/texts/language.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { BLOCKED } from '../chat/blocked-people.ts';
import type { Ground, Member } from '../endpoint.ts';
import { partsOf } from '../layers/word-index.ts';
import { createSharedItems } from '../sharing/public-items.ts';
import { mainWords } from './plain-words.ts';

const PAGE = 5;
const QUOTE = 140;
const MOST_WORDS = 12;

/** How many of the newest posts are searched: nobody reads on so far, and all other searches wait behind this one. */
const MOST = 5000;
const HOLDING = `SELECT rowid FROM layer_index WHERE layer_index MATCH ?4 ORDER BY rowid DESC LIMIT ${MOST}`;
const NEWEST = `SELECT number FROM layer_order WHERE ?4 = ?4 ORDER BY number DESC LIMIT ${MOST}`;
/** Finds the posts that hold the most of the question's words, and at least half of them. */
const foundIn = (some: string) => `SELECT found.content AS id, title, body,
    (SELECT count(*) FROM json_each(?2) WHERE instr(found.words, value) > 0) AS held
  FROM layer_words AS found JOIN layer_contents AS item ON item.id = found.content
  WHERE found.number IN (${some}) AND comment IS NULL AND item.author NOT IN ${BLOCKED} AND held > 0 AND held * 2 >= json_array_length(?2)
    AND (item.author = ?1 OR mayFind((SELECT url FROM layers WHERE id = item.layer)))
  ORDER BY held DESC, active DESC, found.number DESC LIMIT ${PAGE + 1} OFFSET ?3`;

/** Gives the text in one line, and without what would be read as bold or code. */
function plainQuote(text: unknown): string {
  const plain = String(text ?? '')
    .replace(/[*`]/g, '')
    .replace(/\s+/g, ' ')
    .trim();
  const letters = Array.from(plain);
  return letters.length > QUOTE ? `${letters.slice(0, QUOTE).join('').trimEnd()} …` : plain;
}

export interface Posts {
  find(
    question: string,
    language: Language,
    offset: number,
    reader: Member | undefined,
  ): Promise<HelpAnswer | undefined>;
  /** Whether everybody may still read all that the answer rests on. */
  isCurrent(token: string): boolean;
}

export function openPosts(
  ground: Pick<Ground, 'scan' | 'database' | 'blockedPeople' | 'membership' | 'layers'>,
): Posts {
  const shared = createSharedItems(ground);
  const say = (text: Text, language: Language) => translate(text, language, catalogue);
  return {
    async find(question, language, offset, reader) {
      const words = mainWords(question, language).slice(0, MOST_WORDS);
      if (words.length === 0) return undefined;
      const parts = words.flatMap((word) => partsOf([word]) || []);
      const some = parts.length > 0 && ground.layers.words.isWhole() ? HOLDING : NEWEST;
      const any = parts.map((each) => `(${each})`).join(' OR ');
      const rows = await ground.scan(foundIn(some), reader?.id ?? '', JSON.stringify(words), offset, any);
      const shownPosts = rows.slice(0, PAGE).map(({ id, title, body }) => {
        const name = plainQuote(title) || plainQuote(body);
        return { id: String(id), name, quote: title ? plainQuote(body) : '' };
      });
      if (shownPosts.length === 0) return undefined;
      const quotes = shownPosts.map(({ name, quote }) => `- **${name}**${quote ? `: ${quote}` : ''}`);
      return {
        answer: [say('Das haben andere dazu geschrieben:', language), ...quotes].join('\n'),
        mode: 'limited',
        localOnly: true,
        links: shownPosts.map(({ id, name }) => ({ path: `/public-share.php?type=content&id=${id}`, title: name })),
        sourceWatch: {
          token: shownPosts.map(({ id }) => id).join('.'),
          fallbackAnswer: say(
            'Dazu gab es öffentliche Beiträge. Frag gern noch einmal nach dem heutigen Stand.',
            language,
          ),
          fallbackLinks: [],
        },
        ...(rows.length > PAGE && { communityPage: { cursor: String(offset + PAGE) } }),
      };
    },
    isCurrent: (token) => token.split('.').every((id) => shared('content', id, undefined) !== undefined),
  };
}
