/**
 * Goes to an area's card, and opens the change in it that somebody wants to see. With `center` the change itself comes
 * into the middle, if the card has it. Tells whether there is such a card.
 */
export function goToArea(area: string, item?: string, block: 'start' | 'center' = 'start'): boolean {
  const card = document.querySelector<HTMLElement>(`.dev-card[data-area="${CSS.escape(area)}"]`);
  if (!card) return false;
  const point = item ? card.querySelector<HTMLDetailsElement>(`[data-item="${CSS.escape(item)}"]`) : null;
  if (point) point.open = true;
  const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
  const target = block === 'center' && point ? point : card;
  target.scrollIntoView({ block, behavior: isStill ? 'instant' : 'smooth' });
  card.focus({ preventScroll: true });
  return true;
}
