// Passages: where the bytes stand that the server tells. What a whole room hears is written once, one message after
// another on the same page, and never changes there: a reply is made of long passages of it, and nothing is copied. No
// page is ever used a second time.
const PAGE = 65_536;

/** JSON, each value with a comma before it. */
export interface Passage {
  readonly page: Buffer;
  readonly start: number;
  readonly end: number;
}

/**
 * The text gets a page of its own. `Buffer.from` would lay it between others, and while somebody has yet to hear it, all 64
 * KB around it would stay in memory.
 */
export function passage(json: string): Passage {
  const text = `,${json}`;
  const end = Buffer.byteLength(text);
  const page = Buffer.allocUnsafeSlow(end);
  page.write(text);
  return { page, start: 0, end };
}

/** Each passage begins where the last one ended, as long as the page has room. */
export function createPages(): (json: string) => Passage {
  let page = Buffer.alloc(0);
  let written = 0;
  return (json) => {
    const text = `,${json}`;
    const length = Buffer.byteLength(text);
    if (written + length > page.length) {
      page = Buffer.alloc(Math.max(PAGE, length));
      written = 0;
    }
    const start = written;
    written += page.write(text, start);
    return { page, start, end: written };
  };
}
