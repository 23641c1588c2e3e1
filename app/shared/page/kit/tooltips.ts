// The sidebar's tooltips, in the app's own look: its rows are narrow, and their full names matter.

const DELAY = 450;
const MARGIN = 8;
const GAP = 6;

export function showTooltips(sidebar: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let shown: HTMLElement | undefined;

  /** Under the pointer, the system's own tooltip would show as well. */
  const take = (under: Element) => {
    for (let element = under.closest<HTMLElement>('[title]'); element; element = element.closest('[title]')) {
      element.dataset.tip = element.title;
      element.removeAttribute('title');
    }
  };
  const hide = () => {
    clearTimeout(timer);
    shown?.remove();
    shown = undefined;
  };
  const show = (element: HTMLElement) => {
    if (!element.isConnected || !element.matches(':hover')) return;
    shown = document.createElement('div');
    shown.className = 'tip floating';
    // Screen readers have heard it with the element.
    shown.ariaHidden = 'true';
    shown.textContent = element.dataset.tip ?? '';
    document.body.append(shown);
    const { left, bottom } = element.getBoundingClientRect();
    const { width, height } = shown.getBoundingClientRect();
    shown.style.left = `${Math.max(MARGIN, Math.min(innerWidth - width - MARGIN, left))}px`;
    shown.style.top = `${Math.min(innerHeight - height - MARGIN, bottom + GAP)}px`;
  };

  new MutationObserver((changes) => {
    for (const { target } of changes) if ((target as Element).matches(':hover')) take(target as Element);
  }).observe(sidebar, { subtree: true, attributeFilter: ['title'] });
  sidebar.addEventListener('pointerover', ({ target }) => {
    hide();
    take(target as Element);
    const element = (target as Element).closest<HTMLElement>('[data-tip]');
    if (element?.dataset.tip) timer = setTimeout(show, DELAY, element);
  });
  for (const end of ['pointerout', 'pointerdown']) sidebar.addEventListener(end, hide);
  window.addEventListener('blur', hide);
  document.addEventListener('scroll', hide, { capture: true, passive: true });
  document.addEventListener('visibilitychange', hide);
  document.addEventListener('keydown', hide);
}
