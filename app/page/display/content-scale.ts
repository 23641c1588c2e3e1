// How large the page is: 70 to 150 %, remembered for each kind of page. The page says where the control stands, and
// whether it also listens to Ctrl and "+", "−" or "0": a browser has these keys for itself.
//   const scale = openContentScale('app', { keys: true });      html`… ${scale}`
// What is placed by a rectangle must ask kit/lengths.ts.
import { html, render } from 'lit-html';
import { placeAt } from '../kit/floating.ts';
import { boxOf, windowSize } from '../kit/lengths.ts';
import { readLocal, storeLocal } from '../kit/local-storage.ts';
import { t } from '../texts.ts';

export type PageKind = 'app' | 'site' | 'admin';

const [LEAST, STEP, MOST] = [0.7, 0.1, 1.5];

/** Nothing, zero and what is no number mean the usual size. */
const scaleIn = (value: unknown): number => Math.min(MOST, Math.max(LEAST, Math.round((Number(value) || 1) * 10) / 10));

/** In a frame the window around it decides: then there is no control. */
export function openContentScale(kind: PageKind, { keys = false } = {}): HTMLElement | undefined {
  if (window.top !== window) return undefined;
  const key = `tivora-scale-${kind}`;
  const control = document.createElement('details');
  control.className = 'content-scale';
  let scale = scaleIn(readLocal(key));

  function show(wanted: unknown): void {
    scale = scaleIn(wanted);
    const { style } = document.documentElement;
    style.zoom = String(scale);
    style.setProperty('--view-width', `calc(100vw / ${scale})`);
    style.setProperty('--view-height', `calc(100vh / ${scale})`);
    draw();
    window.dispatchEvent(new Event('resize'));
  }
  function apply(wanted: number): void {
    show(wanted);
    storeLocal(key, String(scale));
  }

  const button = (label: string, title: string, next: () => number) =>
    html`<button type="button" class="btn" title=${title} @click=${() => apply(next())}>${label}</button>`;

  function draw(): void {
    const percent = `${Math.round(scale * 100)} %`;
    render(
      html`<summary class="btn" title=${t('Inhalte größer oder kleiner anzeigen')} aria-label=${t('Darstellung {percent}', { percent })}>${percent}</summary>
        <div role="group" aria-label=${t('Inhalte skalieren')}>
          ${button('−', t('Verkleinern'), () => scale - STEP)}${button('100 %', t('Standardgröße'), () => 1)}${button('+', t('Vergrößern'), () => scale + STEP)}
        </div>`,
      control,
    );
  }

  /** Puts the panel below its button, and free of a tool bar that scrolls. */
  function place(): void {
    if (!control.open) return;
    const [summary, panel] = control.children as unknown as [HTMLElement, HTMLElement];
    const size = { width: panel.offsetWidth, height: panel.offsetHeight };
    const { left, top } = placeAt(boxOf(summary), size, windowSize(), 'under', true);
    panel.style.left = `${left}px`;
    panel.style.top = `${top}px`;
  }

  control.addEventListener('toggle', place);
  window.addEventListener('resize', place);
  window.addEventListener('scroll', place, { passive: true });
  const leave = ({ target }: Event) => {
    if (!control.contains(target as Node)) control.open = false;
  };
  for (const type of ['pointerdown', 'focusin']) document.addEventListener(type, leave, true);
  control.addEventListener('keydown', ({ key }) => {
    if (key !== 'Escape' || !control.open) return;
    control.open = false;
    control.querySelector('summary')?.focus();
  });
  if (keys) {
    document.addEventListener('keydown', (event) => {
      if (!event.ctrlKey && !event.metaKey) return;
      const next = { '0': 1, '-': scale - STEP, '+': scale + STEP, '=': scale + STEP }[event.key];
      if (next === undefined) return;
      event.preventDefault();
      apply(next);
    });
  }
  // Somebody chose another size in another window.
  window.addEventListener('storage', (event) => {
    if (event.key === key) show(readLocal(key));
  });
  apply(scale);
  return control;
}
