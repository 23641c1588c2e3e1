// The mark of a verified member. It stands alone, so that any page can show it; German everywhere, as the plan itself.
import { isRecord } from '../../shared/is-record.ts';

/** The mark is hidden for everybody who isn't a verified member. */
export function badge(value: unknown): HTMLElement {
  const mark = document.createElement('span');
  mark.className = 'verified-badge';
  mark.textContent = '✓ Verifiziert';
  mark.title = 'Aktive private Mitgliedschaft mit bestätigter Identität';
  mark.role = 'img';
  mark.ariaLabel = 'Verifiziertes Mitglied';
  mark.lang = 'de';
  mark.hidden = !isRecord(value) || value.verified !== true;
  return mark;
}
