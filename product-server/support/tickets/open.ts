// What people report: taken in, looked at, confirmed by mail, and worked on.
import type { Ground } from '../../endpoint.ts';
import { createSchedule, type Schedule } from '../../schedule.ts';
import { unlessFull } from '../../storage.ts';
import { type Arrivals, openArrivals } from './arrivals.ts';
import { createOutsideAssessment, type OutsideAssessment } from './assess-outside.ts';
import { type Desk, openDesk } from './desk.ts';
import { openEvents } from './events.ts';
import { type FeedbackJobs, openFeedbackJobs } from './jobs.ts';
import { openReceipts } from './receipts.ts';

/** How many tickets are assessed, and how many mails are sent, in one round. */
const TEXTS = 20;
const LETTERS = 5;

export interface Feedback {
  readonly arrivals: Pick<Arrivals, 'renew' | 'take'>;
  readonly desk: Desk;
  readonly jobs: FeedbackJobs;
  /** What the server does about reports by itself. */
  readonly schedule: Pick<Schedule, 'last' | 'begin' | 'go' | 'close'>;
  readonly outside: Omit<OutsideAssessment, 'next'>;
}

export function openFeedbackStore(
  ground: Pick<Ground, 'database' | 'clock' | 'search' | 'scan' | 'accounts' | 'mail' | 'ai' | 'assess'>,
): Feedback {
  const { database, clock, accounts } = ground;
  const jobs = openFeedbackJobs(ground);
  const tell = openEvents(ground);
  const outside = createOutsideAssessment(ground, jobs, tell);
  const arrivals = openArrivals(ground, jobs, outside.isOn);
  const receipts = openReceipts(ground, tell);
  // Reports come without a sign-in: only the address tells whose they are.
  const forget = database.prepare(
    `UPDATE feedback SET email = '', receipt = iif(receipt = 'pending', 'none', receipt)
      WHERE email <> '' AND lower(email) = lower(?)`,
  );
  accounts.whenRemoved((id) => {
    const email = accounts.find(id)?.email;
    if (email) forget.run(email);
    return undefined;
  });
  unlessFull(receipts.recover);
  unlessFull(jobs.putAllBack);

  async function round(): Promise<boolean> {
    const assessed = arrivals.assessOlder(TEXTS);
    const sent = await receipts.send(LETTERS);
    return assessed > 0 || sent === LETTERS;
  }
  const own = createSchedule(round, clock.now);
  // The service outside may take minutes, and no mail waits behind it.
  const both = [own, createSchedule(outside.next, clock.now)];
  const schedule: Feedback['schedule'] = {
    get last() {
      return own.last;
    },
    begin() {
      for (const each of both) each.begin();
    },
    go() {
      for (const each of both) each.go();
    },
    close() {
      for (const each of both) each.close();
    },
  };
  return { arrivals, desk: openDesk(ground, jobs, tell), jobs, schedule, outside };
}
