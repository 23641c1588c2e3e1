/** Tells the style sheets, as `--bar`, how wide a scrollbar is here: lists take its room from their own edge. */
export function measureScrollbar(): void {
  const probe = document.createElement('div');
  probe.className = 'scroll-probe';
  document.body.append(probe);
  document.documentElement.style.setProperty('--bar', `${probe.offsetWidth - probe.clientWidth}px`);
  probe.remove();
}
