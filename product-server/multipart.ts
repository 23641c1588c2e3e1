// Forms with a file, read as they come in: the file is never in memory as a whole.
import { Refused } from './endpoint.ts';

export interface Form {
  readonly fields: Readonly<Record<string, string>>;
  readonly fileName: string;
  /** Fails when the form breaks off before its end. */
  readonly file: AsyncIterable<Buffer>;
}

/** The longest that a field may be: only the file may be longer. */
const MOST_BYTES = 65_536;
const MOST_FIELDS = 20;

export const isForm = (contentType = ''): boolean => /^multipart\/form-data\b/i.test(contentType);

const broken = () => new Refused('Ungültiger Upload.');

/** A form that has to bring a file. */
export async function readForm(body: AsyncIterable<Buffer>, contentType: string): Promise<Form> {
  const form = await readFields(body, contentType);
  if (!('file' in form)) throw broken();
  return form;
}

/** The file has to come last, if there is one. */
export async function readFields(
  body: AsyncIterable<Buffer>,
  contentType: string,
): Promise<Form | Pick<Form, 'fields'>> {
  const boundary = /;\s*boundary="?([^";\s]{1,70})/i.exec(contentType)?.[1];
  if (!boundary) throw broken();
  const { before: bytesBefore, text: textBefore } = createCutter(body);
  const delimiter = `\r\n--${boundary}`;
  const fields: [string, string][] = [];
  await textBefore(delimiter.slice(2));
  while (fields.length < MOST_FIELDS) {
    const end = await textBefore('\r\n');
    if (end === '--') return { fields: Object.fromEntries(fields) };
    if (end) break;
    const head = await textBefore('\r\n\r\n');
    const fileName = /;\s*filename="([^"]*)"/i.exec(head)?.[1];
    if (fileName !== undefined) return { fields: Object.fromEntries(fields), fileName, file: bytesBefore(delimiter) };
    fields.push([/;\s*name="([^"]*)"/i.exec(head)?.[1] ?? '', await textBefore(delimiter)]);
  }
  throw broken();
}

function createCutter(body: AsyncIterable<Buffer>) {
  const parts = body[Symbol.asyncIterator]();
  let unread: Buffer = Buffer.alloc(0);

  /** All up to the next mark. What comes after that is kept for the next call. */
  async function* before(mark: string): AsyncGenerator<Buffer> {
    for (;;) {
      const at = unread.indexOf(mark);
      // A delimiter may have begun at the end.
      const end = at < 0 ? Math.max(0, unread.length - mark.length + 1) : at;
      const piece = unread.subarray(0, end);
      unread = unread.subarray(at < 0 ? end : at + mark.length);
      if (piece.length > 0) yield piece;
      if (at >= 0) return;
      const next = await parts.next();
      if (next.done) throw broken();
      unread = Buffer.concat([unread, next.value]);
    }
  }

  async function text(mark: string): Promise<string> {
    const pieces: Buffer[] = [];
    let length = 0;
    for await (const piece of before(mark)) {
      length += piece.length;
      if (length > MOST_BYTES) throw broken();
      pieces.push(piece);
    }
    return Buffer.concat(pieces).toString('utf8');
  }
  return { before, text };
}
