// Signing in or out leads to another profile, and the page loads anew: what was to be said waits here for the new page.

import { toast } from '../../../page/kit/toast.ts';
import { tAny } from '../../../page/texts.ts';
import type { Text } from '../../../shared/texts/sources.ts';

const KEY = 'tivora-after-reload';

/** Takes the German text, which the new page translates: the other profile may have another language. */
export const sayAfterReload = (text: Text): void => sessionStorage.setItem(KEY, text);

export function sayWhatWaited(): void {
  const text = sessionStorage.getItem(KEY);
  if (text === null) return;
  sessionStorage.removeItem(KEY);
  toast(tAny(text));
}
