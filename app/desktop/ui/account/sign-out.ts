import { done, inTurn } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { sayAfterReload } from './after-reload.ts';

/** Fails with a German text for the user. */
export async function signOut(): Promise<void> {
  const { revocationPending } = await inTurn(() => done(request('sign-out')));
  sayAfterReload(
    revocationPending
      ? 'Du bist auf diesem Gerät abgemeldet. Die Abmeldung beim Server wird automatisch bestätigt, sobald die Verbindung verfügbar ist.'
      : 'Du bist abgemeldet und nutzt Tivora als Gast.',
  );
}
