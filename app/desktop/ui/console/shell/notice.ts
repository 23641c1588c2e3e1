// The status line above each page: what went wrong, and which request takes long.
import { failureText } from '../../../../page/kit/failure.ts';

export interface NoticeContent {
  readonly text: string;
  /** The failure that the text tells of. */
  readonly error?: unknown;
  /** The number of the request that takes so long. */
  readonly call?: number;
}

export interface Notice {
  readonly shown: NoticeContent | undefined;
  say(text: string): void;
  fail(error: unknown): void;
  slow(call: number, seconds: number): void;
  /** Hides the message that this request takes long, and no other. */
  ended(call: number): void;
  hide(): void;
}

export function createNotice(redraw: () => void): Notice {
  let current: NoticeContent | undefined;
  const show = (next: NoticeContent | undefined) => {
    if (!next && !current) return;
    current = next;
    redraw();
  };
  return {
    get shown() {
      return current;
    },
    say: (text) => show({ text }),
    fail: (error) => show({ text: failureText(error, 'Die Anfrage konnte nicht abgeschlossen werden.'), error }),
    slow: (call, seconds) =>
      show({
        text: `Die Verwaltungsanfrage dauert länger als ${seconds} Sekunden. Sie läuft weiter; eine weitere gleichartige Abfrage wird noch nicht gestartet.`,
        call,
      }),
    ended: (call) => current?.call === call && show(undefined),
    hide: () => show(undefined),
  };
}
