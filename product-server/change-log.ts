// The change log (audit log): what operators did. A change and its row are written together; a refusal leaves its row
// alone.
import { isRecord } from '../app/shared/is-record.ts';
import type { Ground } from './endpoint.ts';
import { migrate } from './migrations.ts';

/** A thing that was changed, by its kind and id: never by a name or by its words. What kinds are called: `log-targets.ts`. */
export interface LogTarget {
  readonly kind: string;
  readonly id: string;
}

/** `unknown`: the change began, and nobody saw its end. */
export type LogOutcome = 'ok' | 'denied' | 'failed' | 'unknown';

export interface LogEntry {
  /** Each request has one row: written again, it is the same. */
  readonly request: string;
  readonly actor: string;
  readonly action: string;
  /** The revision of all rights at that moment. */
  readonly policy: string;
  readonly outcome: LogOutcome;
  readonly target?: LogTarget | undefined;
  /** States, without secrets and without anybody's words: they outlive the account that they tell of. */
  readonly before?: unknown;
  readonly after?: unknown;
}

export interface OperatorLog {
  write(entry: LogEntry): void;
}

const STEPS = [
  `CREATE TABLE operator_log (
    number INTEGER PRIMARY KEY, request TEXT NOT NULL UNIQUE, at INTEGER NOT NULL,
    -- Accounts stand here and in the target alone, and are gone from both when they go.
    actor TEXT, action TEXT NOT NULL, policy TEXT NOT NULL, outcome TEXT NOT NULL,
    kind TEXT, target TEXT, before TEXT, after TEXT
  );
  CREATE INDEX operator_log_by ON operator_log (actor);
  CREATE INDEX operator_log_about ON operator_log (target);`,
];

/** Whatever is named like a secret is hidden from readers of the log. These settings only sound like one. */
const PLAIN_NAMES: Readonly<Record<string, string>> = {
  sessionDays: 'signInDays',
  sessionDevices: 'signInDevices',
  cookieDays: 'browserSignInDays',
  monthlyTokenLimit: 'monthlyTextLimit',
  maxOutputTokens: 'longestAnswer',
  sessionSeconds: 'transferSeconds',
};
const withPlainNames = (state: unknown) =>
  isRecord(state)
    ? Object.fromEntries(Object.entries(state).map(([name, value]) => [PLAIN_NAMES[name] ?? name, value]))
    : state;

export const migrateLog = (database: Ground['database']): void => migrate(database, 'operator-log', STEPS);

export function openLog({ database, clock, accounts }: Pick<Ground, 'database' | 'clock' | 'accounts'>): OperatorLog {
  // People who left meanwhile don't come back by the end of what they began.
  const write = database.prepare(
    `INSERT INTO operator_log (request, at, actor, action, policy, outcome, kind, target, before, after)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (request) DO UPDATE SET outcome = excluded.outcome, kind = excluded.kind, target = excluded.target,
        before = excluded.before, after = excluded.after`,
  );
  const forgetActor = database.prepare('UPDATE operator_log SET actor = NULL WHERE actor = ?');
  const forgetTarget = database.prepare('UPDATE operator_log SET target = NULL WHERE target = ?');
  accounts.whenRemoved((id) => {
    forgetActor.run(id);
    forgetTarget.run(id);
  });
  const json = (value: unknown) => (value === undefined ? null : JSON.stringify(withPlainNames(value)));

  return {
    write({ request, actor, action, policy, outcome, target, before, after }) {
      const about = [target?.kind ?? null, target?.id ?? null, json(before), json(after)] as const;
      write.run(request, clock.now(), actor, action, policy, outcome, ...about);
    },
  };
}
