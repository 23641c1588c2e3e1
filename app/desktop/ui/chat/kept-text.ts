// What somebody writes in a chat's field. It is a draft at once, and outlives its field, its window and the app.
import type { ChatDrafts } from './chat-drafts.ts';

export interface KeptText {
  readonly room: string;
  readonly text: string;
  /** Another room is shown: its own words take the field. */
  enter(room: string): void;
  /** For the field's `input` event. */
  typed(event: Event): void;
  /** The server has it. What was typed behind it stays; with it, it would be sent twice. */
  sent(room: string, text: string): void;
  focus(): void;
  save(): void;
  /** After drawing: an empty field takes its room's draft as soon as that is known. */
  settle(): void;
}

/** `id` is the field's in the page. */
export function createKeptText(id: string, drafts: ChatDrafts, redraw: () => void): KeptText {
  let room = '';
  let text = '';
  let wasThere: boolean | undefined;

  const field = () => document.getElementById(id) as HTMLTextAreaElement | null;
  const write = (next: string) => {
    text = next;
    const there = field();
    if (there && there.value !== next) there.value = next;
  };

  /** While the chat was away, a window of its own may have written on. */
  async function comeBack(): Promise<void> {
    const [known, here] = [text, room];
    const latest = await drafts.latest(here);
    if (room !== here || text !== known || latest === known) return;
    write(latest);
    redraw();
  }

  window.addEventListener('tivora-drafts-ready', redraw);

  return {
    get room() {
      return room;
    },
    get text() {
      return text;
    },
    enter(next) {
      room = next;
      write(drafts.text(next));
    },
    typed({ target }) {
      text = (target as HTMLTextAreaElement).value;
      if (room) drafts.type(room, text);
      redraw();
    },
    sent(where, sent) {
      drafts.sent(where, sent);
      if (room === where && text.startsWith(sent)) write(text.slice(sent.length));
    },
    focus: () => field()?.focus(),
    save() {
      // An empty field says nothing about what another window has written for this room.
      if (room && text && field()) drafts.type(room, text);
    },
    settle() {
      const before = wasThere;
      wasThere = field() !== null;
      if (!wasThere) return;
      // The field may be a new one.
      write(text);
      if (!text && drafts.text(room)) {
        write(drafts.text(room));
        redraw();
      }
      if (before === false) void comeBack();
    },
  };
}
