// Answers what the pages ask for. Nothing of it opens a port.
import type { DevTools, Message } from './devtools-pipe.ts';
import type { AppReply, AppRequest, Forwarding, ShellOptions, ShellWindow } from './shell.ts';

export interface ServedWindow {
  readonly window: ShellWindow;
  opens(url: string): void;
}

export function servePages(
  devtools: DevTools,
  options: {
    readonly origins: readonly string[];
    refuses(frame: string): boolean;
    /** The window whose main frame this is. */
    windowOf(frame: string): ServedWindow | undefined;
    /** A new window's first document waits until its bridge is in place. */
    prepared(url: string): Promise<void> | undefined;
    serve: ShellOptions['serve'];
  },
): Promise<unknown> {
  devtools.on('Fetch.requestPaused', (params, session) => {
    // Events with a session belong to private and site windows, which watch over their pages themselves.
    if (session === undefined) void answer(params).catch(() => {});
  });
  const patterns = [
    ...options.origins.map((origin) => ({ urlPattern: `${origin}/*` })),
    { urlPattern: '*', resourceType: 'Document' },
  ];

  /** By request: answers that the browser fetches from elsewhere, and has yet to show us before the page gets them. */
  const forwarded = new Map<string, Forwarding>();

  async function answer(paused: Message): Promise<void> {
    const { requestId, request, frameId, resourceType } = paused;
    const forwarding = forwarded.get(requestId);
    if (forwarding) return judge(forwarding, paused);
    const refuse = () => devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (options.refuses(frameId)) return void (await refuse());
    const url = new URL(request.url);
    if (resourceType === 'Document') await options.prepared(url.href);
    const appWindow = options.windowOf(frameId);
    if (!options.origins.includes(url.origin)) {
      // Foreign addresses open in the user's browser, never in our windows. Frames are the page's own affair.
      if (!appWindow) return void (await devtools.send('Fetch.continueRequest', { requestId }));
      appWindow.opens(url.href);
      return void (await refuse());
    }
    const reply = await reactTo({
      url,
      method: request.method,
      headers: request.headers,
      ...(request.postDataEntries ? { body: bytesOf(request.postDataEntries) } : {}),
      ...(appWindow ? { window: appWindow.window } : {}),
      mainFrame: appWindow !== undefined,
      document: resourceType === 'Document',
      shown: resourceType === 'Image' || resourceType === 'Media',
    });
    if (!('from' in reply)) return fulfill(requestId, reply);
    forwarded.set(requestId, reply);
    const headers = listed({ ...request.headers, ...reply.headers });
    await devtools.send('Fetch.continueRequest', { requestId, url: reply.from, headers, interceptResponse: true });
  }

  async function judge(forwarding: Forwarding, { requestId, responseStatusCode, responseHeaders = [] }: Message) {
    forwarded.delete(requestId);
    const headers = responseHeaders.map(({ name, value }: Message) => [name.toLowerCase(), value]);
    // An answer without a status means that nobody answered.
    const reply = responseStatusCode
      ? forwarding.judge(responseStatusCode, Object.fromEntries(headers))
      : { status: 503 };
    if (reply) await fulfill(requestId, reply);
    else await devtools.send('Fetch.continueResponse', { requestId });
  }

  async function fulfill(requestId: string, { status = 200, headers = {}, body = '' }: AppReply): Promise<void> {
    await devtools.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: listed(headers),
      body: Buffer.from(body).toString('base64'),
    });
  }

  async function reactTo(request: AppRequest): Promise<AppReply | Forwarding> {
    try {
      return await options.serve(request);
    } catch (error) {
      console.error(error);
      return { status: 500 };
    }
  }

  return devtools.send('Fetch.enable', { patterns });
}

const listed = (headers: Readonly<Record<string, string>>) =>
  Object.entries(headers).map(([name, value]) => ({ name, value }));

const bytesOf = (entries: readonly { bytes?: string }[]) =>
  Buffer.concat(entries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')));
