// Fetches what the operators tell, tells them what goes wrong here, and starts anew when somebody else is here.

import type { Surface } from '../../../shared/support/help.ts';
import {
  type ErrorCode,
  isErrorCode,
  type OperatorClientInfo,
  type OperatorPollReply,
  safeLink,
} from '../../../shared/support/service-messages.ts';
import { type Language, languageOf } from '../../../shared/texts/language.ts';
import { locale } from '../../texts.ts';
import { createActions } from './actions.ts';
import { type AskServer, askFromWebsite, askThrough, statusOf } from './ask-server.ts';
import { confirmedInApp, confirmedOnWebsite } from './confirmed.ts';
import { type ClientState, type ControllerOptions, isVisible, type MessageBridge, randomId } from './host.ts';
import { createNotices } from './notices.ts';
import { createReceipts } from './receipts.ts';
import { createReportedErrors } from './reported-errors.ts';
import { createRules } from './rules.ts';

/** The pauses between two questions, and how far a clock may be wrong, in seconds. */
const SHORTEST = 10;
const LONGEST = 120;
const HIDDEN = 60;
const UNKNOWN = 15;
const CLOCK_TOLERANCE = 60;
const SLOW = 8000;

const SCOPE = /^[0-9a-f]{64}$/;
const VERSION = /^(?:0|[1-9]\d{0,4})(?:\.(?:0|[1-9]\d{0,4})){2}$/;
const OVER = ['current', 'complete', 'available', 'ready'];

const identityOf = ({ account, anonymous }: ClientState) => `${account?.id ?? ''}|${anonymous}`;
const pause = (seconds = SHORTEST) => Math.min(Math.max(seconds || SHORTEST, SHORTEST), LONGEST);

export interface MessageController {
  start(): void;
  stop(): void;
  /** True once the server has answered. */
  pollNow(): Promise<boolean>;
  /** True when the error is new. */
  report(code: string): boolean;
  resolve(code: string): void;
  state(): {
    readonly surface: Surface;
    readonly language: Language;
    readonly queued: number;
    readonly active: string | null;
    readonly protocol: 1;
    readonly busy: boolean;
  };
  readonly safeLink: typeof safeLink;
}

export function createController(options: ControllerOptions = {}): MessageController {
  const page = globalThis as { readonly Tivora?: MessageBridge };
  const { bridge = page.Tivora, now = Date.now, jitter = true, onlyLinks = false } = options;
  const language = options.language ?? (bridge ? locale() : (languageOf(document.documentElement.lang) ?? 'de'));
  const client = randomId();
  const ended = new AbortController();
  const errors = createReportedErrors();
  const rules = createRules({ now });
  let { state } = options;
  /** What began under an earlier generation has no effect any more. */
  let generation = 0;
  let scope: string | undefined;
  let slow = 0;
  let running: Promise<boolean> | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const surface = (): Surface => {
    if (options.surface) return options.surface;
    if (!bridge) return 'website';
    return state?.capabilities?.platform === 'web' ? 'webapp' : 'pcapp';
  };

  function aboutHere(): OperatorClientInfo {
    const { version = '', capabilities } = state ?? {};
    return {
      client,
      platform: surface(),
      version: VERSION.test(version) ? version : null,
      language,
      capabilities: {
        operatorMessages: 1,
        appRepair: capabilities?.appRepair === 1 ? 1 : 0,
        nativeWindows: capabilities?.nativeWindows === true,
        checkUpdate: bridge !== undefined && surface() !== 'website',
      },
    };
  }

  const website = askFromWebsite(options.fetch);
  const send = bridge ? askThrough(bridge) : website.ask;
  const ask: AskServer = (body) => send({ ...aboutHere(), ...body });
  const receipts = createReceipts(ask, () => generation);
  const notices = createNotices({
    actions: createActions({ ...options, bridge, language, client: () => state }),
    bridge,
    language,
    now,
    client: () => state,
    confirmed: bridge ? confirmedInApp(bridge, () => state) : confirmedOnWebsite(() => website.isGuest, now),
    tellsSystem: !onlyLinks,
    isResolved: errors.isResolved,
    cooldownOf: rules.cooldownOf,
    receipt(message, status) {
      if (!ended.signal.aborted) receipts.add(message, status);
    },
    shownLocally: rules.shown,
    generation: () => generation,
    isStopped: () => ended.signal.aborted,
  });

  /** Somebody else is here: what waits is none of their business. */
  function startAnew(): void {
    generation++;
    notices.redact();
    notices.forget();
    receipts.forget();
    errors.forget();
  }

  function report(code: string): boolean {
    if (ended.signal.aborted || !isErrorCode(code) || !errors.report(code)) return false;
    if (code === 'server-offline') {
      const message = rules.messageFor(code, surface(), language);
      if (message) notices.ingest([message]);
    } else void pollNow();
    return true;
  }

  function resolve(code: string): void {
    if (!isErrorCode(code)) return;
    errors.resolve(code);
    notices.drop(({ kind, errorCode }) => kind !== 'manual' && errorCode === code);
  }

  function takeState(next: ClientState | undefined): void {
    if (!next || ended.signal.aborted) return;
    const isOther = state !== undefined && identityOf(state) !== identityOf(next);
    state = next;
    if (isOther) {
      startAnew();
      rules.forget();
    }
    notices.forgetConfirmed();
    const { status = 'idle', code = '', phase } = next.update ?? {};
    if (status === 'error') {
      if (/INTEGRITY|SIGNATURE|HASH/.test(code)) report('update-integrity');
      // Without a connection, looking for updates fails as well: that is no failed update.
      else if (phase === 'handoff-failed') report('update-failed');
    } else if (OVER.includes(status)) {
      for (const update of ['update-failed', 'update-integrity'] satisfies ErrorCode[]) resolve(update);
    }
  }

  function schedule(seconds: number): void {
    clearTimeout(timer);
    if (ended.signal.aborted) return;
    const wait = isVisible() ? seconds : Math.max(seconds, HIDDEN);
    timer = setTimeout(pollNow, wait * 1000 + (jitter ? Math.random() * 1000 : 0));
  }

  function take(reply: OperatorPollReply, took: number): void {
    if (SCOPE.test(reply.scope)) {
      if (scope !== undefined && scope !== reply.scope) startAnew();
      ({ scope } = reply);
    }
    resolve('server-offline');
    if (reply.enabled !== true) {
      rules.forget();
      notices.drop();
      return;
    }
    rules.take(reply);
    const revoked = Array.isArray(reply.revoked) ? reply.revoked : [];
    notices.revoke(({ id }) => revoked.includes(id));
    const { messages } = reply;
    // What waited here may have been confirmed on another device.
    if (Array.isArray(messages)) {
      notices.drop(({ kind, id }) => kind !== 'local' && !messages.some((each) => each.id === id));
    }
    notices.ingest(messages, aheadOf(reply.serverTime));
    slow = took > SLOW ? slow + 1 : 0;
    if (slow === 0) resolve('server-slow');
    else if (slow === 2) report('server-slow');
  }

  /** By how many seconds the clock here is wrong: it alone would call a new message an old one, and hide it. */
  function aheadOf(serverTime: number): number {
    const ahead = Math.round(now() / 1000 - serverTime);
    return Math.abs(ahead) > CLOCK_TOLERANCE ? ahead : 0;
  }

  async function poll(): Promise<boolean> {
    const began = performance.now();
    let startGeneration = generation;
    try {
      if (bridge && !state) {
        const first = (await bridge.call('state')) as ClientState | undefined;
        // A push may have overtaken the answer.
        if (!state) takeState(first);
        if (ended.signal.aborted) return false;
        startGeneration = generation;
      }
      const events = errors.waiting();
      const settingsRevision = rules.revision;
      const question = { action: 'operator-message-poll', settingsRevision, events, resolved: errors.over() };
      const reply = (await ask(question)) as unknown as OperatorPollReply;
      if (startGeneration !== generation) return false;
      errors.delivered(events);
      take(reply, performance.now() - began);
      void receipts.flush();
      schedule(pause(reply.pollSeconds));
      return startGeneration === generation;
    } catch (error) {
      if (startGeneration !== generation) return false;
      const status = statusOf(error);
      if (status === undefined || status >= 500) report('server-offline');
      schedule(rules.pollSeconds === undefined ? UNKNOWN : pause(rules.pollSeconds));
      return false;
    } finally {
      running = undefined;
      if (startGeneration !== generation) schedule(0);
    }
  }

  function pollNow(): Promise<boolean> {
    if (ended.signal.aborted) return Promise.resolve(false);
    // The question begins a moment later: nothing in it may ask for the next one before this one is known.
    running ??= Promise.resolve().then(poll);
    return running;
  }

  function look(): void {
    if (!isVisible()) return;
    notices.showNext();
    void pollNow();
  }

  return {
    start() {
      const { signal } = ended;
      if (signal.aborted) return;
      // A notice that is on the screen at the end can still be confirmed.
      for (const press of ['pointerdown', 'click'] as const) window.addEventListener(press, notices.block, true);
      document.addEventListener('visibilitychange', look, { signal });
      window.addEventListener('focus', look, { signal });
      window.addEventListener('online', () => void pollNow(), { signal });
      const ends = [bridge?.onState?.(takeState), bridge?.onOperatorFocus?.(look)];
      signal.addEventListener('abort', () => {
        for (const end of ends) end?.();
      });
      void pollNow();
    },
    stop() {
      ended.abort();
      generation++;
      clearTimeout(timer);
      notices.drop();
      receipts.forget();
    },
    pollNow,
    report,
    resolve,
    state: () => ({
      surface: surface(),
      language,
      queued: notices.queued(),
      active: notices.active(),
      protocol: 1,
      busy: running !== undefined,
    }),
    safeLink,
  };
}
