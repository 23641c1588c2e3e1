// A Second Layer with people's words in it, as the server would answer for it.
import type { BoardActions } from '../app/shared/layers/board-actions.ts';
import type {
  Discussion,
  LayerComment,
  LayerContent,
  LayerLayout,
  MediaFile,
} from '../app/shared/layers/layer-contents.ts';

export const LAYER = {
  id: 'a'.repeat(64),
  url: 'https://hoehenweg.example/touren/falkengrat',
  title: 'Falkengrat: Rundweg mit Aussicht',
};
export const id = (number: number): string => number.toString(16).padStart(32, '0');
const NOON = Date.UTC(2026, 7, 22, 10, 31) / 1000;

export const picture = (number: number, width = 1200, height = 800): MediaFile => ({
  id: id(number),
  mime: 'image/webp',
  kind: 'image',
  name: 'Bild.webp',
  size: 1234,
  width,
  height,
});

export const post = (number: number, change: Partial<LayerContent> = {}): LayerContent => ({
  id: id(number),
  layer: LAYER.id,
  layerTitle: LAYER.title,
  type: 'post',
  title: `Beitrag ${number}`,
  body: 'Mit Pausen an den drei Aussichten waren es bei uns eher drei.',
  author: id(900 + (number % 5)),
  username: ['jonas.b', 'aylin', 'kerstin.vogt', 'tomek', 'renate.k'][number % 5] ?? '',
  created: NOON - number * 3600,
  edited: 0,
  files: [],
  commentsCount: number % 20,
  actions: { bookmark: false, follow: false, muted: false },
  canDelete: false,
  ...change,
});

export const comment = (number: number, change: Partial<LayerComment> = {}): LayerComment => ({
  id: id(5000 + number),
  parent: null,
  username: ['kerstin.vogt', 'tomek', 'renate.k'][number % 3] ?? '',
  created: NOON + number * 60,
  edited: 0,
  moderatorRole: false,
  body: `Kommentar ${number}`,
  deleted: false,
  mine: false,
  ...change,
});

type Asked = { readonly action: string } & Record<string, unknown>;

/** The server's side of a board, as far as pages ask it. */
export function boardServer() {
  const items: LayerContent[] = [];
  const comments: LayerComment[] = [];
  let revision = 1;
  const answers: Partial<{ [Name in keyof BoardActions]: (fields: BoardActions[Name]['in']) => unknown }> = {
    list: ({ type, offset }) => {
      const all = items.filter((item) => item.type === type);
      return { items: all.slice(offset, offset + 30), more: all.length > offset + 30 };
    },
    get({ id: wanted, comment: sought, commentsOffset: from = 0 }) {
      const place = comments.findIndex((each) => each.id === sought);
      const commentsOffset = place < 0 ? from : Math.floor(place / 50) * 50;
      const item = items.find((each) => each.id === wanted);
      const content: Discussion | undefined = item && {
        ...item,
        commentsCount: comments.length,
        attachments: [],
        comments: comments.slice(commentsOffset, commentsOffset + 50),
        commentsMore: comments.length > commentsOffset + 50,
        commentsOffset,
      };
      return { content };
    },
    comment: ({ parent, body }) => {
      const place = comments.length;
      comments.push(comment(place, { parent, body, mine: true, username: 'mira' }));
      return { id: id(5000 + place), commentsOffset: Math.floor(place / 50) * 50 };
    },
    edge: ({ content, kind, value }) => {
      const place = items.findIndex((each) => each.id === content);
      const item = items[place] as LayerContent;
      const actions = { ...item.actions, [kind]: value };
      items[place] = { ...item, actions };
      return { actions };
    },
    avatars: () => ({ items: [] }),
  };
  const asked: string[] = [];
  let layout: LayerLayout | null = null;
  return {
    items,
    comments,
    answers,
    /** The names of all questions, in order. */
    asked,
    changed: () => revision++,
    /** Arranges the board as another device would. */
    arrange(next: LayerLayout | null) {
      layout = next;
    },
    answer({ action, ...fields }: Asked): unknown {
      asked.push(action);
      if (action === 'open') return { ok: true, layer: LAYER, revision, layout };
      if (action === 'layer-revision') return { ok: true, revision };
      const answer = answers[action as keyof BoardActions] as ((given: unknown) => object) | undefined;
      const reply = { ok: true, ...answer?.(fields) };
      if (action === 'layout' && reply.ok) layout = fields.layout as LayerLayout | null;
      return reply;
    },
  };
}
