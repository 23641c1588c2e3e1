// The backups that somebody asked for, the newest first. They stand in a file beside what they store, and not in the
// database: a server that is restored from one would find itself in the middle of making it.
import { readFileSync } from 'node:fs';
import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SystemBackupJob } from '../../app/shared/console/storage-actions.ts';
import { recordIn } from '../../app/shared/is-record.ts';
import { createSerialQueue } from '../../app/shared/serial-queue.ts';
import { makeFolder, moveFile } from '../../platform/files/long-file.ts';

const KEPT = 50;
/** The log is for people: a line for each beginning and end. */
export const BACKUP_LOG = 'backups/protokoll.txt';

/** A field that is undefined here is told no more. */
type Changes = { readonly [Key in keyof SystemBackupJob]?: SystemBackupJob[Key] | undefined };

export interface JobList {
  all(): readonly SystemBackupJob[];
  /** Done once the job outlives the server. */
  add(job: SystemBackupJob): Promise<void>;
  change(id: string, changes: Changes): Promise<void>;
  /** These changes last only until the server ends. */
  tell(id: string, changes: Changes): void;
}

export function openJobList(folder: string): JobList {
  const file = join(folder, 'backups', 'jobs.json');
  let jobs = jobsIn(file);
  const inTurn = createSerialQueue();

  async function write(line: string): Promise<void> {
    await makeFolder(join(folder, 'backups'));
    await writeFile(`${file}.next`, JSON.stringify({ jobs }), { mode: 0o600, flush: true });
    await moveFile(`${file}.next`, file);
    await appendFile(join(folder, BACKUP_LOG), `${line}\n`, { mode: 0o600 });
  }
  function keep({ id, state, updated, error = '' }: SystemBackupJob): Promise<void> {
    const line = [new Date(updated * 1000).toISOString(), id, state, error].join('  ').trim();
    return inTurn(() => write(line));
  }
  function tell(id: string, changes: Changes): void {
    jobs = jobs.map((job) => (job.id === id ? ({ ...job, ...changes } as SystemBackupJob) : job));
  }
  return {
    all: () => jobs,
    tell,
    async add(job) {
      const before = jobs;
      jobs = [job, ...jobs].slice(0, KEPT);
      try {
        await keep(job);
      } catch (error) {
        // Nobody was told that the backup begins.
        jobs = before;
        throw error;
      }
    },
    async change(id, changes) {
      tell(id, changes);
      const job = jobs.find((each) => each.id === id);
      if (job) await keep(job);
    },
  };
}

function jobsIn(file: string): readonly SystemBackupJob[] {
  try {
    const { jobs } = recordIn(readFileSync(file, 'utf8')) ?? {};
    return Array.isArray(jobs) ? jobs : [];
  } catch {
    return [];
  }
}
