// Every gesture that changes the layout is a request; the next snapshot shows what came of it.
import { request } from '../bridge.ts';
import { t, tAny } from '../i18n/runtime.ts';
import { toast } from '../kit/toast.ts';

export async function workspaceCall(action: Readonly<Record<string, unknown>>): Promise<boolean> {
  const reply = await request('workspace', action).catch(() => undefined);
  if (!reply?.ok) toast(tAny(reply?.error || t('Bitte erneut versuchen.')));
  return reply?.ok === true;
}
