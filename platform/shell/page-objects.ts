// Works with objects in a page, and carries bytes to them and back.
import type { Message } from './devtools-pipe.ts';

/** Bytes in one message: a longer one would hold up everybody else's. */
const PIECE = 262_144;

/** Sends an order to one page. */
export type Command = (method: string, params?: Message) => Promise<Message>;

/** The page's own name for one of its objects, or the value itself where it is no object. */
export interface RemoteObject {
  readonly objectId?: string;
  readonly value?: unknown;
}

/** The page runs it as if the user had just clicked there: only so do dialogs open. */
const GESTURE = { awaitPromise: true, userGesture: true };

export async function create(page: Command, expression: string): Promise<RemoteObject> {
  return resultOf(await page('Runtime.evaluate', { expression, ...GESTURE }));
}

/** Runs the text of a function with the object as its `this`. */
export async function act(
  page: Command,
  { objectId }: RemoteObject,
  does: string,
  ...values: unknown[]
): Promise<RemoteObject> {
  const given = { functionDeclaration: does, arguments: values.map((value) => ({ value })) };
  return resultOf(await page('Runtime.callFunctionOn', { objectId, ...given, ...GESTURE }));
}

function resultOf({ result, exceptionDetails }: Message): RemoteObject {
  if (exceptionDetails) throw new Error(`The page failed: ${exceptionDetails.exception?.description}`);
  return result;
}

/** Gives the page an array with these parts, as a blob takes them. */
export async function bring(
  page: Command,
  parts: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
): Promise<RemoteObject> {
  const brought = await create(page, '[]');
  const add = 'function (text) { this.push(Uint8Array.fromBase64(text)); }';
  for await (const part of parts) {
    for (let at = 0; at < part.length; at += PIECE) {
      await act(page, brought, add, Buffer.from(part.subarray(at, at + PIECE)).toString('base64'));
    }
  }
  return brought;
}

/** Fetches what a blob in the page holds. */
export async function take(page: Command, blob: RemoteObject): Promise<Uint8Array> {
  const read = 'async function (from, to) { return (await this.slice(from, to).bytes()).toBase64(); }';
  const pieces: Buffer[] = [];
  for (let at = 0; ; at += PIECE) {
    const piece = Buffer.from(String((await act(page, blob, read, at, at + PIECE)).value), 'base64');
    pieces.push(piece);
    if (piece.length < PIECE) return Buffer.concat(pieces);
  }
}

export const forget = (page: Command, { objectId }: RemoteObject): void =>
  void page('Runtime.releaseObject', { objectId }).catch(() => {});
