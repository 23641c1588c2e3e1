// A short firework over the whole page. It makes way at once: for people who want no motion, for a hidden page, and
// when the occasion is gone. It leaves nothing behind.
//   festive.start({ host: dialog, kind: 'level', isCurrent: () => dialog.open })
import { createFireworks } from './fireworks.ts';

export interface FestiveOptions {
  /** The element that the firework lies in; else the page. `--festive-layer` there moves it below something. */
  readonly host?: HTMLElement;
  readonly kind?: string;
  /** Asked before every picture: false ends the firework. */
  isCurrent?(): boolean;
  /** How many milliseconds it lasts. */
  readonly duration?: number;
}

export interface Festivity {
  readonly canvas: HTMLCanvasElement;
  stop(): void;
}

const DURATION = 10_000;
const [SHORTEST, LONGEST] = [6000, 12_000];
const MOST_PIXELS = 1.5;
/** Milliseconds between two pictures, and the longest step that anything flies in one. */
const [SPACING, LONGEST_STEP] = [15, 34];

const clamped = (duration: unknown) =>
  typeof duration === 'number' && !Number.isNaN(duration) ? Math.min(LONGEST, Math.max(SHORTEST, duration)) : DURATION;

function holds(isCurrent: () => boolean): boolean {
  try {
    return isCurrent() === true;
  } catch {
    return false;
  }
}

function start({
  host = document.body,
  kind = 'level',
  isCurrent = () => true,
  duration,
}: FestiveOptions = {}): Festivity | null {
  const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
  if (reducedMotion.matches || document.hidden || !holds(isCurrent) || !globalThis.requestAnimationFrame) return null;
  const canvas = document.createElement('canvas');
  const context = canvas.getContext('2d');
  if (!context) return null;
  canvas.className = 'tivora-festive-scene';
  canvas.ariaHidden = 'true';
  Object.assign(canvas.style, {
    position: 'fixed',
    inset: '0',
    width: '100%',
    height: '100%',
    pointerEvents: 'none',
    zIndex: 'var(--festive-layer, 2147483646)',
  });

  const ended = new AbortController();
  const { signal } = ended;
  const fireworks = createFireworks();
  const lasts = clamped(duration);
  let [width, height] = [0, 0];
  let frameRequest = 0;
  let began: number | undefined;
  let lastFrameAt = 0;

  function fit(): void {
    width = innerWidth || 1024;
    height = innerHeight || 768;
    const ratio = Math.min(MOST_PIXELS, devicePixelRatio || 1);
    canvas.width = Math.ceil(width * ratio);
    canvas.height = Math.ceil(height * ratio);
    context?.scale(ratio, ratio);
  }
  function stop(): void {
    if (signal.aborted) return;
    ended.abort();
    cancelAnimationFrame(frameRequest);
    canvas.remove();
  }
  function publishCounts(): void {
    canvas.dataset.kind = kind;
    canvas.dataset.bursts = String(fireworks.bursts);
    canvas.dataset.activeParticles = String(fireworks.particles);
  }
  function frame(now: number): void {
    if (!canvas.isConnected || !host.isConnected || !holds(isCurrent)) {
      stop();
      return;
    }
    frameRequest = requestAnimationFrame(frame);
    if (began !== undefined && now - lastFrameAt < SPACING) return;
    began ??= now;
    const step = lastFrameAt ? Math.min(LONGEST_STEP, now - lastFrameAt) / 1000 : 0;
    lastFrameAt = now;
    context?.clearRect(0, 0, width, height);
    if (context) fireworks.draw(context, width, height, now - began, step);
    publishCounts();
    if (now - began >= lasts) stop();
  }

  fit();
  publishCounts();
  addEventListener('resize', fit, { signal });
  document.addEventListener('visibilitychange', () => document.hidden && stop(), { signal });
  reducedMotion.addEventListener('change', () => reducedMotion.matches && stop(), { signal });
  host.append(canvas);
  frameRequest = requestAnimationFrame(frame);
  return { canvas, stop };
}

export const festive = { start };
