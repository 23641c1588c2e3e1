// What can stand below the head of a Second Layer. A view is a module of its own, and joins by its line in VIEWS.
import type { TemplateResult } from 'lit-html';
import type { OpenedLayer } from '../../../shared/layers/layer-actions.ts';
import type { Text } from '../../../shared/texts/sources.ts';
import type { LayerTarget } from '../../../shared/workspace/workspace.ts';
import { openActivity } from './activity-view.ts';
import type { Arrangement } from './arrangement.ts';
import type { BoardScroll } from './board-scroll.ts';
import { openBoard } from './board-view.ts';
import { openBookmarks } from './bookmarks-view.ts';
import { openDetail } from './detail-view.ts';
import { openSearch } from './search-view.ts';
import { openSettings } from './settings-view.ts';

/** What a view finds around it. It lives from the moment somebody turns to it until the signal ends. */
export interface ViewContext {
  readonly layer: OpenedLayer;
  /** What the user came for, such as one post. */
  readonly target: LayerTarget | undefined;
  readonly signal: AbortSignal;
  readonly arrangement: Arrangement;
  readonly boardScroll: BoardScroll;
  redraw(): void;
  navigate(to: ViewName, target?: LayerTarget): Promise<void>;
  /** Asked before every write: anyone who can't is told why. */
  mayWrite(): boolean;
  /** Shows a message below the head. One that isn't an error disappears by itself, unless it has a button. */
  say(text: string, tone?: 'bad', action?: TemplateResult): void;
}

export interface View {
  draw(): unknown;
  /** To be called after drawing. */
  settle?(): void;
  /** The layer has changed: tells whether the view shows it now. Without this, nobody asks for changes. */
  refresh?(): Promise<boolean>;
  /** Whether something could not be loaded: then the view is refreshed even without a change. */
  readonly lacks?: boolean;
}

export interface ViewKind {
  /** The view's name among the ways at the top. Without one, something else leads there. */
  readonly label?: Text;
  /** Who may open the view. Guests are asked to sign in for those of members. */
  readonly for: 'anybody' | 'member';
  open(context: ViewContext): View;
}

export type ViewName = 'board' | 'detail' | 'search' | 'bookmarks' | 'activity' | 'settings';

export const VIEWS: Readonly<Record<ViewName, ViewKind>> = {
  board: { for: 'anybody', open: openBoard },
  detail: { for: 'anybody', open: openDetail },
  search: { label: 'Suche', for: 'anybody', open: openSearch },
  bookmarks: { label: 'Lesezeichen', for: 'member', open: openBookmarks },
  activity: { label: 'Aktivität', for: 'member', open: openActivity },
  settings: { label: 'Meine Ansicht', for: 'anybody', open: openSettings },
};
