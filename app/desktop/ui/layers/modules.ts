// The parts of a board, as they are named to the user, and those that list what people published.
import type { ContentType, LayerModule } from '../../../shared/layers/layer-contents.ts';
import type { Text } from '../../../shared/texts/sources.ts';

export const MODULE_NAMES = {
  posts: 'Beiträge & Themen',
  images: 'Bilder',
  videos: 'Videos',
  reviews: 'Bewertungen',
  chat: 'Webseiten-Chat',
  presence: 'Anwesenheit',
} as const satisfies Readonly<Record<LayerModule, Text>>;

interface ContentKind {
  readonly type: ContentType;
  readonly look: 'cards' | 'gallery';
  /** Stands there while nobody has published anything. */
  readonly nothing: Text;
  /** Names the button with which one publishes something there. */
  readonly write: Text;
}

const MEDIA = 'Hier ist Platz für Bilder und Videos aus der Community.';

export const CONTENTS: Readonly<Partial<Record<LayerModule, ContentKind>>> = {
  posts: {
    type: 'post',
    look: 'cards',
    nothing: 'Was möchtest du mit anderen zu dieser Seite besprechen?',
    write: 'Beitrag schreiben',
  },
  images: { type: 'image', look: 'gallery', nothing: MEDIA, write: 'Hochladen' },
  videos: { type: 'video', look: 'gallery', nothing: MEDIA, write: 'Hochladen' },
  reviews: {
    type: 'review',
    look: 'cards',
    nothing: 'Teile als Erste oder Erster deine Erfahrung.',
    write: 'Sterne & Bewertung schreiben',
  },
};
