// Backups of the whole server: somebody asks for one, or they begin by themselves. They go on after each start, rest
// outside their hours, and whenever something goes first.
//   capture.ts  how one is made          thread.ts   where             window.ts  when
//   chunks.ts   what it consists of      manifests.ts  its list        restore.ts, check.ts  what it is good for
import { join } from 'node:path';
import { isActiveJob } from '../../app/shared/console/backup-jobs.ts';
import type { BackupWindowPolicy } from '../../app/shared/console/backup-window.ts';
import type { SystemBackup, SystemBackupJob } from '../../app/shared/console/storage-actions.ts';
import { SCARCE } from '../disk.ts';
import { cannotStore } from '../durable-writes.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { newId } from '../new-id.ts';
import { operatingOf } from '../operating.ts';
import { scheduleEvery } from '../schedule.ts';
import { seconds } from '../seconds.ts';
import { isFull, isShared } from '../storage.ts';
import { afterBackup } from './endings.ts';
import { openJobList } from './job-list.ts';
import { type Ending, type Running, runBackup } from './thread.ts';
import { backupPolicy } from './window.ts';

const HOUR = 3_600_000;
/** In milliseconds: how often the server looks whether a backup is due, or has to rest. */
const POLL_INTERVAL = 2000;
/** Nothing holds the backup back any more. */
const GOES_ON = { executionState: undefined, pauseReason: undefined };

/**
 * A backup from a time when the clock was far ahead says nothing of today. A clock that is set right by a little
 * changes nothing.
 */
export const hasCome = (at: number, now: number): boolean => at <= now + HOUR;

export interface Backups {
  /** The folder where the backups lie. */
  readonly place: string;
  /** Whether a backup can be made. */
  isReady(): boolean;
  /** When backups may run, and whether that is now. */
  policy(): BackupWindowPolicy;
  schedule(): SystemBackup['schedule'];
  /** The newest job comes first. */
  jobs(): readonly SystemBackupJob[];
  isRunning(): boolean;
  /** Begins a backup, unless there is one already. Gives its id. */
  start(): Promise<string>;
  /** Tells whether there was anything left to stop. */
  cancel(id: string): Promise<boolean>;
  /** Looks whether a backup is due, may go on, or has to rest. */
  look(): void;
  /** Goes on with what was begun, and looks by itself from now on. */
  begin(): void;
  close(): Promise<void>;
}

type Needs = Pick<Ground, 'database' | 'clock' | 'folder' | 'settings' | 'layers' | 'disk'>;

/** `goesFirst`: something is under way for which backups rest. */
export function openBackups(
  { database, clock, folder, settings, layers, disk }: Needs,
  goesFirst: () => boolean = () => false,
): Backups {
  const operating = operatingOf(settings);
  const list = openJobList(folder);
  const active = () => list.all().find(isActiveJob);
  let running: Running | undefined;
  let closed = false;

  function policyAt(at: number): BackupWindowPolicy {
    const { values, revision } = operating.now();
    return backupPolicy(values, revision, at, goesFirst());
  }
  const policy = () => policyAt(clock.now());

  /** When the next backup begins by itself. One that is due begins with the next look. */
  function nextAt(): number | undefined {
    const { systemBackupAutomaticEnabled: isOn, systemBackupIntervalHours: hours } = operating.now().values;
    if (!isOn) return undefined;
    const now = clock.now();
    const last = list.all().find(({ created }) => hasCome(created * 1000, now))?.created ?? 0;
    const at = Math.max(now, last * 1000 + hours * HOUR);
    const { nextAllowedAt } = policyAt(at);
    return nextAllowedAt === undefined ? at : nextAllowedAt * 1000;
  }

  /** Nobody waits until the list is written; anyone who is told too little looks into the server's own output. */
  const note = (id: string, changes: Parameters<typeof list.change>[1]) =>
    void list.change(id, { updated: seconds(clock.now()), ...changes }).catch(console.error);

  function rest({ id, state: before }: SystemBackupJob): void {
    const { pauseReason } = policy();
    const state = pauseReason === 'WORK_PRIORITY_YIELD' ? 'paused_work' : 'paused_window';
    if (before !== state) note(id, { state, executionState: 'paused', pauseReason });
  }

  /** Judges all backups anew: one that is shown as complete can be restored, and what one lacked may have come back. */
  function judge(broken: ReadonlySet<string>): void {
    for (const { id, state: before, manifestSha256 } of list.all()) {
      const state = broken.has(id) ? 'failed' : 'completed';
      if (manifestSha256 && state !== before) void list.change(id, { state }).catch(console.error);
    }
  }

  function end({ id, newBytes }: SystemBackupJob, ending: Ending): void {
    if (ending.kind === 'failed') console.error(ending.error);
    if (ending.kind === 'done') judge(new Set(ending.captured.lost.backups.map((each) => each.id)));
    if (ending.kind !== 'rest') note(id, { ...GOES_ON, cancelRequested: undefined, ...afterBackup(ending, newBytes) });
  }

  /** A backup that is only to end runs, too: it tidies up what it had begun when the server was killed. */
  async function run({ id, cancelRequested }: SystemBackupJob): Promise<void> {
    const backup = runBackup(id, {
      folder,
      begun: clock.now(),
      hold: layers.files.hold,
      async room() {
        const space = await disk();
        return space ? space.free - (space.total * SCARCE.critical) / 100 : 0;
      },
      told: ({ newBytes, ...progress }) =>
        list.tell(id, {
          ...progress,
          newBytes,
          reusedBytes: Math.max(0, progress.bytes - newBytes),
          updated: seconds(clock.now()),
        }),
    });
    running = backup;
    if (cancelRequested) backup.command('stop');
    else note(id, { ...GOES_ON, state: 'running', phase: 'files' });
    const ending = await backup.ended;
    running = undefined;
    if (closed) return;
    const currentJob = list.all().find((job) => job.id === id);
    if (currentJob) end(currentJob, ending);
    look();
  }

  function look(): void {
    if (closed || !backups.isReady()) return;
    const { eligible } = policy();
    const job = active();
    if (!job) {
      if (eligible && (nextAt() ?? Number.POSITIVE_INFINITY) <= clock.now()) backups.start().catch(console.error);
    } else if (running) running.command(job.cancelRequested ? 'stop' : eligible ? 'go on' : 'rest');
    else if (job.cancelRequested || eligible) void run(job);
    else rest(job);
  }

  const looks = scheduleEvery(look, () => POLL_INTERVAL);
  const backups: Backups = {
    place: join(folder, 'backups'),
    isReady: () => isShared(database),
    policy,
    schedule() {
      const { systemBackupAutomaticEnabled: enabled, systemBackupIntervalHours: intervalHours } =
        operating.now().values;
      const at = nextAt();
      return { enabled, intervalHours, ...(at !== undefined && at > clock.now() && { nextAt: seconds(at) }) };
    },
    jobs: list.all,
    isRunning: () => running !== undefined,
    async start() {
      if (!backups.isReady()) throw cannotStore();
      const before = active();
      if (before) return before.id;
      const id = newId();
      const now = seconds(clock.now());
      const none = { files: 0, bytes: 0, newBytes: 0, reusedBytes: 0 };
      try {
        await list.add({ id, state: 'queued', phase: 'queued', created: now, updated: now, ...none });
      } catch (error) {
        throw isFull(error) ? cannotStore() : error;
      }
      look();
      return id;
    },
    async cancel(id) {
      const job = list.all().find((job) => job.id === id);
      if (!job) throw Refused.of('Diese Sicherung gibt es nicht mehr.', 404);
      if (!isActiveJob(job)) return false;
      await list.change(id, { cancelRequested: true });
      look();
      return true;
    },
    look,
    begin: looks.begin,
    async close() {
      closed = true;
      looks.close();
      await running?.close();
    },
  };
  return backups;
}
