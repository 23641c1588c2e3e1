// What the windows ask of the rooms: select, switch, open and close, hide, pause.
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { pageBehind } from '../../shared/workspace/layer-tabs.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ChangeSettings } from '../settings/save-settings.ts';
import { RESUMED } from '../settings/still-hidden.ts';
import { answer, failure, type HandlersOf, nothing, Refusal, textOr, unchecked } from '../windows/handlers.ts';
import { type PageRules, pageRules } from './page-rules.ts';
import type { ChatRooms } from './rooms.ts';

type Names =
  | 'select-room'
  | 'chat-scope'
  | 'open-community'
  | 'chat-tab'
  | 'main-view'
  | 'toggle-pause'
  | 'open-in-browser'
  | 'hide-page'
  | 'remove-page';

export interface RoomRequestParts {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  hidden(): PageRules;
  forceSync(): void;
  refreshLayers(): void;
  openAddress(url: string): Promise<void>;
  /** The chats may have a window of their own, behind the one where somebody chose a tab. */
  showChats(): void;
  /** Closes the chats' own window, which has nothing to show any more. */
  closeChatsWindow(): void;
  save(): void;
  readonly change: ChangeSettings;
  push(): void;
}

const REFUSED = { ok: false } as const;

export function createRoomRequests(parts: RoomRequestParts): HandlersOf<Names> {
  const { config, rooms, save, push } = parts;

  function openTab(value: Readonly<Record<string, unknown>>) {
    const known = typeof value.id === 'string' ? rooms.tabs.get(value.id) : undefined;
    const { room, page } = known ?? value;
    const pageRoom = rooms.catalogue.get(String(page));
    const fits = pageRoom?.scope === 'page' && (room === page || room === pageRoom.siteId);
    if (!fits || typeof room !== 'string' || !rooms.catalogue.has(room))
      return failure(new UserError('Dieser Chat ist nicht verfügbar.'));
    rooms.tabs.open(room, pageRoom.id);
    if (value.background) {
      rooms.rememberChats();
      push();
    } else {
      rooms.selectTab(room, pageRoom.id);
      parts.showChats();
    }
    return { ok: true } as const;
  }

  function closeTab(id: unknown) {
    const tab = typeof id === 'string' ? rooms.tabs.get(id) : undefined;
    if (!tab) return REFUSED;
    if (rooms.tabs.all().length > 1) rooms.dropTab(tab.id);
    else {
      rooms.closeWebsiteChat();
      parts.closeChatsWindow();
    }
    rooms.pruneSession();
    push();
    return { ok: true } as const;
  }

  return {
    'select-room': { check: textOr(undefined), run: (id) => void rooms.selectRoom(id) },
    'chat-scope': {
      check: (value) => (value === 'page' || value === 'site' ? value : new Refusal(REFUSED)),
      run(scope) {
        const page = rooms.selectedPage === null ? undefined : rooms.catalogue.get(rooms.selectedPage);
        const room = scope === 'site' ? page?.siteId : page?.id;
        if (!room) return REFUSED;
        // A page that is on its way comes all the same.
        rooms.selectRoom(room, 0);
        return { ok: true };
      },
    },
    'open-community': {
      check: (value) => value !== false,
      run(open) {
        if (open) rooms.openGlobal(false);
        else rooms.closeGlobal();
        return { ok: true };
      },
    },
    'chat-tab': unchecked((value) => {
      if (!isRecord(value)) return REFUSED;
      return value.close ? closeTab(value.id) : openTab(value);
    }),
    'main-view': {
      check: (value) => (value === 'messages' ? 'messages' : 'websites'),
      run(view) {
        rooms.setMainView(view === 'messages' ? 'messages' : 'websites');
        return { ok: true };
      },
    },
    'toggle-pause': {
      check: (paused) => (typeof paused === 'boolean' ? paused : undefined),
      // The page says what it wants: "pause", pressed again while nothing seems to happen, must make nobody visible.
      run(paused = !config.paused) {
        Object.assign(config, RESUMED, { paused });
        save();
        rooms.rebuild();
        parts.refreshLayers();
        return undefined;
      },
    },
    'open-in-browser': {
      check: nothing,
      run: () =>
        answer(async () => {
          const room = rooms.selected === null ? undefined : rooms.catalogue.get(rooms.selected);
          const { layerTarget, lastLayerTarget } = config.workspace;
          const page = room?.scope === 'page' ? pageBehind(room, layerTarget ?? lastLayerTarget) : room;
          if (page) await parts.openAddress(page.url);
          return { ok: true };
        }),
    },
    'hide-page': {
      check(value) {
        const { url, hidden } = fieldsOf(value);
        return typeof url === 'string' && typeof hidden === 'boolean' ? { url, hidden } : new Refusal(REFUSED);
      },
      run: ({ url, hidden }) =>
        answer(() => {
          const wanted = pageRules(parts.hidden().list());
          if (!wanted.set(url, hidden)) throw new UserError('Maximal 500 dauerhaft ausgeblendete Seiten.');
          parts.change({ hiddenPages: wanted.list() });
          parts.hidden().set(url, hidden);
          rooms.rebuild();
          parts.forceSync();
          return { ok: true };
        }),
    },
    'remove-page': {
      check: (value) => (typeof value === 'string' ? value : undefined),
      run: (value) =>
        answer(() => {
          const id = value ?? rooms.selectedPage;
          if (id === null || !rooms.manualPages.has(id)) return REFUSED;
          const others = [...rooms.manualPages].filter(([each]) => each !== id);
          parts.change({ manualPages: others.map(([, page]) => page) });
          rooms.manualPages.delete(id);
          rooms.rebuild();
          parts.forceSync();
          return { ok: true };
        }),
    },
  };
}
