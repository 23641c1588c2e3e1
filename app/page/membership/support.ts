// How Tivora asks for support, and the way to the page about it.
import { render } from 'lit-html';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { SUPPORT_TEXTS } from '../../shared/membership/support-texts.ts';
import { label } from '../kit/label.ts';
import { previewBase } from '../preview-base.ts';

export function supportTexts() {
  const short = document.documentElement.lang.split('-')[0]?.toLowerCase() ?? '';
  return Object.hasOwn(SUPPORT_TEXTS, short) ? SUPPORT_TEXTS[short as keyof typeof SUPPORT_TEXTS] : SUPPORT_TEXTS.de;
}

export interface SupportOptions {
  readonly oneTime?: boolean;
  reportError?(text: string): void;
}

/** A button, or a link on a page that is only being looked at. `open` leads outside the app. */
export function supportAction(
  open: (address: string) => Promise<{ readonly ok: boolean } | undefined>,
  { oneTime = false, reportError }: SupportOptions = {},
): HTMLElement {
  const { path, button, once, error } = supportTexts();
  const fragment = oneTime ? '#freiwillig' : '';
  const base = previewBase();
  const action = document.createElement(base ? 'a' : 'button');
  action.className = 'btn line';
  render(label(oneTime ? once : button), action);
  if (action instanceof HTMLAnchorElement) {
    action.href = `${location.origin}${base}${path.slice(1)}${fragment}`;
    action.target = '_blank';
    action.rel = 'noopener noreferrer';
    return action;
  }
  action.type = 'button';
  action.addEventListener('click', async () => {
    action.disabled = true;
    const opened = await open(`https://${PRODUCT_HOST}${path}${fragment}`).catch(() => undefined);
    action.disabled = false;
    if (!opened?.ok) reportError?.(error);
  });
  return action;
}
