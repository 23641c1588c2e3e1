// Sign-ins that are over here, and whose server has still to learn it. Signing out works without a connection;
// as long as its server doesn't know, each token stands sealed in this file.
import { randomUUID } from 'node:crypto';
import { ReadError, readRegularFile } from '../../../platform/files/read-regular.ts';
import { renamePatiently, writeFileSafely } from '../../../platform/files/safe-write.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import { isToken } from '../../shared/account/account-limits.ts';
import { recordIn } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { type AccountSession, sameAccount } from '../settings/account-session.ts';
import { isSealed, sealValue, unsealValue } from '../settings/encrypted-value.ts';
import { type AskAccount, accountEndpoint } from './account-endpoint.ts';

const MOST = 1000;
/** More than `MOST` sealed rows take. */
const FILE_LIMIT = 1_048_576;
/** How many sign-outs one server hears of each time. */
const AT_ONCE = 3;

export interface SignOutQueue {
  /** Fails where the sign-out could be forgotten. */
  add(session: AccountSession): void;
  has(session: AccountSession): boolean;
  pending(): boolean;
  /** Tells the servers. Those that don't answer are asked again next time, and hold up no other. */
  flush(): Promise<void>;
}

export function createSignOutQueue(parts: {
  readonly file: string;
  readonly secrets: Secrets;
  readonly ask: AskAccount;
  log(event: string): void;
}): SignOutQueue {
  const { file, secrets } = parts;
  let flushing = false;
  /** Somebody has signed out since: others see them there until the server knows. */
  let flushAgain = false;

  const rowOf = (item: unknown): AccountSession | undefined => {
    const { server, token } = recordIn(unsealValue(secrets, item)) ?? {};
    return typeof server === 'string' && isToken(token) ? { server, token } : undefined;
  };

  /** What a locked keyring has sealed: the servers hear of it once that is open. */
  const lockedItems = (items: readonly unknown[] = []) =>
    secrets.locked ? items.filter((item) => isSealed(item) && !rowOf(item)) : [];

  function rows(): readonly AccountSession[] {
    // Without the system's storage nothing can be read, but nothing is damaged either.
    if (!secrets.available()) {
      throw new UserError('Der sichere Betriebssystemspeicher ist momentan nicht verfügbar.');
    }
    const items = itemsIn(file);
    const readable = items?.map(rowOf).filter((row) => row !== undefined) ?? [];
    if (items && readable.length + lockedItems(items).length === items.length) return readable;
    // The file is damaged, or sealed by a keyring that is gone. That must keep nobody from signing out.
    renamePatiently(file, `${file}.unreadable-${randomUUID()}`);
    parts.log('sign-out-queue-unreadable');
    if (readable.length > 0) store(readable);
    return readable;
  }
  function store(kept: readonly AccountSession[]): void {
    const items = kept.map((row) => sealValue(secrets, JSON.stringify(row)));
    writeFileSafely(file, JSON.stringify({ schema: 1, items: [...lockedItems(itemsIn(file)), ...items] }, null, 2));
  }

  async function tell(sessions: readonly AccountSession[]): Promise<void> {
    for (const session of sessions) {
      try {
        await parts.ask(session.server, 'logout', {}, session.token);
      } catch (error) {
        // A server that doesn't know the token any more has ended that sign-in already.
        if (!(error instanceof UserError) || error.status !== 401) return;
      }
      // Other sign-outs may have been added meanwhile.
      store(rows().filter((row) => !sameAccount(row, session)));
    }
  }

  return {
    add(session) {
      accountEndpoint(session.server);
      if (!isToken(session.token)) throw new UserError('Ungültige Abmeldekennung.');
      const before = rows();
      if (before.some((row) => sameAccount(row, session))) return;
      if (before.length >= MOST) {
        throw new UserError('Zu viele noch nicht bestätigte Abmeldungen. Bitte zuerst die Serververbindung prüfen.');
      }
      store([...before, session]);
      flushAgain = true;
    },
    has: (session) => rows().some((row) => sameAccount(row, session)),
    pending: () => rows().length > 0,
    async flush() {
      if (flushing) return;
      flushing = true;
      try {
        do {
          flushAgain = false;
          const byServer = Map.groupBy(rows(), ({ server }) => server);
          await Promise.all([...byServer.values()].map((sessions) => tell(sessions.slice(0, AT_ONCE))));
        } while (flushAgain);
      } finally {
        flushing = false;
      }
    },
  };
}

/** Gives nothing when the file is damaged. */
function itemsIn(file: string): readonly unknown[] | undefined {
  try {
    const { schema, items } = recordIn(readRegularFile(file, FILE_LIMIT).toString('utf8')) ?? {};
    return schema === 1 && Array.isArray(items) ? items : undefined;
  } catch (error) {
    return error instanceof ReadError && error.problem === 'missing' ? [] : undefined;
  }
}
