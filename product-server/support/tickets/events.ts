// What happened to a ticket, in words that operators read.
import type { Ground } from '../../endpoint.ts';

export type TellEvent = (ticket: string, detail: string) => void;

export function openEvents({ database, clock }: Pick<Ground, 'database' | 'clock'>): TellEvent {
  const insert = database.prepare('INSERT INTO feedback_events (ticket, at, detail) VALUES (?, ?, ?)');
  return (ticket, detail) => void insert.run(ticket, clock.now(), detail);
}
