// The pages that give the rooms: those in the connected browsers, the user's own, and those of this run.
import { roomFor } from '../../shared/addresses/urls.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { PageRecord } from '../settings/profile-fields.ts';
import type { PageRules } from './page-rules.ts';
import {
  type CatalogInputs,
  collectRooms,
  type Rooms,
  retitle,
  type Selection,
  type SessionPage,
} from './room-catalog.ts';
import { stayingPages } from './shown-chat.ts';

type Browsers = CatalogInputs['browsers'];

export interface RoomSources {
  /** Pages of this run, by page room id. */
  readonly sessionPages: Map<string, SessionPage>;
  readonly manualPages: Map<string, PageRecord>;
  collect(browsers: Browsers): void;
  /** Gives the same rooms their new titles. False when the browsers have told more than that. */
  retitle(browsers: Browsers): boolean;
  /** A source gives the page's chat: it stays wherever somebody turns. */
  isGiven(page: string): boolean;
  /** The rooms of this moment, also of a shown page that has outlived its tab. `last` was shown from `before`. */
  rooms(last: Selection, before: Rooms): Rooms;
  /** The settings hold another profile now. */
  profileChanged(): void;
}

export function createRoomSources(parts: {
  readonly config: AppSettings;
  hidden(): PageRules;
  readonly pageAllowed: CatalogInputs['pageAllowed'];
}): RoomSources {
  const { config } = parts;
  const sessionPages = new Map<string, SessionPage>();
  const manualPages = new Map<string, PageRecord>();
  /** What the rooms were last made of. */
  let collected: Browsers = [];
  let given: Rooms = new Map();

  function readManualPages(): void {
    manualPages.clear();
    for (const page of config.manualPages) {
      const id = roomFor(page.url)?.id;
      if (id) manualPages.set(id, page);
    }
  }

  const inputs = (browsers: Browsers): CatalogInputs => ({
    paused: config.paused,
    browsers,
    manualPages: manualPages.values(),
    sessionPages: sessionPages.values(),
    excluded: config.excluded,
    isHidden: (url) => parts.hidden().has(url),
    pageAllowed: parts.pageAllowed,
  });

  readManualPages();
  return {
    sessionPages,
    manualPages,
    collect(browsers) {
      collected = browsers;
      given = collectRooms(inputs(browsers));
    },
    retitle(browsers) {
      const next = retitle(given, collected, inputs(browsers));
      if (!next) return false;
      [given, collected] = [next, browsers];
      return true;
    },
    isGiven: (page) => given.has(page),
    rooms(last, before) {
      for (const page of stayingPages(given, config.workspace, last, before)) {
        // A page gives no rooms if the user has hidden there since.
        const rooms = collectRooms({ ...inputs([]), manualPages: [], sessionPages: [page] });
        if (rooms.size > 0) return new Map([...given, ...[...rooms].filter(([id]) => !given.has(id))]);
      }
      return given;
    },
    profileChanged() {
      sessionPages.clear();
      readManualPages();
    },
  };
}
