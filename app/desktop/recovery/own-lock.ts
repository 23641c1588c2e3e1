// The lock of the recovery that runs here. Starts of the app read it: while folders move, and after a run that broke off
// between them, nobody may begin with an empty profile.
//
//   none, "copying" ─────▶ copying ──▶ switching ──▶ gone
//   "switching", unclear ─▶ switching, to the end ──▶ gone, but only after a run that succeeded
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { removePatiently, type Writing, writeFileSafely, writing } from '../../../platform/files/safe-write.ts';
import type { InspectProcess } from '../../../platform/system/processes.ts';
import { UserError } from '../../shared/user-error.ts';
import { BASE, isIdentity, LOCK, ownerRunning, type RecoveryLock, readLock } from '../settings/recovery-lock.ts';

export interface OwnLock {
  /** To be called before the first folder moves. Fails when somebody else has taken over. */
  switching(): void;
  /** Ends a run that failed with all folders where they were. */
  giveUp(): void;
  succeeded(): void;
}

/** Takes the place of a lock whose owner has ended. */
export function takeLock(base: string, inspect: InspectProcess, io: Writing = writing): OwnLock {
  const own = inspect(process.pid);
  if (own.state !== 'running' || !isIdentity(own)) {
    throw new UserError('Der eigene Windows-Startzeitnachweis ist nicht verfügbar.');
  }
  const { image, startedAtUtc } = own;
  const identity = { image, startedAtUtc };
  const previousLock = readLock(base);
  // What this very process left behind is from a run before this one: there is only one at a time.
  const isOurs = (lock: RecoveryLock) => lock.pid === process.pid && lock.identity.startedAtUtc === startedAtUtc;
  if (previousLock && previousLock !== 'unclear' && !isOurs(previousLock) && ownerRunning(previousLock, inspect))
    throw lockTakenError();

  const file = join(base, BASE, LOCK);
  const token = randomUUID();
  const holds = () => {
    const lock = readLock(base);
    return lock !== undefined && lock !== 'unclear' && lock.token === token;
  };
  const write = (phase: RecoveryLock['phase']) => {
    const lock: RecoveryLock = { pid: process.pid, identity, token, phase };
    writeFileSafely(file, JSON.stringify(lock), io);
  };
  const remove = () => {
    try {
      if (holds()) removePatiently(file, io);
    } catch {
      // A lock that stays leads the next start to the repair, which takes it over.
    }
  };
  // The profiles may lie aside, in the folder of the run that broke off.
  const wasBrokenOff = previousLock === 'unclear' || previousLock?.phase === 'switching';
  write(wasBrokenOff ? 'switching' : 'copying');
  return {
    switching() {
      if (!holds()) throw lockTakenError();
      if (!wasBrokenOff) write('switching');
    },
    giveUp() {
      if (!wasBrokenOff) remove();
    },
    succeeded: remove,
  };
}

const lockTakenError = () => new UserError('Eine andere Profilreparatur läuft bereits.');
