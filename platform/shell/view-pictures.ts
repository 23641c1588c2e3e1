// What the website looks like, as pictures: quick ones while it moves, and an exact one when it stands still.
import type { Message } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';

/** Text keeps traces of the compression until then. */
const STILL = 200;
/** What takes longer never comes: a page may go in the middle of it, and its last picture would stay for ever. */
const PATIENCE = 1500;
/** A site that answers sends its first picture within this time, or was never asked: it began in the wrong moment. */
const FIRST = 1000;
/** Pages without anything on them never send one. */
const MOST_TRIES = 5;
/** How long after an exact one the browser may still send the page scaled. */
const SCALED = 1000;

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Pictures {
  /** In the screen's own pixels. Without a size nobody looks, and none is made. */
  show(size: Size | undefined): void;
  heard(frame: Message): void;
  /** Another document begins, and with it the pictures: they may have ended with the one before. */
  renewed(): void;
  /**
   * Before anything is done in the page. While an exact picture is taken the browser scales the page, and a click would
   * hit another place.
   */
  steady(): Promise<unknown>;
  end(): void;
}

export function createPictures(
  page: Command,
  draw: (data: string, type: string) => Promise<unknown>,
  /** For which the page is laid out. */
  layout: () => Size,
  /** Gives the page that size again. */
  resize: () => Promise<unknown>,
  now: () => number = () => performance.now(),
): Pictures {
  let shown: Size | undefined;
  /** The last one that counted. */
  let last = '';
  /** While an exact one is taken: the newest of those that came meanwhile. */
  let meanwhile: string | undefined;
  let taken = 0;
  let takenAt = Number.NEGATIVE_INFINITY;
  let timer: NodeJS.Timeout | undefined;
  let taking: Promise<Message | undefined> = Promise.resolve(undefined);
  let next: { readonly data: string; readonly type: string } | undefined;
  let drawing = false;
  let begun = 0;
  /** Until the first one has come. */
  let first: NodeJS.Timeout | undefined;

  /** While one is being drawn, only the newest of the others is kept. */
  async function put(data: string, type: string): Promise<void> {
    next = { data, type };
    if (drawing) return;
    drawing = true;
    while (next) {
      const { data, type } = next;
      next = undefined;
      await within(draw(data, type));
    }
    drawing = false;
  }

  /** Once the page and the hand have rested for a while; also for a page without anything on it, which sends none. */
  function takeSoon(): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      timer = undefined;
      void takeExact();
    }, STILL);
  }
  function takeNone(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  /** One that never comes, since its page went, leaves all pages after it scaled: each click would hit another place. */
  const unscale = async () => void (await within(resize()));
  function breakOff(): void {
    taken++;
    if (meanwhile !== undefined) taking = unscale();
    meanwhile = undefined;
  }

  async function takeExact(): Promise<void> {
    const own = ++taken;
    meanwhile = last;
    const picture = within(page('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true }));
    taking = picture.then((exact) => (exact || own !== taken ? exact : unscale()));
    const exact = await taking;
    if (own !== taken) return;
    const newest = meanwhile;
    meanwhile = undefined;
    takenAt = now();
    if (exact && shown) void put(exact.data, 'image/png');
    // The page has changed in between: whether the exact one shows it already, nobody can tell.
    if (newest !== last && shown) heard(newest);
  }

  function heard(data: string): void {
    last = data;
    void put(data, 'image/jpeg');
    takeSoon();
  }

  function begin(size: Size, tries = MOST_TRIES): void {
    const own = ++begun;
    last = '';
    breakOff();
    takeSoon();
    clearTimeout(first);
    page('Page.stopScreencast').catch(() => {});
    const limits = { maxWidth: size.width, maxHeight: size.height };
    const again = async () => {
      await within(page('Runtime.evaluate', { expression: '0' }));
      if (own === begun && shown && tries > 1) begin(shown, tries - 1);
    };
    // Until the browser has answered, what comes is still the page before. Asked while one document takes another's place,
    // it never answers.
    void within(page('Page.startScreencast', { format: 'jpeg', quality: 80, ...limits })).then(() => {
      if (own === begun) first = setTimeout(again, FIRST);
    });
  }
  function rest(): void {
    begun++;
    breakOff();
    clearTimeout(first);
    takeNone();
  }

  /** Taking the exact one scales the page for a moment: it would be seen smaller, with black beside it. */
  function isScaled({ deviceWidth, deviceHeight }: Message): boolean {
    if (meanwhile === undefined && now() - takenAt > SCALED) return false;
    const { width, height } = layout();
    return Math.abs(deviceWidth - width) > 1 || Math.abs(deviceHeight - height) > 1;
  }

  return {
    show(size) {
      if (size?.width === shown?.width && size?.height === shown?.height) return;
      shown = size;
      if (size) return begin(size);
      rest();
      page('Page.stopScreencast').catch(() => {});
    },
    heard({ data, sessionId, metadata }) {
      page('Page.screencastFrameAck', { sessionId }).catch(() => {});
      clearTimeout(first);
      if (!shown) return;
      // Taking the exact one makes the browser send two more: they would cover it, and ask for the next, for ever.
      if (isScaled(metadata)) {
        if (meanwhile === undefined) takeSoon();
      } else if (meanwhile !== undefined) meanwhile = data;
      else if (data !== last) heard(data);
    },
    renewed() {
      if (shown) begin(shown);
    },
    steady() {
      if (timer) takeSoon();
      return taking;
    },
    end() {
      shown = undefined;
      rest();
    },
  };
}

/** Nothing for what fails or never comes. */
export function within<Value>(work: Promise<Value>): Promise<Value | undefined> {
  return new Promise((done) => {
    const timer = setTimeout(() => done(undefined), PATIENCE);
    work.then(done, () => done(undefined)).finally(() => clearTimeout(timer));
  });
}
