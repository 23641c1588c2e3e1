// Counts the minutes in which somebody really uses the app, and in which of its areas.
import { hearEverywhere } from '../../../page/kit/reachable-frames.ts';
import { MOST_RECORD_SECONDS, type UsageArea } from '../../../shared/usage/usage.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { usage } from './own-usage.ts';

const MINUTE = 60_000;
/** How long after their last press somebody still counts as reading. */
const READING = 120_000;

function areaOf(): UsageArea {
  const focused = document.activeElement;
  if (document.querySelector('dialog[open][data-people]')) return 'profile';
  if (focused instanceof HTMLIFrameElement) return 'layer';
  if (focused?.closest('[data-pane=inbox], #personal-chats')) return 'private-chat';
  return focused?.closest('[data-pane=websites]') ? 'website-chat' : 'navigation';
}

/** One window tells of the months: several would count each person several times. */
export function followUsage(tellsMonths: boolean): void {
  let pressed = Number.NEGATIVE_INFINITY;
  let lastTick = performance.now();

  function tick(): void {
    const now = performance.now();
    const seconds = Math.min(MOST_RECORD_SECONDS, Math.round((now - lastTick) / 1000));
    lastTick = now;
    if (!usage.consent().enabled) return;
    if (tellsMonths) void usage.report();
    if (document.hidden || !document.hasFocus() || now - pressed > READING || seconds < 1) return;
    const dimension = appState()?.capabilities.platform === 'web' ? 'web' : 'desktop';
    request('usage', { consent: 'usage-v1', dimension, bucket: areaOf(), seconds }).catch(() => {});
  }

  hearEverywhere(['pointerdown', 'keydown'], () => {
    pressed = performance.now();
  });
  setInterval(tick, MINUTE);
  if (!tellsMonths) return;
  onState(() => void usage.report());
  void usage.report();
}
