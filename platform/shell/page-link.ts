// The shell's end of the bridge to one page: who calls, what is answered, what is sent.
import { isRecord } from '../../app/shared/is-record.ts';
import type { DevTools, Message } from './devtools-pipe.ts';
import type { FromPage } from './preload.ts';

export interface PageCall {
  readonly channel: string;
  readonly value: unknown;
  readonly mainFrame: boolean;
  readonly url: string;
}

interface Document {
  readonly id: string;
  readonly frame: string;
  /** The text that each channel carried last. */
  readonly sent: Map<string, string>;
  /** The value that each channel was brought up to. */
  readonly known: Map<string, unknown>;
  /** Channels whose last news the page still works on, and what brings it up to date after that. */
  readonly busy: Map<string, { next?: () => void }>;
  /** Bytes that came ahead of the call they belong to, by their number. */
  readonly bytes: Map<number, Buffer[]>;
  greeted: boolean;
}

export interface PageLink {
  created(context: Message): void;
  gone(context: number): void;
  /** The page goes to another document. */
  cleared(): void;
  heard(payload: string, context: number): void;
  /** Gives whether a document was there to hear it. */
  send(channel: string, payload: unknown): boolean;
  update<Value>(channel: string, next: Value, news: (before: Value | undefined) => string | undefined): void;
  /** Tells the page that its window was hidden, or is shown again. */
  away(now: boolean): void;
}

export function createPageLink(
  devtools: DevTools,
  session: string,
  page: {
    readonly binding: string;
    readonly mainFrame: string;
    urlOf(frame: string): string;
    answer(call: PageCall): unknown;
    onWindowChange(focused: boolean): void;
    onHello(): void;
  },
): PageLink {
  const documents = new Map<number, Document>();
  let away = false;
  const main = () => [...documents.values()].find(({ frame, greeted }) => frame === page.mainFrame && greeted);

  /** Runs the expression in exactly that document: when it is gone, nobody else hears it. */
  const evaluate = (document: Document, expression: string) =>
    devtools
      .send('Runtime.evaluate', { expression, uniqueContextId: document.id, userGesture: false }, session)
      .catch(() => {});
  const tell = (document: Document, call: string, ...values: unknown[]) =>
    evaluate(document, `${page.binding}Hear.${call}(${values.map((value) => JSON.stringify(value)).join()})`);

  async function answer(document: Document, id: number, call: PageCall): Promise<void> {
    const reply = (...values: unknown[]) => {
      // What a call has changed is there when its answer comes.
      for (const { next } of document.busy.values()) next?.();
      void tell(document, 'reply', id, ...values);
    };
    try {
      const value = await page.answer(call);
      reply(true, ...(value === undefined ? [] : [value]));
    } catch (error) {
      reply(false, error instanceof Error ? error.message : String(error));
    }
  }

  return {
    created({ id, uniqueId, auxData }) {
      if (auxData?.isDefault)
        documents.set(id, {
          id: uniqueId,
          frame: auxData.frameId,
          sent: new Map(),
          known: new Map(),
          busy: new Map(),
          bytes: new Map(),
          greeted: false,
        });
    },
    gone: (context) => void documents.delete(context),
    cleared: () => documents.clear(),

    heard(payload, context) {
      const document = documents.get(context);
      if (!document) return;
      const message = understand(payload, document.bytes);
      const mainFrame = document.frame === page.mainFrame;
      switch (message?.kind) {
        case 'hello':
          document.greeted = true;
          if (mainFrame) page.onHello();
          if (mainFrame && away) void tell(document, 'away', away);
          break;
        case 'window':
          if (mainFrame) page.onWindowChange(message.focused);
          break;
        case 'bytes': {
          const { id, of, text } = message;
          const pieces = document.bytes.get(of) ?? [];
          pieces.push(Buffer.from(text, 'base64'));
          document.bytes.set(of, pieces);
          void tell(document, 'reply', id, true);
          break;
        }
        case 'call': {
          const { id, channel, value } = message;
          void answer(document, id, { channel, value, mainFrame, url: page.urlOf(document.frame) });
        }
      }
    },

    send(channel, payload) {
      const document = main();
      if (!document) return false;
      const text = payload === undefined ? '' : JSON.stringify(payload);
      if (document.sent.get(channel) === text) void tell(document, 'again', channel);
      else void tell(document, 'event', channel, text);
      document.sent.set(channel, text);
      return true;
    },

    update<Value>(channel: string, newValue: Value, news: (before: Value | undefined) => string | undefined) {
      const document = main();
      if (!document) return;
      const bring = () => {
        const text = news(document.known.get(channel) as Value | undefined);
        document.known.set(channel, newValue);
        const delivery: { next?: () => void } = {};
        document.busy.set(channel, delivery);
        const heard = text === undefined ? tell(document, 'again', channel) : tell(document, 'event', channel, text);
        void heard.then(() => {
          if (document.busy.get(channel) !== delivery) return;
          document.busy.delete(channel);
          delivery.next?.();
        });
      };
      // A page that is slower than its news gets only the latest, or it would fall further and further behind.
      const running = document.busy.get(channel);
      if (running) running.next = bring;
      else bring();
    },

    away(now) {
      if (now === away) return;
      away = now;
      const document = main();
      if (document) void tell(document, 'away', now);
    },
  };
}

/** A page's scripts can bend what its end of the bridge says. What makes no sense is not heard. */
function understand(payload: string, bytes: Document['bytes']): FromPage | undefined {
  /** Puts the bytes that came ahead back into the value. */
  const inPlace = (_: string, part: unknown) => {
    const number = isRecord(part) ? (part.$bytes as number) : undefined;
    const pieces = number === undefined ? undefined : bytes.get(number);
    if (number === undefined || !pieces) return part;
    bytes.delete(number);
    return Buffer.concat(pieces);
  };
  let message: unknown;
  try {
    message = JSON.parse(payload, bytes.size > 0 ? inPlace : undefined);
  } catch {
    return undefined;
  }
  if (!isRecord(message)) return undefined;
  const { kind, id, of, text, channel, value, focused } = message;
  if (kind === 'hello') return { kind };
  if (kind === 'window' && typeof focused === 'boolean') return { kind, focused };
  if (typeof id !== 'number') return undefined;
  if (kind === 'bytes' && typeof of === 'number' && typeof text === 'string') return { kind, id, of, text };
  if (kind === 'call' && typeof channel === 'string') return { kind, id, channel, value };
  return undefined;
}
