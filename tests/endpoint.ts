// One endpoint of the product server alone, with a clock that waits for nobody. Operators whose role doesn't come from
// `roles` need a second factor: `giveFactor` in `second-factor.ts`.
import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { Readable } from 'node:stream';
import { type Endpoint, type Ground, type OpenEndpoint, ReadyJson, Refused } from '../product-server/endpoint.ts';
import { openGround } from '../product-server/ground.ts';
import type { OutgoingMail } from '../product-server/mail.ts';
import type { Read } from '../product-server/read-thread.ts';
import { temporary } from './temporary.ts';

export type Answer = Readonly<Record<string, unknown>> & { readonly status: number };

export interface LoneEndpoint<Action extends string> extends Ground {
  readonly letters: readonly OutgoingMail[];
  ask(action: Action, fields?: object, token?: unknown): Promise<Answer>;
  /** Asks from another network. */
  askFrom(sender: string): LoneEndpoint<Action>['ask'];
  pass(time: number): void;
  /** The code of the newest mail. */
  code(): string;
}

export function openAlone<Action extends string>(
  open: OpenEndpoint,
  roles: readonly string[] = [],
  /** What only some servers have, such as commands or a service outside. */
  extraParts: Partial<Parameters<typeof openGround>[0]> = {},
): LoneEndpoint<Action> {
  let now = Date.parse('2026-05-04T12:00:00Z');
  const clock = { now: () => now, steady: () => now };
  const letters: OutgoingMail[] = [];
  const database = new DatabaseSync(':memory:');
  const read: Read = async (sql, ...values) => database.prepare(sql).all(...values);
  const mail = async (letter: OutgoingMail) => letters.push(letter) > 0;
  const reads = { read, search: read, scan: read };
  // Whatever room this machine has.
  const disk = async () => ({ free: 1e11, total: 2e11, percent: 50 });
  const ground = openGround({ database, ...reads, folder: temporary(), disk, clock, mail, ...extraParts }, roles);
  const endpoint = open(ground);
  return {
    ...ground,
    letters,
    ask: askAt(endpoint),
    askFrom: (sender) => askAt(endpoint, sender),
    pass(time) {
      now += time;
    },
    code: () => letters.at(-1)?.code ?? assert.fail('No code was mailed'),
  };
}

/** Another endpoint on the same ground is asked in the same way. */
export function askAt<Action extends string>({ path, answer }: Endpoint, sender = ''): LoneEndpoint<Action>['ask'] {
  return async (action, fields = {}, token) => {
    const headers = { authorization: token === undefined ? undefined : `Bearer ${token}` };
    const body = Readable.from([Buffer.from(JSON.stringify({ action, ...fields }))]);
    try {
      const url = new URL(path, 'https://a.example');
      const { body: given } = await answer({ method: 'POST', host: '', url, headers, sender, body });
      return { status: 200, ...(given instanceof ReadyJson ? JSON.parse(String(Buffer.concat(given.parts))) : given) };
    } catch (error) {
      if (!(error instanceof Refused)) throw error;
      return { status: error.status, error: error.message, ...error.facts };
    }
  };
}
