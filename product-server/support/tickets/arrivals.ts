// Takes in what people report: once, however often it is sent, and with a first look at it.
import { randomBytes } from 'node:crypto';
import type { FeedbackCategory } from '../../../app/shared/support/feedback.ts';
import type { Language } from '../../../app/shared/texts/language.ts';
import type { Ground } from '../../endpoint.ts';
import { inTransaction } from '../../migrations.ts';
import { assessByRules } from './assess-by-rules.ts';
import type { FeedbackJobs } from './jobs.ts';

export interface Arrival {
  readonly category: FeedbackCategory;
  readonly text: string;
  readonly email: string;
  readonly version: string;
  /** JSON; null without consent. */
  readonly diagnostics: string | null;
  readonly screenshot: Buffer | null;
  readonly wantsReceipt: boolean;
  readonly language?: Language;
}

export interface Arrivals {
  /** Finds the ticket of this request, and gives it the words that came now. Gives nothing where the request is new. */
  renew(request: string, arrival: Arrival): string | undefined;
  /** Takes in a new ticket. Gives its number. */
  take(request: string, arrival: Arrival): string;
  /** Assesses tickets that came before there was a first look: at most so many, the newest first. Gives their count. */
  assessOlder(most: number): number;
}

const DAY = 86_400_000;
const WEEK = 7 * DAY;
const HOUR = 3_600_000;
/** In milliseconds: nobody is answered meanwhile. */
const SLICE = 10;
/** More similar tickets than these make no difference. */
const MOST_OTHERS = 100;

export function openArrivals(
  { database, clock }: Pick<Ground, 'database' | 'clock'>,
  jobs: FeedbackJobs,
  /** Whether people who write now are told that a service outside reads it. */
  isReadOutside: () => boolean,
): Arrivals {
  const findByRequest = database.prepare('SELECT ticket, receipt FROM feedback WHERE request = ?');
  const insert = database.prepare(
    `INSERT INTO feedback (ticket, request, created, category, text, email, version, diagnostics, receipt, language)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  );
  const reword = database.prepare(
    'UPDATE feedback SET category = ?, text = ?, email = ?, version = ?, diagnostics = ?, receipt = ? WHERE ticket = ?',
  );
  const addPicture = database.prepare('INSERT INTO feedback_pictures VALUES (?, ?)');
  const removePicture = database.prepare('DELETE FROM feedback_pictures WHERE ticket = ?');
  const countSimilar = database.prepare(
    `SELECT count(*) AS count FROM (SELECT 1 FROM feedback
      WHERE category = ? AND version = ? AND created BETWEEN ? AND ? AND ticket <> ? LIMIT ${MOST_OTHERS})`,
  );
  const findRecentMail = database.prepare(
    `SELECT 1 FROM feedback WHERE email <> '' AND lower(email) = lower(?1) AND created BETWEEN ?2 - ${HOUR} AND ?2
      AND receipt IN ('pending', 'sending', 'sent', 'unknown') LIMIT 1`,
  );
  const saveAnalysis = database.prepare('UPDATE feedback SET analysis = ?, analysed = ? WHERE ticket = ?');
  const byTicket = database.prepare(
    `SELECT *, (SELECT length(png) FROM feedback_pictures WHERE feedback_pictures.ticket = feedback.ticket) AS picture
      FROM feedback WHERE ticket = ?`,
  );
  const findUnassessed = database.prepare(
    'SELECT ticket FROM feedback WHERE analysis IS NULL ORDER BY number DESC LIMIT ?',
  );

  function assess(ticket: string, isRead = false): void {
    const { category, text, version, email, diagnostics, created, picture } = byTicket.get(ticket) ?? {};
    const at = Number(created);
    const similar = version ? countSimilar.get(String(category), version, at - WEEK, at, ticket) : undefined;
    const analysis = assessByRules({
      category: category as FeedbackCategory,
      text: String(text),
      version: String(version),
      hasAddress: email !== '',
      hasDiagnostics: diagnostics !== null,
      pictureBytes: picture === null ? undefined : Number(picture),
      others: Number(similar?.count ?? 0),
    });
    saveAnalysis.run(JSON.stringify(analysis), clock.now(), ticket);
    jobs.add(ticket, isRead);
  }

  /** A receipt is mailed once an hour to each address: anybody can enter a stranger's. */
  function receiptFor({ email, wantsReceipt }: Arrival): string {
    if (!email || !wantsReceipt) return 'none';
    return findRecentMail.get(email, clock.now()) ? 'suppressed' : 'pending';
  }

  return {
    renew(request, arrival) {
      const before = request ? findByRequest.get(request) : undefined;
      if (!before) return undefined;
      const { category, text, email, version, diagnostics, screenshot } = arrival;
      const ticket = String(before.ticket);
      inTransaction(database, () => {
        const receipt = before.receipt === 'none' ? receiptFor(arrival) : String(before.receipt);
        reword.run(category, text, email, version, diagnostics, receipt, ticket);
        removePicture.run(ticket);
        if (screenshot) addPicture.run(ticket, screenshot);
        assess(ticket);
      });
      return ticket;
    },
    take(request, arrival) {
      const { category, text, email, version, diagnostics, screenshot, language = 'de' } = arrival;
      const ticket = randomBytes(12).toString('hex');
      const receipt = receiptFor(arrival);
      inTransaction(database, () => {
        insert.run(
          ticket,
          request || null,
          clock.now(),
          category,
          text,
          email,
          version,
          diagnostics,
          receipt,
          language,
        );
        if (screenshot) addPicture.run(ticket, screenshot);
        assess(ticket, isReadOutside());
      });
      return ticket;
    },
    assessOlder(most) {
      const begunAt = clock.steady();
      return inTransaction(database, () => {
        let count = 0;
        for (const { ticket } of findUnassessed.all(most)) {
          assess(String(ticket));
          count++;
          // At least one ticket is assessed: on a busy machine, even the way to it may take that long.
          if (clock.steady() - begunAt > SLICE) break;
        }
        return count;
      });
    },
  };
}
