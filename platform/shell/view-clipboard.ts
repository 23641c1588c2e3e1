// The clipboard of the website's browser, which is its own: an empty page reads and fills it. So websites copy and paste
// as in any browser, in each frame and field, and their own scripts notice nothing. That page lives apart from all
// websites, as in another profile, so none of them can ever get its right to read the clipboard.
import type { DevTools } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';

/** Nobody is asked for it, and no name server either. Pages without a safe address have no clipboard. */
const ORIGIN = 'https://clipboard.tivora.invalid';

const SCRIPT = `{
  const { clipboard } = navigator;
  const plain = (text) => text.replaceAll('\\r\\n', '\\n');
  const read = () => clipboard.readText().then(plain, () => '');
  let seen;
  let own;
  let copiedAt = -Infinity;
  const look = async () => {
    seen = await read();
    if (seen && seen !== own) {
      copiedAt = performance.now();
      copied(seen);
    }
    own = undefined;
  };
  clipboard.addEventListener('clipboardchange', look);
  globalThis.hold = async (text) => {
    const now = await read();
    // What the website has copied a moment ago is newer, and may still be on its way to its reader.
    if (now !== seen || performance.now() - copiedAt < 1000) return;
    // The website's own text keeps its looks there.
    if (now === plain(text)) return;
    own = seen = plain(text);
    await clipboard.writeText(text);
  };
  // The click that has made this page necessary may have copied something.
  look();
}`;

export interface Clipboard {
  /** Call it before a website can copy something. */
  watch(): void;
  /** Gives true when the text is there to be pasted. */
  hold(text: string): Promise<boolean>;
}

export function createClipboard(devtools: DevTools, copied: (text: string) => Promise<void>): Clipboard {
  let opened: Promise<Command> | undefined;

  async function open(): Promise<Command> {
    const { targetId } = await devtools.send('Target.createTarget', { url: 'about:blank', hidden: true });
    const { sessionId } = await devtools.send('Target.attachToTarget', { targetId, flatten: true });
    const page: Command = (method, params) => devtools.send(method, params, sessionId);
    devtools.on('Fetch.requestPaused', ({ requestId }, session) => {
      if (session === sessionId) page('Fetch.fulfillRequest', { requestId, responseCode: 200 }).catch(() => {});
    });
    devtools.on('Runtime.bindingCalled', ({ payload }, session) => {
      if (session === sessionId) copied(payload).catch(() => {});
    });
    await Promise.all([
      devtools.send('Browser.grantPermissions', {
        permissions: ['clipboardReadWrite', 'clipboardSanitizedWrite'],
        origin: ORIGIN,
      }),
      page('Emulation.setFocusEmulationEnabled', { enabled: true }),
      page('Runtime.enable'),
      page('Runtime.addBinding', { name: 'copied' }),
      page('Fetch.enable'),
      page('Page.navigate', { url: ORIGIN }),
    ]);
    await page('Runtime.evaluate', { expression: SCRIPT, awaitPromise: true });
    return page;
  }
  function ready(): Promise<Command> {
    opened ??= open();
    return opened;
  }

  return {
    watch: () => void ready().catch(() => {}),
    async hold(text) {
      const page = await ready();
      const { exceptionDetails } = await page('Runtime.evaluate', {
        expression: `hold(${JSON.stringify(text)})`,
        awaitPromise: true,
      });
      return !exceptionDetails;
    },
  };
}
