// What somebody writes in a conversation, until the other side has it. It is a draft at once, and outlives its field,
// its window and the app. A text that was handed over leaves the field; refused, it comes back.
//
//   field ──Enter──▶ under way ──accepted──▶ gone        The draft holds both, in this order.
//     ▲                 │
//     └─────refused─────┘

export interface Drafts {
  text(place: string): string;
  /** Other windows' words included. */
  latest(place: string): Promise<string>;
  /** Emptied, the draft is gone. */
  write(place: string, text: string): void;
}

export interface UnsentText {
  readonly place: string;
  readonly text: string;
  /** Somebody waits for an answer. */
  readonly sending: boolean;
  /** Another conversation is shown: its own words take the field. */
  enter(place: string): void;
  typed(text: string): void;
  /** One after another: a refused text must not arrive after the next one. */
  submit(): void;
  /** What came back may stand there after all: only its answer was lost. */
  heard(): void;
  /** The field was away: meanwhile another window may have written on. */
  refresh(): Promise<void>;
}

/** Whoever goes on typing within this time hasn't seen the refused text come back. */
const UNSEEN = 1500;

export interface UnsentTextParts {
  readonly drafts: Drafts;
  /** True when the other side has it. Whoever refuses tells why. */
  send(text: string, place: string): Promise<boolean>;
  /** How often these words stand in the place that is shown as the user's own. */
  standing?(text: string): number;
  changed(): void;
}

const joined = (...texts: string[]) => texts.filter(Boolean).join('\n');
/** What stands behind a text that `joined` put first. */
const behind = (first: string, all: string) =>
  first && all.startsWith(first) ? all.slice(first.length).replace(/^\n/, '') : all;
/** What came back goes out again as it was: maybe only its answer was lost, and the other side knows it by its words. */
function apart(refused: readonly string[], text: string): readonly string[] {
  const [first, ...others] = refused;
  if (first === undefined || !`${text}\n`.startsWith(`${first}\n`)) return text.trim() ? [text] : [];
  return [first, ...apart(others, behind(first, text))];
}

export function createUnsentText(
  { drafts, send, standing = () => 0, changed }: UnsentTextParts,
  now: () => number = () => performance.now(),
): UnsentText {
  let place = '';
  let text = '';
  let underWay: readonly { readonly place: string; readonly text: string }[] = [];

  /** Of each place, what came back last, and how often the first of it stood there before. */
  const refused = new Map<string, { readonly texts: readonly string[]; readonly stood: number }>();
  let back = { text: '', at: Number.NEGATIVE_INFINITY };

  const handedOver = (where: string) =>
    joined(...underWay.filter((each) => each.place === where).map((each) => each.text));
  const draftOf = (where: string) => behind(handedOver(where), drafts.text(where));
  const keep = () => drafts.write(place, joined(handedOver(place), text));
  /** An empty field takes the draft as soon as that is known. */
  const written = () => {
    text ||= draftOf(place);
    return text;
  };

  async function sendAll(): Promise<void> {
    for (let [next] = underWay; next; [next] = underWay) {
      const { place: where, text: words } = next;
      const stood = where === place ? standing(words) : Number.POSITIVE_INFINITY;
      if (await send(words, where)) {
        underWay = underWay.slice(1);
        drafts.write(where, behind(words, drafts.text(where)));
      } else {
        const again = handedOver(where);
        const texts = underWay.filter((each) => each.place === where).map((each) => each.text);
        refused.set(where, { texts, stood });
        underWay = underWay.filter((each) => each.place !== where);
        if (where === place) {
          // Whoever is in the middle of a word goes on with it.
          const at = text ? Number.NEGATIVE_INFINITY : now();
          text = joined(again, text);
          back = { text, at };
        }
      }
      changed();
    }
  }

  return {
    get place() {
      return place;
    },
    get text() {
      return written();
    },
    get sending() {
      return underWay.length > 0;
    },
    enter(next) {
      place = next;
      text = draftOf(next);
    },
    typed(next) {
      const unseen = now() - back.at < UNSEEN && next.startsWith(back.text);
      text = unseen ? joined(back.text, next.slice(back.text.length)) : next;
      back.at = Number.NEGATIVE_INFINITY;
      if (place) keep();
    },
    submit() {
      if (!written().trim() || !place) return;
      const idle = underWay.length === 0;
      underWay = [...underWay, ...apart(refused.get(place)?.texts ?? [], text).map((each) => ({ place, text: each }))];
      refused.delete(place);
      text = '';
      if (idle) void sendAll();
      changed();
    },
    heard() {
      const { texts: [first, ...others] = [], stood = 0 } = refused.get(place) ?? {};
      if (first === undefined || standing(first) <= stood) return;
      refused.set(place, { texts: others, stood: Number.POSITIVE_INFINITY });
      if (!`${text}\n`.startsWith(`${first}\n`)) return;
      text = behind(first, text);
      keep();
    },
    async refresh() {
      const [known, here] = [text, place];
      await drafts.latest(here);
      if (place !== here || text !== known || draftOf(here) === known) return;
      text = draftOf(here);
      changed();
    },
  };
}
