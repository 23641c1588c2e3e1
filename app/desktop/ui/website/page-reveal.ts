// A page's Second Layer and chat slide in from their sides: both together, or not at all.
import { boxOf } from '../../../page/kit/lengths.ts';

const TIMEOUT = 900;
const reducedMotion = matchMedia('(prefers-reduced-motion: reduce)');
let frame = 0;
let running: Animation[] = [];

const between = (least: number, value: number, most: number) => Math.round(Math.min(most, Math.max(least, value)));

function cancel(): void {
  cancelAnimationFrame(frame);
  for (const animation of running) animation.cancel();
  running = [];
}

function play({ ready = () => true }: { readonly ready?: () => boolean } = {}): void {
  cancel();
  const until = performance.now() + TIMEOUT;
  const look = () => {
    const dock = document.getElementById('chat-workspace');
    if (reducedMotion.matches || !dock) return;
    const [layer, chat] = ['layer', 'websites'].map((kind) =>
      dock.querySelector<HTMLElement>(`:scope > .dock-pane[data-pane=${kind}]`),
    );
    if (!ready() || !layer?.checkVisibility() || !chat?.checkVisibility()) {
      if (performance.now() < until) frame = requestAnimationFrame(look);
      return;
    }
    const { width, height } = boxOf(dock);
    const stacked = layer.offsetLeft === chat.offsetLeft;
    const way = stacked ? between(20, height * 0.065, 38) : between(42, width * 0.105, 96);
    running = [layer, chat].map((pane) => {
      const offset = `${pane.dataset.slot === 'right' ? way : -way}px`;
      const from = { opacity: 0.64, translate: stacked ? `0 ${offset}` : offset };
      return pane.animate([from, { opacity: 1, translate: '0' }], {
        duration: 360,
        easing: 'cubic-bezier(.18,.78,.24,1)',
      });
    });
  };
  frame = requestAnimationFrame(look);
}

reducedMotion.addEventListener('change', () => reducedMotion.matches && cancel());
window.addEventListener('pagehide', cancel);

export const pageReveal = { play, cancel };
