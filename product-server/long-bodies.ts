// Who may send how much, and when it is read: long requests take memory until they are whole, and time once they are.
import type { IncomingMessage } from 'node:http';
import { SHORT, SIGNED_OUT } from './actions.ts';
import { type Endpoint, type Ground, Refused, type Request } from './endpoint.ts';
import { bodyOf, wholeOf } from './exchange.ts';
import { isForm } from './multipart.ts';
import { LINE_HAS, lineOf } from './networks.ts';
import { tokenOf } from './page-sign-in.ts';

/** Of one network. The others wait, and nothing of them is read. */
const AT_A_TIME = 2;
/** Whoever sends nothing for so long loses their turn. */
const STANDSTILL = 15_000;
/** Lists of thousands of pages have fewer. Reading a text takes as long as it has parts, whatever its length. */
const MOST_PARTS = 50_000;

const tooLong = () => new Refused('Die Anfrage ist zu groß.', 413);

type Limits = Pick<Endpoint, 'limit' | 'formLimit' | 'guestLimit' | 'keepsFilesOnDisk'>;
export type ReadBody = (
  incoming: IncomingMessage,
  request: Pick<Request, 'headers' | 'sender'>,
  limits: Limits,
) => AsyncGenerator<Buffer>;

export function createBodies({ memberOf, networkOf }: Pick<Ground, 'memberOf' | 'networkOf'>): ReadBody {
  const inTurn = createTurns();

  /** Refused before anything is read. */
  function mostFrom(request: Pick<Request, 'headers'>, { limit, guestLimit = SHORT }: Limits): number {
    const token = tokenOf(request);
    if (token && memberOf(token)) return limit;
    if (token && guestLimit < limit) throw new Refused(SIGNED_OUT, 401);
    return Math.min(limit, guestLimit);
  }

  return async function* (incoming, request, limits) {
    const { headers } = request;
    const form = isForm(headers['content-type']) ? limits.formLimit : undefined;
    const { 'content-length': told } = headers;
    const most = form ?? limits.limit;
    const length = told === undefined ? most : Number(told);
    if (form && limits.keepsFilesOnDisk) return yield* bodyOf(incoming, most);
    if (length <= SHORT) return yield await wholeOf(incoming, most);
    if (length > (form ?? mostFrom(request, limits))) throw tooLong();
    const whole = await inTurn(networkOf(request), () => patiently(incoming, length));
    if (!form && hasTooManyParts(whole)) throw tooLong();
    yield whole;
  };
}

const MARKS = new Set(Buffer.from(',[{'));
function hasTooManyParts(text: Buffer): boolean {
  let count = 0;
  for (const byte of text) if (MARKS.has(byte) && ++count > MOST_PARTS) return true;
  return false;
}

async function patiently(incoming: IncomingMessage, most: number): Promise<Buffer> {
  const watch = setTimeout(() => incoming.destroy(), STANDSTILL);
  const goesOn = () => watch.refresh();
  incoming.on('data', goesOn);
  try {
    return await wholeOf(incoming, most);
  } finally {
    incoming.off('data', goesOn);
    clearTimeout(watch);
  }
}

type InTurn = <Result>(network: string, work: () => Promise<Result>) => Promise<Result>;

function createTurns(): InTurn {
  const places = new Map<string, { taken: number; readonly waiting: (() => void)[] }>();

  async function within<Result>(name: string, most: number, work: () => Promise<Result>): Promise<Result> {
    const own = places.get(name) ?? { taken: 0, waiting: [] };
    places.set(name, own);
    if (own.taken < most) own.taken++;
    else await new Promise<void>((go) => own.waiting.push(go));
    try {
      return await work();
    } finally {
      // Whoever waits takes over the place.
      const next = own.waiting.shift();
      if (next) next();
      else if (--own.taken === 0) places.delete(name);
    }
  }

  return (network, work) => {
    const line = lineOf(network);
    const own = () => within(network, AT_A_TIME, work);
    return line === network ? own() : within(line, AT_A_TIME * LINE_HAS, own);
  };
}
