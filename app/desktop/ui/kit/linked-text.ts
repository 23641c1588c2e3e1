// A message's text with its addresses as links, which open in the user's own browser.
import { html, type TemplateResult } from 'lit-html';
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { toast } from './toast.ts';

/** The address ends before the punctuation that ends the sentence around it. */
const ADDRESS = /(https?:\/\/[^\s<>"]*[^\s<>"'.,;:!?)\]}…])/i;

export function linkedText(text: string): (string | TemplateResult)[] {
  return text
    .split(ADDRESS)
    .map((part, index) =>
      index % 2 ? html`<button type="button" class="link" @click=${() => open(part)}>${part}</button>` : part,
    );
}

async function open(address: string): Promise<void> {
  const reply = await request('open-link', address).catch(() => ({ ok: false }) as const);
  if (!reply.ok) toast('error' in reply && reply.error ? tAny(reply.error) : t('Bitte erneut versuchen.'));
}
