// Somebody who reached the official server by plain http, as tests may, is led to https as soon as it answers.
import { type Fetch, jsonOf, succeeded } from '../../../platform/network/client.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { isRecord } from '../../shared/is-record.ts';
import type { AppSettings } from '../settings/app-settings.ts';

const OPEN_FORM = OFFICIAL_CHAT.replace('https:', 'http:');

export interface SecureParts {
  readonly config: AppSettings;
  readonly fetch: Fetch;
  isQuitting(): boolean;
  save(): void;
  connect(): void;
}

export async function preferSecure({ config, fetch, ...app }: SecureParts, reconnect: boolean): Promise<void> {
  if (app.isQuitting() || config.serverUrl !== OPEN_FORM) return;
  try {
    const reply = await fetch({ url: `${OFFICIAL_CHAT}?action=health`, timeout: 4000, limit: 10_000 });
    const health = jsonOf(reply);
    const ready = succeeded(reply) && isRecord(health) && health.ready === true;
    if (!ready || app.isQuitting() || config.serverUrl !== OPEN_FORM) return;
  } catch {
    return;
  }
  config.serverUrl = OFFICIAL_CHAT;
  config.allowInsecure = false;
  app.save();
  if (reconnect) app.connect();
}
