// A page of the web in a window of ours: neither our preload nor our bridge gets in, and it loads what it is allowed.
import type { DevTools, Message } from './devtools-pipe.ts';
import { Events } from './events.ts';
import type { OpenedWindow } from './next-window.ts';
import type { Off } from './shell.ts';

export interface PageRequest {
  readonly url: string;
  readonly method: string;
  /** The browser's word for what is asked for: "Document", "Script", "Image" … */
  readonly kind: string;
}

export interface Allowed {
  /** Whether the request may leave the window. */
  allows(request: PageRequest): boolean;
  /** A content security policy beside the page's own: for sockets and workers, of which nobody asks `allows`. */
  readonly policy: string;
  /**
   * A document whose own policy is stricter stays as it came. Given anew it would count as from another network, and
   * without an origin it couldn't load anything.
   */
  holdsItself?(url: string): boolean;
}

export interface WebPage {
  readonly closed: boolean;
  command(method: string, params?: Message): Promise<Message>;
  /** Listens to one kind of event, until the page closes. */
  hear(method: string, react: (params: Message) => void): void;
  /** Prepares the page; call it before its first document. */
  begin(): Promise<unknown>;
  /** Waits until all is loaded, or until the browser takes it for a file. A `form` is posted to the address. */
  load(url: string, form?: Readonly<Record<string, string>>): Promise<void>;
  close(): Promise<void>;
  on(event: 'closed' | 'crashed', listener: () => void): Off;
}

const DRAWS = /html|xml/;

/** Whether a policy can hold the answer: not a redirect, nor a file, nor anything but HTML or XML. */
function isDocument(status: number, headers: readonly { readonly name: string; readonly value: string }[]): boolean {
  const header = (wanted: string) => headers.find(({ name }) => name.toLowerCase() === wanted)?.value;
  const isFile = /^\s*attachment/i.test(header('content-disposition') ?? '');
  return !(status >= 300 && status < 400) && !isFile && DRAWS.test(header('content-type') ?? 'html');
}

const base64 = (text: string) => Buffer.from(text).toString('base64');

export function holdWebPage(
  devtools: DevTools,
  { target: targetId, session }: Pick<OpenedWindow, 'target' | 'session'>,
  { allows, policy, holdsItself }: Allowed,
  /** A link that somebody followed, and that the page may not follow. */
  refused: (url: string) => void = () => {},
): WebPage {
  const events = new Events<'closed' | 'crashed'>();
  const command = (method: string, params: Message = {}) => devtools.send(method, params, session);
  const subscriptions: Off[] = [];
  const hear = (method: string, react: (params: Message) => void) =>
    void subscriptions.push(devtools.on(method, (params, from) => from === session && react(params)));
  let isClosed = false;
  let pendingForm: { readonly url: string; readonly body: string } | undefined;

  const markClosed = () => {
    if (isClosed) return;
    isClosed = true;
    for (const end of subscriptions) end();
    events.emit('closed');
  };
  subscriptions.push(
    // This ends what the page was asked, too: whoever hears of that finds its window closed.
    devtools.on('Target.detachedFromTarget', ({ sessionId }) => sessionId === session && markClosed()),
    devtools.on('Target.targetCrashed', (gone) => gone.targetId === targetId && events.emit('crashed')),
  );
  void devtools.closed.then(markClosed);

  async function judge({ requestId, request, responseStatusCode, responseHeaders = [] }: Message) {
    if (!isDocument(responseStatusCode, responseHeaders) || holdsItself?.(request.url))
      return command('Fetch.continueResponse', { requestId });
    // The browser reads a policy only from an answer that is given anew.
    const { body, base64Encoded } = await command('Fetch.getResponseBody', { requestId });
    return command('Fetch.fulfillRequest', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: [...responseHeaders, { name: 'Content-Security-Policy', value: policy }],
      body: base64Encoded ? body : base64(body),
    });
  }
  async function decide(paused: Message) {
    const { requestId, request, resourceType, frameId, redirectedRequestId } = paused;
    if (paused.responseStatusCode) return judge(paused);
    const { url, method, headers } = request;
    if (!allows({ url, method, kind: resourceType })) {
      if (resourceType === 'Document' && frameId === targetId && !redirectedRequestId) refused(url);
      // Any other reason would put an error in the page's place.
      return command('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    }
    const form = pendingForm?.url === url ? pendingForm : undefined;
    if (form) pendingForm = undefined;
    return command('Fetch.continueRequest', {
      requestId,
      interceptResponse: resourceType === 'Document',
      ...(form && {
        method: 'POST',
        postData: base64(form.body),
        headers: Object.entries({ ...headers, 'Content-Type': 'application/x-www-form-urlencoded' }).map(
          ([name, value]) => ({ name, value }),
        ),
      }),
    });
  }
  hear('Fetch.requestPaused', (paused) => void decide(paused).catch(() => {}));
  // No page holds its window open, or asks anything in the browser's name.
  hear('Page.javascriptDialogOpening', ({ type }) => {
    command('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {});
  });

  /** The document that is there completely, and who waits for one. */
  let loadedDocument = '';
  let checkLoaded = () => {};
  hear('Page.lifecycleEvent', ({ name, loaderId, frameId }) => {
    if (name !== 'load' || frameId !== targetId) return;
    loadedDocument = loaderId;
    checkLoaded();
  });
  const loaded = (document: string) =>
    new Promise<void>((done) => {
      checkLoaded = () => loadedDocument === document && done();
      checkLoaded();
    });
  async function go(url: string): Promise<void> {
    const { errorText, loaderId, isDownload } = await command('Page.navigate', { url });
    if (isDownload) return;
    if (errorText) throw new Error(`The page could not be loaded: ${errorText}`);
    await loaded(loaderId);
  }

  return {
    get closed() {
      return isClosed;
    },
    command,
    hear,
    on: (event, listener) => events.on(event, listener),
    begin: () =>
      Promise.all([
        command('Page.enable'),
        command('Page.setLifecycleEventsEnabled', { enabled: true }),
        command('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      ]),
    async load(url, form) {
      // The form is put into the request itself. So none of it stands in an address, or in what the browser remembers.
      pendingForm = form && { url, body: String(new URLSearchParams(form)) };
      const { promise: gone, reject } = Promise.withResolvers<never>();
      const off = events.on('closed', () => reject(new Error('The window is closed')));
      await Promise.race([go(url), gone]).finally(off);
    },
    async close() {
      if (isClosed) return;
      const gone = new Promise<void>((done) => events.on('closed', done));
      await devtools.send('Target.closeTarget', { targetId }).catch(() => {});
      await gone;
    },
  };
}
