// What the website looks like, as pictures: quick ones while it moves, and an exact one when it stands still.
import type { Message } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';

/** Text keeps traces of the compression until then. */
const STILL = 200;
/** What takes longer never comes: a page may go in the middle of it, and its last picture would stay for ever. */
const TIMEOUT = 1500;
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
  /** The size that the browser was told last, whether or not the page has it already. */
  metrics: () => Message,
  now: () => number = () => performance.now(),
): Pictures {
  let shownSize: Size | undefined;
  /** The last one that counted. */
  let lastPicture = '';
  /** While an exact one is taken: the newest of those that came meanwhile. */
  let meanwhile: string | undefined;
  let exactNumber = 0;
  let exactTakenAt = Number.NEGATIVE_INFINITY;
  let timer: NodeJS.Timeout | undefined;
  let exactPicture: Promise<Message | undefined> = Promise.resolve(undefined);
  let nextPicture: { readonly data: string; readonly type: string } | undefined;
  let drawing = false;
  let castNumber = 0;
  /** Until the first one has come. */
  let firstTimer: NodeJS.Timeout | undefined;

  /** While one is being drawn, only the newest of the others is kept. */
  async function drawNewest(data: string, type: string): Promise<void> {
    nextPicture = { data, type };
    if (drawing) return;
    drawing = true;
    while (nextPicture) {
      const { data, type } = nextPicture;
      nextPicture = undefined;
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

  const resize = () => page('Emulation.setDeviceMetricsOverride', metrics());
  /** One that never comes, since its page went, leaves all pages after it scaled: each click would hit another place. */
  const unscale = async () => void (await within(resize()));
  function breakOff(): void {
    exactNumber++;
    if (meanwhile !== undefined) exactPicture = unscale();
    meanwhile = undefined;
  }

  /**
   * In the end the browser gives the page its size of the beginning, whatever that has become meanwhile: also for a
   * picture that nobody wants any more. The site would keep it, and clicks would miss.
   */
  async function photograph(): Promise<Message> {
    const before = metrics();
    try {
      return await page('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true });
    } finally {
      if (metrics() !== before) await resize();
    }
  }

  async function takeExact(): Promise<void> {
    const ownNumber = ++exactNumber;
    meanwhile = lastPicture;
    const picture = within(photograph());
    exactPicture = picture.then((exact) => (exact || ownNumber !== exactNumber ? exact : unscale()));
    const exact = await exactPicture;
    if (ownNumber !== exactNumber) return;
    const newest = meanwhile;
    meanwhile = undefined;
    exactTakenAt = now();
    if (exact && shownSize) void drawNewest(exact.data, 'image/png');
    // The page has changed in between: whether the exact one shows it already, nobody can tell.
    if (newest !== lastPicture && shownSize) receive(newest);
  }

  function receive(data: string): void {
    lastPicture = data;
    void drawNewest(data, 'image/jpeg');
    takeSoon();
  }

  function begin(size: Size, tries = MOST_TRIES): void {
    const ownCast = ++castNumber;
    lastPicture = '';
    breakOff();
    takeSoon();
    clearTimeout(firstTimer);
    page('Page.stopScreencast').catch(() => {});
    const limits = { maxWidth: size.width, maxHeight: size.height };
    const castAgain = async () => {
      await within(page('Runtime.evaluate', { expression: '0' }));
      if (ownCast === castNumber && shownSize && tries > 1) begin(shownSize, tries - 1);
    };
    // Until the browser has answered, what comes is still the page before. Asked while one document takes another's place,
    // it never answers.
    void within(page('Page.startScreencast', { format: 'jpeg', quality: 80, ...limits })).then(() => {
      if (ownCast === castNumber) firstTimer = setTimeout(castAgain, FIRST);
    });
  }
  function stopCast(): void {
    castNumber++;
    breakOff();
    clearTimeout(firstTimer);
    takeNone();
  }

  /** Taking the exact one scales the page for a moment: it would be seen smaller, with black beside it. */
  function isScaled({ deviceWidth, deviceHeight }: Message): boolean {
    if (meanwhile === undefined && now() - exactTakenAt > SCALED) return false;
    const { width, height } = layout();
    return Math.abs(deviceWidth - width) > 1 || Math.abs(deviceHeight - height) > 1;
  }

  return {
    show(size) {
      if (size?.width === shownSize?.width && size?.height === shownSize?.height) return;
      shownSize = size;
      if (size) return begin(size);
      stopCast();
      page('Page.stopScreencast').catch(() => {});
    },
    heard({ data, sessionId, metadata }) {
      page('Page.screencastFrameAck', { sessionId }).catch(() => {});
      clearTimeout(firstTimer);
      if (!shownSize) return;
      // Taking the exact one makes the browser send two more: they would cover it, and ask for the next, for ever.
      if (isScaled(metadata)) {
        if (meanwhile === undefined) takeSoon();
      } else if (meanwhile !== undefined) meanwhile = data;
      else if (data !== lastPicture) receive(data);
    },
    renewed() {
      if (shownSize) begin(shownSize);
    },
    steady() {
      if (timer) takeSoon();
      return exactPicture;
    },
    end() {
      shownSize = undefined;
      stopCast();
    },
  };
}

/** Nothing for what fails or never comes. */
export function within<Value>(work: Promise<Value>): Promise<Value | undefined> {
  return new Promise((done) => {
    const timer = setTimeout(() => done(undefined), TIMEOUT);
    work.then(done, () => done(undefined)).finally(() => clearTimeout(timer));
  });
}
