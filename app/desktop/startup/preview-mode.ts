// Runs the app against a release candidate, signed in as the owner who reviews it, in a profile of its own.
import { dirname, join } from 'node:path';
import { entryAt } from '../../../platform/files/folders.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import type { GlobalSettings } from '../settings/app-settings.ts';

const isSecret = (value: unknown) => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);
const RECORD_LIMIT = 65_536;

export interface PreviewAccess {
  readonly schema: 1;
  readonly serverUrl: string;
  readonly candidate: string;
  readonly grant: string;
  readonly accountToken: string;
  readonly account: AccountRecord;
  /** Unix seconds. */
  readonly expires: number;
}

export function validate(record: unknown, now: number = Date.now()): PreviewAccess {
  const { schema, serverUrl, candidate, grant, accountToken, expires } = fieldsOf(record);
  const path = typeof serverUrl === 'string' ? URL.parse(serverUrl)?.pathname : undefined;
  const named =
    /^\/review\.php\/c\/[a-z0-9.-]+\/api\.php$/.test(path ?? '') && serverUrl === `https://${MAKER_HOST}${path}`;
  if (schema !== 1 || !named || !candidate || !path?.includes(`/${candidate}/`)) {
    throw new UserError('Ungültiger Vorschau-Zugang.');
  }
  const valid = Number.isSafeInteger(expires) && Number(expires) * 1000 > now;
  if (!isSecret(grant) || !isSecret(accountToken) || !valid) {
    throw new UserError('Vorschau-Zugang abgelaufen. Im Control Room neu erstellen.');
  }
  return record as PreviewAccess;
}

interface Addressed {
  readonly url: string;
  readonly headers?: Readonly<Record<string, string>>;
}

export interface Preview {
  readonly dataDir: string;
  apply(config: GlobalSettings): void;
  /** Requests to the candidate's server carry the grant; all others stay as they are. */
  withGrant<Request extends Addressed, Reply extends { readonly status: number }>(
    send: (request: Request) => Promise<Reply>,
  ): (request: Request) => Promise<Reply>;
}

/** Nothing when the mode is off. A bad access record ends the start: it never goes on in normal mode. */
export function configure(options: {
  readonly appData: string;
  readonly executable?: string;
  readonly environment?: NodeJS.ProcessEnv;
  readonly now?: number;
}): Preview | undefined {
  const { appData, executable = process.execPath, environment = process.env, now = Date.now() } = options;
  const folder = dirname(executable);
  if (!entryAt(join(folder, 'tivora-preview.json')) && environment.TIVORA_NATIVE_PREVIEW !== '1') return undefined;
  const file = environment.TIVORA_PREVIEW_ACCESS || join(folder, 'preview-access.json');
  const access = validate(readAccess(file), now);
  const base = access.serverUrl.slice(0, access.serverUrl.lastIndexOf('/') + 1);
  return {
    dataDir: join(appData, 'Tivora-Vorschau'),
    apply(config) {
      Object.assign(config, {
        serverUrl: access.serverUrl,
        accountServer: access.serverUrl,
        serverToken: '',
        accountToken: access.accountToken,
        account: access.account,
        autoStart: false,
        name: 'Vorschau-Inhaber',
      });
    },
    withGrant: (send) => async (request) => {
      if (!request.url.startsWith(base)) return send(request);
      const reply = await send({ ...request, headers: { ...request.headers, 'X-Tivora-Preview': access.grant } });
      if (reply.status >= 300 && reply.status < 400) throw new Error('The candidate must not redirect');
      return reply;
    },
  };
}

function readAccess(file: string): unknown {
  try {
    return JSON.parse(readRegularFile(file, RECORD_LIMIT).toString('utf8'));
  } catch (error) {
    throw new UserError('Ungültiger Vorschau-Zugang.', { cause: error });
  }
}
