// How a page is, read from the health signs in it after each drawing.
import type { Health } from '../../../../shared/console/shell-actions.ts';
import { fieldsOf } from '../../../../shared/is-record.ts';
import { ownOf } from '../../../../shared/word-for.ts';

const LEGENDS = '.topology-legend, .control-health-legend, [data-health-legend]';
/** Words for health in answers that bring a verdict of their own. */
const WORDS: Readonly<Record<string, Health>> = {
  attention: 'attention',
  warning: 'attention',
  critical: 'critical',
  error: 'critical',
};

/** Messages of failures on the page. What a form says while it is filled in is about its words, not the page. */
const FAILURES = '.status.err:not(form *), .dialog-error';

const isFull = (value: unknown) => Array.isArray(value) && value.length > 0;
const hasText = (view: Element, selector: string) =>
  [...view.querySelectorAll(selector)].some(({ textContent }) => textContent.trim());

export const healthWord = (word: unknown): Health | undefined =>
  typeof word === 'string' ? ownOf(WORDS, word) : undefined;

export function viewHealth(view: Element, reply: unknown): Health {
  const { health, issues, errors } = fieldsOf(reply);
  const healthSigns = [...view.querySelectorAll<HTMLElement>('[data-health]')].filter((mark) => !mark.closest(LEGENDS));
  const found: unknown[] = [healthWord(health), ...healthSigns.map(({ dataset }) => dataset.health)];
  if (isFull(issues) || isFull(errors) || hasText(view, '.dev-error') || view.querySelector('.has-warning')) {
    found.push('attention');
  }
  if (view.querySelector('.has-incident') || hasText(view, FAILURES)) found.push('critical');
  return found.includes('critical') ? 'critical' : found.includes('attention') ? 'attention' : 'ok';
}
