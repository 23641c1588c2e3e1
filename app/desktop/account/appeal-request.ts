// Appeals against a block. They carry no sign-in: a blocked user has none.
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import type { AskAccount } from './account-endpoint.ts';

const LONGEST = 16_384;

export function createAppealRequest(parts: {
  readonly config: AppSettings;
  readonly ask: AskAccount;
}): HandlersOf<'appeal'> {
  const { config, ask } = parts;
  async function send(value: unknown) {
    if (!isRecord(value) || JSON.stringify(value).length > LONGEST) throw new UserError('Ungültiger Einspruch.');
    const reply = await ask(config.serverUrl, 'access-appeal', { ...value, guestKey: config.guestKey });
    return { ...reply, ok: true as const };
  }
  return { appeal: unchecked((value) => answer(() => send(value))) };
}
