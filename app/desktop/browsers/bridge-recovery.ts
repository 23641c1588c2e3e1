// Keeps one browser bridge running for as long as the app does.
//
//   start ──▶ running ──fault──▶ closing ──▶ waiting ──▶ start …   until the delays are used up
//                                   └─ it won't close: blocked, for it still holds the port
//
// Only a start from outside (the app's own, a waking machine, a repair) begins with fresh delays. A success does not:
// a bridge that dies again and again would else be restarted forever.
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { Bridge, BridgeOptions } from './bridge.ts';

export interface BridgeRecoveryState {
  readonly ready: boolean;
  readonly enabled: boolean;
  readonly starting: boolean;
  readonly closing: boolean;
  /** A bridge that failed to close keeps every other from starting. */
  readonly closeBlocked: boolean;
  readonly retryScheduled: boolean;
  readonly attempts: number;
  readonly exhausted: boolean;
  /** Empty after a start that worked. */
  readonly errorCode: string;
}

export interface BridgeRecoveryOptions {
  createBridge(options: BridgeOptions): Promise<Bridge>;
  readonly options: BridgeOptions;
  onBridge(bridge: Bridge | undefined): void;
  onState(state: BridgeRecoveryState): void;
  canRun?(): boolean;
  readonly delays?: readonly number[];
}

export interface BridgeRecovery {
  /** Makes sure that a bridge runs, with fresh delays. */
  ensure(): Promise<BridgeRecoveryState>;
  setEnabled(enabled: boolean): Promise<BridgeRecoveryState>;
  /** Stops the bridge for good. */
  stop(): Promise<BridgeRecoveryState>;
  state(): BridgeRecoveryState;
}

const CLOSED = 'BRIDGE_CLOSED';

const codeOf = (error: unknown): string => {
  const { code } = (error ?? {}) as { code?: unknown };
  return typeof code === 'string' && /^[A-Z][A-Z0-9_]{1,40}$/.test(code) ? code : 'BRIDGE_UNAVAILABLE';
};

export function createBridgeRecovery(parts: BridgeRecoveryOptions, clock: Timers = timers): BridgeRecovery {
  const { createBridge, options, onBridge, onState, canRun = () => true, delays = [1000, 5000, 15_000] } = parts;
  const isValidDelay = (delay: number) => Number.isSafeInteger(delay) && delay >= 1 && delay <= 60_000;
  if (delays.length < 1 || delays.length > 5 || !delays.every(isValidDelay)) throw new Error('BRIDGE_RECOVERY_OPTIONS');

  let enabled = true;
  let stopped = false;
  let current: Bridge | undefined;
  let unclosedBridge: Bridge | undefined;
  let starting: Promise<void> | undefined;
  let closing: Promise<void> | undefined;
  let cancelRetry: (() => void) | undefined;
  let attempts = 0;
  /** Grows with every change of mind: what began before that comes too late. */
  let epoch = 0;
  let errorCode = '';

  const mayRun = () => enabled && !stopped && canRun();
  const dropRetry = () => {
    cancelRetry?.();
    cancelRetry = undefined;
  };

  function state(): BridgeRecoveryState {
    const ready = current?.isListening() === true;
    const busy = starting !== undefined || closing !== undefined;
    return {
      ready,
      enabled: enabled && !stopped,
      starting: starting !== undefined,
      closing: closing !== undefined,
      closeBlocked: unclosedBridge !== undefined,
      retryScheduled: cancelRetry !== undefined,
      attempts,
      exhausted: !ready && !busy && attempts > delays.length,
      errorCode,
    };
  }
  function report(): BridgeRecoveryState {
    const now = state();
    onState(now);
    return now;
  }

  async function close(bridge: Bridge): Promise<void> {
    try {
      await bridge.close();
      if (!bridge.isListening()) return;
    } catch {
      // A bridge that fails to close may still hold the port.
    }
    unclosedBridge = bridge;
    errorCode = 'BRIDGE_CLOSE_FAILED';
  }

  async function retire(bridge: Bridge): Promise<void> {
    epoch++;
    dropRetry();
    current = undefined;
    onBridge(undefined);
    closing = close(bridge);
    report();
    await closing;
    closing = undefined;
  }

  async function fault(bridge: Bridge, code: string): Promise<void> {
    if (bridge !== current || !mayRun()) return;
    errorCode = code;
    await retire(bridge);
    retryLater();
  }

  function retryLater(): void {
    if (mayRun() && !current && !starting && !closing && !unclosedBridge && !cancelRetry) {
      const delay = delays[attempts - 1];
      if (delay !== undefined) {
        cancelRetry = clock.after(delay, () => {
          cancelRetry = undefined;
          void run();
        });
      }
    }
    report();
  }

  async function attempt(): Promise<void> {
    const startEpoch = epoch;
    let bridge: Bridge | undefined;
    let early: string | undefined;
    const failed = (code: string) => {
      if (bridge) void fault(bridge, code);
      else early ??= code;
    };
    attempts++;
    try {
      const created = await createBridge({
        ...options,
        onFault: (error) => failed(codeOf(error)),
        onClosed: () => failed(CLOSED),
      });
      if (!created.isListening()) early ??= CLOSED;
      if (early !== undefined || startEpoch !== epoch || !mayRun()) {
        if (early !== undefined) errorCode = early;
        await close(created);
      } else {
        errorCode = '';
        bridge = created;
        current = created;
        onBridge(created);
      }
    } catch (error) {
      errorCode = codeOf(error);
    }
  }

  async function run(): Promise<BridgeRecoveryState> {
    if (!mayRun()) return report();
    if (unclosedBridge?.isListening()) return report();
    unclosedBridge = undefined;
    if (current?.isListening()) return state();
    if (current) {
      errorCode = CLOSED;
      await retire(current);
    }
    await closing;
    if (!mayRun() || unclosedBridge) return report();
    if (!starting) {
      dropRetry();
      starting = attempt().finally(() => {
        starting = undefined;
        retryLater();
      });
      report();
    }
    await starting;
    return state();
  }

  async function end(): Promise<BridgeRecoveryState> {
    epoch++;
    dropRetry();
    if (current) await retire(current);
    await closing;
    await starting;
    return report();
  }

  function ensure(): Promise<BridgeRecoveryState> {
    // A start that is under way is the first of the new series.
    if (mayRun() && !current?.isListening()) attempts = starting === undefined ? 0 : 1;
    return run();
  }

  return {
    ensure,
    async setEnabled(value) {
      enabled = value;
      attempts = 0;
      return value ? ensure() : end();
    },
    async stop() {
      if (stopped) return state();
      stopped = true;
      return end();
    },
    state,
  };
}

/** What the user reads about it. */
export function bridgeError({ ready, errorCode, closeBlocked, exhausted }: BridgeRecoveryState): string {
  if (ready || !errorCode) return '';
  if (closeBlocked) {
    return 'Die lokale Browser-Verbindung konnte nicht sicher geschlossen werden. Bitte Tivora normal neu öffnen.';
  }
  return exhausted
    ? 'Die lokale Browser-Verbindung konnte nicht geöffnet werden. App prüfen/reparieren kann erneut versuchen.'
    : 'Die lokale Browser-Verbindung wird erneut hergestellt.';
}
