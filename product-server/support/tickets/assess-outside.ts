// The service outside that assesses what people report, where the operators have one and switched it on: what it makes of
// a ticket is the ticket's job. `ai/functions.ts` tells how it is paid and limited.
import { array, maxLength, minValue, number, object, pipe, safeParse, string, transform } from 'valibot';
import type { FeedbackWorkerStatus } from '../../../app/shared/console/feedback-jobs.ts';
import type { Assessment } from '../../ai/assess-service.ts';
import type { Ground } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import { withTimeout } from '../../timeout.ts';
import type { TellEvent } from './events.ts';
import type { FeedbackJobs } from './jobs.ts';

export interface OutsideAssessment {
  /** While the service is on, people who write feedback are told so. */
  isOn(): boolean;
  /**
   * Whether the service has just failed, and is asked later: each try counts, and one without an end is never repeated.
   */
  isResting(): boolean;
  rest(): void;
  status(): FeedbackWorkerStatus;
  /** Assesses one ticket; tells whether there may be more. */
  next(): Promise<boolean>;
}

const TIMEOUT = 300_000;
const BACKOFF = 3_600_000;

/** Whatever the service writes, operators read as much of it as they can use. */
const words = (length: number) =>
  pipe(
    string(),
    transform((text) => text.slice(0, length)),
  );
const answer = object({
  title: words(200),
  summary: words(2000),
  reason: words(2000),
  level: pipe(number(), minValue(0), transform(Math.round)),
  proposals: pipe(array(object({ title: words(200), description: words(2000), diff: words(20_000) })), maxLength(10)),
});

const LOST = 'Der Ausgang der Analyse ist nicht bekannt. Sie wird nicht wiederholt.';
const UNREADABLE = 'Die Antwort des Dienstes war nicht lesbar.';

export function createOutsideAssessment(
  { ai, assess, clock, database }: Pick<Ground, 'ai' | 'assess' | 'clock' | 'database'>,
  jobs: FeedbackJobs,
  tell: TellEvent,
): OutsideAssessment {
  const saveSummary =
    database.prepare(`UPDATE feedback SET analysis = json_set(analysis, '$.summary', ?, '$.confidence', ?,
    '$.engine', ?) WHERE ticket = ? AND analysis IS NOT NULL`);
  let lastRun: FeedbackWorkerStatus['lastRun'] = {};
  /** The last failure: with another key or model, the service may well go on. */
  let failed: { readonly at: number; readonly revision: number } | undefined;
  const noteRun = (ok: boolean, message: string) => {
    lastRun = { at: seconds(clock.now()), ok, message };
  };

  function keep(ticket: string, assessment: Assessment): void {
    const { success, output } = safeParse(answer, assessment);
    if (!success) {
      jobs.lost(ticket, UNREADABLE);
      return;
    }
    jobs.assessed(ticket, output);
    const confidence = 'Zusammengefasst von einer KI, alles andere nach festen Regeln. Beide können irren.';
    saveSummary.run(output.summary, confidence, 'Regeln des Servers und KI-Dienst', ticket);
    tell(ticket, 'Von einer KI außerhalb beurteilt');
  }

  const outside: OutsideAssessment = {
    isOn() {
      const { enabled, configured } = ai.keys.now('feedback');
      return assess !== undefined && enabled && configured;
    },
    isResting: () => failed?.revision === ai.keys.now('feedback').revision && clock.steady() - failed.at < BACKOFF,
    rest() {
      failed = { at: clock.steady(), revision: ai.keys.now('feedback').revision };
    },
    status() {
      const { enabled, configured, model, maxDailyCalls } = ai.keys.now('feedback');
      return { enabled: enabled && assess !== undefined, configured, model, maxDailyCalls, lastRun };
    },
    async next() {
      const key = ai.keys.open('feedback');
      if (!assess || !key || !outside.isOn()) return false;
      if (outside.isResting()) {
        noteRun(false, 'Der Dienst hat nicht geantwortet und wird in spätestens einer Stunde wieder gefragt');
        return false;
      }
      const waiting = jobs.unassessed();
      if (!waiting) {
        noteRun(true, 'Keine neuen Rückmeldungen');
        return false;
      }
      const { ticket, ...report } = waiting;
      const { model, maxDailyCalls: most } = ai.keys.now('feedback');
      jobs.begin(ticket);
      const end = await ai.calls.once({
        purpose: 'feedback',
        job: ticket,
        uses: [{ of: 'feedback', per: 'day', most }],
        ask: (call) =>
          withTimeout(assess(report, { key, model, call }), TIMEOUT).catch((error) => {
            outside.rest();
            throw error;
          }),
        keep: (given) => keep(ticket, given),
      });
      if (end === 'outcome-unknown') jobs.lost(ticket, LOST);
      else if (end !== 'done') jobs.putBack(ticket);
      if (end === 'done') noteRun(true, 'Eine Rückmeldung beurteilt');
      else if (end === 'limit') noteRun(true, 'Tageslimit erreicht; der Rest wartet auf morgen');
      else noteRun(false, 'Der Dienst hat nicht geantwortet');
      return end === 'done' || end === 'outcome-unknown';
    },
  };
  return outside;
}
