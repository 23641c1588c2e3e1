// The messages that wait, and the one on the screen. The most urgent comes first, and only while somebody looks.

import { isConfirmed } from '../../../shared/support/confirmed-messages.ts';
import {
  type ErrorCode,
  MOST_MESSAGES,
  normalized,
  type OperatorMessage,
  type Receipt,
  SEVERITIES,
} from '../../../shared/support/service-messages.ts';
import type { Language } from '../../../shared/texts/language.ts';
import { drawNews } from '../../kit/blind-press.ts';
import type { Actions } from './actions.ts';
import type { Confirmed } from './confirmed.ts';
import { type ClientState, isVisible, type MessageBridge } from './host.ts';
import { type Notice, openNotice } from './notice.ts';
import { followTyping } from './typing.ts';

export interface NoticesParts {
  readonly actions: Actions;
  readonly bridge: MessageBridge | undefined;
  readonly language: Language;
  now(): number;
  client(): ClientState | undefined;
  readonly confirmed: Confirmed;
  /** The system tells of messages that are critical. */
  readonly tellsSystem: boolean;
  isResolved(code: ErrorCode | undefined): boolean;
  cooldownOf(code: ErrorCode): number;
  /** Tells the server what became of a message. */
  receipt(message: string, status: Receipt): void;
  shownLocally(code: ErrorCode): void;
  /** Changes when somebody else is here. */
  generation(): number;
  isStopped(): boolean;
}

const urgentFirst = (one: OperatorMessage, other: OperatorMessage) =>
  SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity) || other.published - one.published;

export function createNotices(parts: NoticesParts) {
  const { actions, bridge, confirmed, language, now } = parts;
  const restToType = followTyping();
  const acknowledgedIds = new Set<string>();
  const systemNotifiedIds = new Set<string>();
  let queue: readonly OperatorMessage[] = [];
  let active: { readonly message: OperatorMessage; readonly notice: Notice; redacted?: true } | undefined;
  let restTimer: ReturnType<typeof setTimeout> | undefined;

  const isOver = (message: OperatorMessage) =>
    message.expires * 1000 <= now() || acknowledgedIds.has(message.id) || isConfirmed(message, confirmed.all());
  const receipt = ({ kind, id }: OperatorMessage, status: Receipt) => {
    if (kind !== 'local') parts.receipt(id, status);
  };

  /** Takes messages from a server. Their times become those of the clock here, which is so many seconds ahead. */
  function ingest(rows: unknown, ahead = 0): void {
    if (!Array.isArray(rows)) return;
    for (const row of rows.slice(0, MOST_MESSAGES)) {
      const known = normalized(row);
      const message = known && { ...known, published: known.published + ahead, expires: known.expires + ahead };
      if (!message || isOver(message) || active?.message.id === message.id) continue;
      if (queue.some(({ id }) => id === message.id)) continue;
      if (message.kind === 'automatic' && parts.isResolved(message.errorCode)) continue;
      queue = [...queue, message].sort(urgentFirst);
      tellSystem(message);
    }
    showNext();
  }

  function tellSystem({ id, severity }: OperatorMessage): void {
    const { nativeWindows } = parts.client()?.capabilities ?? {};
    if (isVisible() || severity !== 'critical' || !nativeWindows || !parts.tellsSystem || systemNotifiedIds.has(id))
      return;
    systemNotifiedIds.add(id);
    bridge?.call('operator-notice', { id, severity }).catch(() => {});
  }

  function showNext(): void {
    clearTimeout(restTimer);
    queue = queue.filter((message) => !isOver(message));
    const [message] = queue;
    if (!message || active || parts.isStopped() || !isVisible()) return;
    const rest = restToType();
    if (rest > 0) {
      restTimer = setTimeout(showNext, rest);
      return;
    }
    queue = queue.slice(1);
    const isSupported = actions.isSupported(message.action);
    drawNews(() => {
      const notice = openNotice(message, { language, isSupported, act: () => act(message), confirm });
      active = { message, notice };
    });
    if (message.kind !== 'local') receipt(message, 'shown');
    else if (message.errorCode) parts.shownLocally(message.errorCode);
  }

  async function act(message: OperatorMessage): Promise<string | undefined> {
    const startGeneration = parts.generation();
    receipt(message, 'action-clicked');
    const failed = await actions.run(message.action).then(
      () => undefined,
      (error: Error) => error.message,
    );
    if (startGeneration === parts.generation() && active?.message === message && !active.redacted) {
      receipt(message, failed === undefined ? 'action-succeeded' : 'action-failed');
    }
    return failed;
  }

  function close(): void {
    const notice = active?.notice;
    active = undefined;
    notice?.close();
    queueMicrotask(showNext);
  }

  function confirm(): void {
    if (!active) return;
    const { message, redacted } = active;
    if (!redacted) {
      acknowledgedIds.add(message.id);
      receipt(message, 'acknowledged');
      remember(message);
    }
    close();
  }

  function remember({ id, errorCode: code, published, expires }: OperatorMessage): void {
    const error = code && { code, until: published + parts.cooldownOf(code) };
    confirmed.add({ id, expires: Math.max(expires, error?.until ?? 0), ...(error && { error }) });
  }

  /** Takes back what doesn't hold any more, also from the screen. */
  function revoke(isGone: (message: OperatorMessage) => boolean): void {
    queue = queue.filter((message) => !isGone(message));
    if (active && !active.redacted && isGone(active.message)) close();
  }

  return {
    ingest,
    showNext,
    revoke,
    /** Takes back what was confirmed somewhere else. */
    forgetConfirmed: (): void => revoke((message) => isConfirmed(message, confirmed.all())),
    /** Drops what waits and is not needed any more; what is on the screen stays. */
    drop(isDropped: (message: OperatorMessage) => boolean = () => true): void {
      queue = queue.filter((message) => !isDropped(message));
    },
    redact(): void {
      if (!active) return;
      active.redacted = true;
      active.notice.redact();
    },
    forget(): void {
      queue = [];
      acknowledgedIds.clear();
      systemNotifiedIds.clear();
    },
    queued: (): number => queue.length,
    active: (): string | null => (active && !active.redacted ? active.message.id : null),
    /** Nothing beside the notice takes a press, but for what was opened above it. */
    block(event: MouseEvent): void {
      const element = active?.notice.element;
      const { target, clientX: x, clientY: y } = event;
      if (!element?.open || !(target instanceof Node)) return;
      const dialog = target instanceof Element ? target.closest('dialog:modal') : null;
      if (dialog && dialog !== element) return;
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const beside = target === element && (x < left || x > right || y < top || y > bottom);
      if (element.contains(target) && !beside) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
  };
}
