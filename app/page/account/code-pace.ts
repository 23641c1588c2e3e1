// What a mailed code does by itself: it goes once it is whole, and lets another one be asked for after a while.
import { isCode } from '../../shared/account/account-limits.ts';
import { stopwatch } from '../kit/stopwatch.ts';

/** How many milliseconds pass after the last digit: nobody is surprised by a form that goes before they look up. */
const MOMENT = 180;
const SECOND = 1000;

export interface WholeCode {
  /** Something was typed. */
  typed(): void;
  /** Another code is on its way: the last refusal doesn't count for it. */
  renew(): void;
  stop(): void;
}

/** Sends the form once its code is whole. A code that was refused goes again only by hand. */
export function sendWhenWhole(field: () => HTMLInputElement | null, mayGo: () => boolean): WholeCode {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let sentCode = '';
  const whole = () => {
    const code = field()?.value;
    return mayGo() && isCode(code) && code !== sentCode ? code : '';
  };
  return {
    typed() {
      clearTimeout(timer);
      const code = whole();
      if (!code) return;
      timer = setTimeout(() => {
        if (whole() !== code) return;
        sentCode = code;
        field()?.form?.requestSubmit();
      }, MOMENT);
    },
    renew: () => (sentCode = ''),
    stop: () => clearTimeout(timer),
  };
}

export interface Countdown {
  /** How many seconds are left. */
  readonly left: number;
  start(seconds: number): void;
  stop(): void;
}

export function createCountdown(redraw: () => void): Countdown {
  let length = 0;
  let elapsed = stopwatch();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const secondsLeft = () => Math.max(0, Math.ceil(length - elapsed() / SECOND));
  function tick(): void {
    redraw();
    if (secondsLeft()) timer = setTimeout(tick, SECOND);
  }
  return {
    get left() {
      return secondsLeft();
    },
    start(seconds) {
      clearTimeout(timer);
      length = seconds;
      elapsed = stopwatch();
      tick();
    },
    stop: () => clearTimeout(timer),
  };
}
