// Compression: files go out as small as the browser takes them. It keeps them, too, and a few bytes tell it that they
// still hold.
import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { brotliCompress, constants, createGzip, gzip } from 'node:zlib';
import type { Reply, Request } from './endpoint.ts';

/** The best way comes first. The two highest levels of Brotli would take thirty times as long, for a tenth less. */
const WAYS = {
  br: (bytes: Buffer) => promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
  gzip: (bytes: Buffer) => promisify(gzip)(bytes),
} as const;
type Way = keyof typeof WAYS;

/** Pictures and fonts are compressed already. */
const isText = (type: string) => type.startsWith('text/');

interface CachedFile {
  readonly bytes: Buffer;
  readonly digest: string;
  readonly made: Partial<Record<Way, Promise<Buffer>>>;
}

export type SendFile = (
  request: Pick<Request, 'headers'>,
  file: {
    /** The file's own path: any number of addresses may lead to it. */
    readonly path: string;
    readonly bytes: Buffer;
    readonly type: string;
    readonly headers: Readonly<Record<string, string>>;
  },
) => Promise<Reply>;

/** Each text is compressed once for as long as it stays the same. */
export function createSendFile(): SendFile {
  const files = new Map<string, CachedFile>();
  function keptOf(path: string, bytes: Buffer): CachedFile {
    const before = files.get(path);
    if (before?.bytes === bytes) return before;
    const digest = createHash('sha256').update(bytes).digest('base64url');
    const kept: CachedFile = { bytes, digest, made: before?.digest === digest ? before.made : {} };
    files.set(path, kept);
    return kept;
  }

  return async ({ headers: asked }, { path, bytes, type, headers }) => {
    const { digest, made } = keptOf(path, bytes);
    const way = isText(type) ? wayFor(asked['accept-encoding']) : undefined;
    // Each compressed form has a tag of its own.
    const name = `"${digest}${way ? `-${way}` : ''}"`;
    const head = { ...headers, ...(isText(type) && { Vary: 'Accept-Encoding' }), ETag: name };
    const known = asked['if-none-match']?.split(',').map((each) => each.trim().replace(/^W\//, ''));
    if (known?.includes(name)) return { status: 304, headers: head, body: '' };
    if (way) made[way] ??= WAYS[way](bytes);
    const body = way ? await made[way] : undefined;
    return { body: body ?? bytes, headers: { ...head, 'Content-Type': type, ...(way && { 'Content-Encoding': way }) } };
  };
}

const takes = (accepted = ''): readonly (string | undefined)[] =>
  accepted
    .toLowerCase()
    .split(',')
    .filter((each) => !/;\s*q=0(?:\.0*)?\s*$/.test(each))
    .map((each) => each.split(';')[0]?.trim());

function wayFor(accepted?: string): Way | undefined {
  const taken = takes(accepted);
  return (Object.keys(WAYS) as Way[]).find((way) => taken.includes(way));
}

/**
 * Compresses a long answer that is never the same twice. Its secret is compressed apart from the rest: compressed
 * together with what strangers wrote, the length would tell them how much of it they have guessed (the BREACH attack).
 */
export function compress({ headers }: Pick<Request, 'headers'>, secret: object, told: object): Reply {
  if (!takes(headers['accept-encoding']).includes('gzip')) return { body: { ...secret, ...told } };
  const body = createGzip();
  body.write(`${JSON.stringify(secret).slice(0, -1)},`);
  // After a full flush, nothing that follows refers to what came before.
  body.flush(constants.Z_FULL_FLUSH);
  body.end(JSON.stringify(told).slice(1));
  return { headers: { 'Content-Encoding': 'gzip' }, body };
}
