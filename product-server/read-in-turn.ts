// The way to a read thread, which answers one question after the other, however long each takes. So only a few
// questions of one sender stand there at a time, and the fewer the more that sender has used.
import type { Ask, Read } from './read-thread.ts';
import type { Sender, Turns } from './turns.ts';

/** The most questions of a sender who has hardly used anything: a whole class asks as one sender. */
const MOST_ASKED = 16;
/** In milliseconds: whoever has used this much may have half as many questions waiting. */
const MUCH = 100;

interface Line {
  asked: number;
  readonly waiting: (() => void)[];
}

export function readInTurn(ask: Ask, turns: Pick<Turns, 'sender' | 'usedBy' | 'goOn'>): Read {
  const lines = new WeakMap<Sender, Line>();
  const mayAsk = (sender: Sender, { asked }: Line) =>
    asked === 0 || asked < MOST_ASKED / (1 + turns.usedBy(sender) / MUCH);

  function leave(sender: Sender, line: Line): void {
    line.asked--;
    while (line.waiting.length > 0 && mayAsk(sender, line)) {
      line.asked++;
      line.waiting.shift()?.();
    }
  }

  return async (...question) => {
    const sender = turns.sender();
    if (!sender) return (await ask(...question)).rows;
    const line = lines.get(sender) ?? { asked: 0, waiting: [] };
    lines.set(sender, line);
    if (mayAsk(sender, line)) line.asked++;
    else await new Promise<void>((go) => line.waiting.push(go));
    const { rows, took } = await ask(...question).finally(() => leave(sender, line));
    // What was found is worked on in the sender's turn.
    await turns.goOn(took);
    return rows;
  };
}
