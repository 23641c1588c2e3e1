// Finds what stands in Second Layers by its words, and what a member has kept.
import type { LayerContent } from '../../app/shared/layers/layer-contents.ts';
import type { MeetingActions, SearchHit } from '../../app/shared/layers/meeting-actions.ts';
import { UNHEARD } from '../chat/blocks.ts';
import type { Ground, Member } from '../endpoint.ts';
import { seconds } from '../seconds.ts';
import type { Board } from './board.ts';
import { small } from './tables.ts';

const PAGE = 30;
/** More tell nothing apart. */
const MOST_WORDS = 20;

const FOUND = `SELECT found.content, comment, said.body, said.author, username,
    coalesce(said.created, item.created) AS created, coalesce(said.created, item.active) AS active
  FROM layer_words AS found JOIN layer_contents AS item ON item.id = found.content
  LEFT JOIN layer_comments AS said ON said.id = comment LEFT JOIN accounts ON accounts.id = said.author
  WHERE (?2 = '' OR item.layer = ?2) AND (?3 = 'all' OR iif(comment IS NULL, item.type, 'comment') = ?3)
    AND coalesce(said.created, item.created) >= ?4
    AND NOT EXISTS (SELECT 1 FROM json_each(?5) WHERE instr(words, value) = 0)
    AND item.author NOT IN ${UNHEARD} AND (comment IS NULL OR said.author NOT IN ${UNHEARD})`;
const KEPT = `SELECT content FROM layer_marks JOIN layer_contents AS item ON item.id = content
  WHERE account = ?1 AND kind = 'bookmark' AND item.author NOT IN ${UNHEARD}
  ORDER BY at DESC, content LIMIT ${PAGE + 1} OFFSET ?2`;

type Search = MeetingActions['search'];

export interface Searching {
  search(wanted: Search['in'], reader: Member | undefined): Promise<Search['out']>;
  kept(member: Member, offset: number): Promise<{ items: LayerContent[]; more: boolean }>;
}

export function createSearching(
  { search, membership: { marks } }: Pick<Ground, 'search' | 'membership'>,
  board: Board,
): Searching {
  return {
    async search({ query, type, sort, offset, layer = '', since = 0 }, reader) {
      const words = small(query).split(/\s+/).filter(Boolean).slice(0, MOST_WORDS);
      if (words.length === 0) return { items: [], more: false };
      const order = `ORDER BY ${sort === 'activity' ? 'active' : 'created'} DESC, found.number DESC LIMIT ${PAGE + 1} OFFSET ?6`;
      const rows = await search(
        `${FOUND} ${order}`,
        reader?.id ?? '',
        layer,
        type,
        since * 1000,
        JSON.stringify(words),
        offset,
      );
      const shown = rows.slice(0, PAGE);
      const contents = await board.find(
        shown.map(({ content }) => String(content)),
        reader,
      );
      const items = shown.flatMap((row): SearchHit[] => {
        const item = contents.get(String(row.content));
        if (!item) return [];
        if (row.comment === null) return [item];
        const {
          rating: _,
          quote: __,
          authorStars: ___,
          organization: ____,
          verifiedMembership: _____,
          ...place
        } = item;
        return [
          {
            ...place,
            comment: String(row.comment),
            body: String(row.body),
            author: String(row.author),
            username: String(row.username),
            ...marks.of(String(row.author)),
            created: seconds(row.created),
            edited: 0,
            files: [],
            // It opens the discussion, and nobody deletes the wrong thing.
            canDelete: false,
          },
        ];
      });
      return { items, more: rows.length > PAGE };
    },
    async kept(member, offset) {
      const rows = await search(KEPT, member.id, offset);
      const ids = rows.slice(0, PAGE).map(({ content }) => String(content));
      const contents = await board.find(ids, member);
      return { items: ids.flatMap((id) => contents.get(id) ?? []), more: rows.length > PAGE };
    },
  };
}
