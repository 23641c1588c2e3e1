// What people tell the makers: the facts about this device, a picture that they choose, and the way to the server.
// Nothing of it is stored here.
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { type Fetch, HttpError, type HttpReply, jsonOf, succeeded } from '../../../platform/network/client.ts';
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { Machine } from '../../../platform/system/machine.ts';
import { serverEndpoint } from '../../shared/addresses/server-endpoint.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { HEAD_BYTES, mediaTypeOf } from '../../shared/layers/media-type.ts';
import { MOST_PIXELS } from '../../shared/layers/picture-limits.ts';
import { isSendable, SCREENSHOT_BYTES, SCREENSHOT_SIDE, type SendableFeedback } from '../../shared/support/feedback.ts';
import { diagnostics } from '../../shared/support/feedback-diagnostics.ts';
import { refusalIn, UserError } from '../../shared/user-error.ts';
import { answer, type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';

const PICTURES = ['png', 'jpg', 'jpeg', 'webp'];
const PICTURE_BYTES = 10_485_760;
const TIMEOUT = 30_000;
const REPLY_LIMIT = 8192;
const SERVER_ERROR = 500;

export interface FeedbackParts extends Machine {
  readonly config: { readonly serverUrl: string };
  readonly fetch: Fetch;
  readonly version: string;
  readonly designVersion: string;
  readonly platform: string;
  /** Name and version of what draws the pages, such as "Chrome/140.0.1". */
  engine(): string;
  /** The window that asks, or the main one. */
  windowOf(key: WindowKey): Pick<ShellWindow, 'chooseFile' | 'toPng'> | undefined;
}

type Names = 'feedback-diagnostics' | 'feedback-screenshot' | 'feedback-readers' | 'send-feedback';

export function installFeedback(parts: FeedbackParts): HandlersOf<Names> {
  const { architecture, config, designVersion, osVersion, platform, version, windowOf } = parts;
  /** Each window sends the picture that it shows. */
  const screenshots = new Map<WindowKey, Uint8Array>();
  let sending = false;

  function address(): string {
    const url = serverEndpoint(config.serverUrl, 'feedback.php');
    if (!url) throw new UserError('Feedback benötigt eine HTTPS-Verbindung.');
    return url;
  }

  async function choose(key: WindowKey) {
    const window = windowOf(key);
    const path = await window?.chooseFile(PICTURES);
    if (!window || path === undefined) return { ok: true as const, canceled: true as const };
    const png = await screenshotFrom(path, window);
    screenshots.set(key, png);
    return { ok: true as const, preview: `data:image/png;base64,${Buffer.from(png).toString('base64')}` };
  }

  async function send(report: unknown, key: WindowKey) {
    if (sending) throw new UserError('Dein Feedback wird gerade gesendet.');
    if (!isRecord(report) || !isSendable(report)) {
      throw new UserError('Bitte Bereich, Kommentar und gegebenenfalls E-Mail-Adresse prüfen.');
    }
    const url = address();
    const screenshot = screenshots.get(key);
    sending = true;
    try {
      const form = new Response(formOf(report, version, screenshot));
      const reply = await parts.fetch({
        url,
        method: 'POST',
        headers: { 'Content-Type': form.headers.get('content-type') ?? '' },
        body: await form.bytes(),
        timeout: TIMEOUT,
        limit: REPLY_LIMIT,
      });
      const ticket = ticketIn(reply);
      screenshots.delete(key);
      return { ok: true as const, ticket };
    } catch (error) {
      throw error instanceof HttpError ? inWords(error) : error;
    } finally {
      sending = false;
    }
  }

  async function readers() {
    const asked = parts.fetch({ url: address(), timeout: TIMEOUT, limit: REPLY_LIMIT });
    const reply = await asked.catch((error) => Promise.reject(error instanceof HttpError ? inWords(error) : error));
    // A server that fails now may be back by the time that the feedback is written, and know a reader.
    if (reply.status >= SERVER_ERROR) throw new UserError(UNREACHABLE);
    const said = jsonOf(reply);
    return { ok: true as const, readOutside: isRecord(said) && said.readOutside === true };
  }

  return {
    'feedback-readers': { check: nothing, run: () => answer(readers) },
    'feedback-diagnostics': {
      check: nothing,
      run() {
        const [browser, browserVersion] = parts.engine().split('/');
        const app = { client: 'PC-App', appVersion: version, designVersion };
        const facts = { ...app, os: platform, osVersion, architecture, browser, browserVersion };
        return { ok: true, diagnostics: diagnostics(facts) };
      },
    },
    'feedback-screenshot': unchecked((value, key) => {
      if (!isRecord(value) || value.clear !== true) return answer(() => choose(key));
      screenshots.delete(key);
      return { ok: true };
    }),
    'send-feedback': unchecked((report, key) => answer(() => send(report, key))),
  };
}

function pictureAt(path: string): Uint8Array {
  try {
    return readRegularFile(path, PICTURE_BYTES);
  } catch (cause) {
    throw new UserError('Bitte ein Bild bis 10 MB auswählen.', { cause });
  }
}

/** Draws the picture anew, so that nothing goes along that a camera or a phone wrote into the file. */
async function screenshotFrom(path: string, window: Pick<ShellWindow, 'toPng'>): Promise<Uint8Array> {
  const picture = pictureAt(path);
  const type = mediaTypeOf(picture.subarray(0, HEAD_BYTES));
  const limits = { longest: SCREENSHOT_SIDE, pixels: MOST_PIXELS, bytes: SCREENSHOT_BYTES };
  const png = type?.startsWith('image/') ? await window.toPng(picture, { type, ...limits }) : undefined;
  if (!png) throw new UserError('Dieses Bild konnte nicht geöffnet werden.');
  if (png.length > SCREENSHOT_BYTES) {
    throw new UserError('Das Bild ist zu groß. Bitte einen kleineren Ausschnitt auswählen.');
  }
  return png;
}

function formOf(report: SendableFeedback, version: string, screenshot: Uint8Array | undefined): FormData {
  const sign = (value: unknown) => (value === true ? '1' : '0');
  const form = new FormData();
  form.set('category', report.category);
  form.set('text', report.text.trim());
  form.set('email', report.email.trim());
  form.set('version', version);
  form.set('requestId', String(report.requestId ?? ''));
  form.set('receipt', sign(report.receipt));
  form.set('diagnostics', JSON.stringify(diagnostics(report.diagnostics)));
  form.set('diagnosticsConsent', sign(report.diagnosticsConsent));
  if (screenshot) form.set('screenshot', new File([Buffer.from(screenshot)], 'screenshot.png', { type: 'image/png' }));
  return form;
}

function ticketIn(reply: HttpReply): string {
  const said = jsonOf(reply);
  if (!isRecord(said)) throw new UserError(UNREACHABLE);
  if (!succeeded(reply) || said.ok !== true) {
    throw UserError.of(refusalIn(said.error) ?? 'Das Feedback konnte nicht gesendet werden.');
  }
  const { ticket } = said;
  if (typeof ticket === 'string' && /^[0-9a-f]{24}$/.test(ticket)) return ticket;
  throw new UserError('Die Bestätigung konnte nicht gelesen werden.');
}

const UNREACHABLE = 'Feedback ist gerade nicht erreichbar. Bitte später erneut senden.';

const inWords = (cause: HttpError): UserError =>
  cause.problem === 'too-big'
    ? new UserError('Die Rückmeldung konnte nicht gelesen werden. Bitte später erneut versuchen.', { cause })
    : new UserError(UNREACHABLE, { cause });
