import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { toast } from '../kit/toast.ts';

type Asked =
  'open-page' | 'tab-visibility' | 'hide-page' | 'remove-page' | 'chat-tab' | 'remove-favourite' | 'browser-view';

/** Every wish of the list goes this way: what is refused says why. */
export async function ask(name: Asked, value: unknown): Promise<{ readonly url?: string } | undefined> {
  try {
    const reply = (await request(name, value as never)) as { ok: boolean; error?: string; url?: string };
    if (reply.ok) return reply;
    toast(tAny(reply.error || t('Die Einstellung konnte nicht gespeichert werden.')));
  } catch {
    toast(t('Bitte erneut versuchen.'));
  }
  return undefined;
}
