// Answers what the pages ask for. Nothing of it opens a port.
import type { DevTools, Message } from './devtools-pipe.ts';
import type { AppReply, AppRequest, ShellWindow } from './shell.ts';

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
    serve(request: AppRequest): AppReply | Promise<AppReply>;
  },
): Promise<unknown> {
  devtools.on('Fetch.requestPaused', (params) => void answer(params).catch(() => {}));
  const patterns = [
    ...options.origins.map((origin) => ({ urlPattern: `${origin}/*` })),
    { urlPattern: '*', resourceType: 'Document' },
  ];

  async function answer({ requestId, request, frameId, resourceType }: Message): Promise<void> {
    const refuse = () => devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    if (options.refuses(frameId)) return void (await refuse());
    const url = new URL(request.url);
    if (resourceType === 'Document') await options.prepared(url.href);
    const shown = options.windowOf(frameId);
    if (!options.origins.includes(url.origin)) {
      // Foreign addresses open in the user's browser, never in our windows. Frames are the page's own affair.
      if (!shown) return void (await devtools.send('Fetch.continueRequest', { requestId }));
      shown.opens(url.href);
      return void (await refuse());
    }
    const reply = await reactTo({
      url,
      method: request.method,
      headers: request.headers,
      ...(request.postDataEntries ? { body: bodyOf(request.postDataEntries) } : {}),
      ...(shown ? { window: shown.window } : {}),
      mainFrame: shown !== undefined,
      document: resourceType === 'Document',
    });
    const { status = 200, headers = {}, body = '' } = reply;
    await devtools.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: Buffer.from(body).toString('base64'),
    });
  }

  async function reactTo(request: AppRequest): Promise<AppReply> {
    try {
      return await options.serve(request);
    } catch {
      return { status: 500 };
    }
  }

  return devtools.send('Fetch.enable', { patterns });
}

const bodyOf = (entries: readonly { bytes?: string }[]) =>
  Buffer.concat(entries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')));
