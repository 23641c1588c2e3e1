// The worker that has feedback assessed outside, as the console shows it and the review interface sets it up.
import { literal, maxLength, object, pipe, regex, string, trim, union } from 'valibot';
import { type AiWorker, KEY_LENGTH, MODEL, MOST_CALLS } from '../../../app/shared/console/ai-actions.ts';
import { isFresh, secondsOf } from '../../../app/shared/console/formats.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { revision, whole } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import type { ReviewPart } from '../review/parts.ts';

const SCOPE =
  'Fasst neue Rückmeldungen zusammen und schlägt Änderungen vor. Nach außen gehen nur Bereich, Version und Text.';
const APPLIES =
  'Kleine Korrekturen an den Webseiten kommen von selbst in den Arbeitsstand. Veröffentlicht wird davon nichts ohne dich.';
const PROPOSES = 'Nichts davon wird hier angewandt oder veröffentlicht.';
const ALONE = 'Kein Dienst angeschlossen: Der Server beurteilt nach festen Regeln.';

const config = union([
  object({ revision, enabled: literal(false) }),
  object({
    revision,
    enabled: literal(true),
    apiKey: pipe(string(), maxLength(KEY_LENGTH), trim()),
    model: pipe(string(), regex(new RegExp(`^${MODEL}$`))),
    maxDailyCalls: whole(1, MOST_CALLS),
    password: string(),
  }),
]);

type Worker = Pick<Ground, 'ai' | 'assess' | 'clock' | 'feedback' | 'implement'>;

export async function feedbackWorker({ ai, assess, clock, feedback, implement }: Worker): Promise<AiWorker> {
  const { enabled, configured, model, maxDailyCalls: limit, lastRun } = feedback.outside.status();
  const lastRunAt = secondsOf(lastRun.at);
  const used = ai.uses.now('feedback', 'day');
  const stateNow = (): AiWorker['state'] => {
    if (!enabled || !configured) return 'paused';
    if (ai.calls.latest('feedback')?.state === 'running') return 'analyzing';
    if (lastRun.ok === false) return 'error';
    return isFresh(lastRunAt, seconds(clock.now())) ? 'ready' : 'unconfirmed';
  };
  const state = stateNow();
  return {
    id: 'feedback',
    name: 'Feedback-KI',
    state,
    health: state === 'error' ? 'critical' : state === 'unconfirmed' ? 'attention' : 'ok',
    scope: [SCOPE, implement ? APPLIES : PROPOSES, assess ? '' : ALONE].join(' ').trim(),
    model,
    enabled,
    configured,
    configurationRevision: ai.keys.now('feedback').revision,
    lastRun: lastRunAt === null ? {} : { at: lastRunAt },
    usage: {
      used,
      remaining: Math.max(0, limit - used),
      limit,
      day: new Date(clock.now()).toISOString().slice(0, 10),
      // Nobody can test the connection: each call is for something that somebody reported.
      connectionTestsToday: 0,
      otherReservedAttemptsToday: used,
    },
    analyses: await feedback.jobs.counts(),
  };
}

export const feedbackWorkerPart = ({ ai, assess, corrections, feedback, proofs }: Ground): ReviewPart => ({
  workspace: () => ({ worker: feedback.outside.status() }),
  answers: {
    'worker-config': {
      takes: config,
      async first(accessChange, { member, log, afterwards }) {
        const target = { kind: 'ai-access', id: 'feedback' };
        log(target);
        if (accessChange.enabled) {
          if (!assess) {
            throw Refused.of('Auf diesem Server ist kein Dienst angeschlossen, der Feedback beurteilt.');
          }
          if (!accessChange.apiKey && !ai.keys.open('feedback'))
            throw Refused.of('Bitte einen API-Schlüssel eingeben.');
          await proofs.own(member, accessChange.password);
        }
        return () => {
          const { revision, enabled } = accessChange;
          const { before, after } = ai.keys.change('feedback', revision, {
            enabled,
            ...(accessChange.enabled && {
              model: accessChange.model,
              maxDailyCalls: accessChange.maxDailyCalls,
              ...(accessChange.apiKey && { key: accessChange.apiKey }),
            }),
          });
          log(target, before, after);
          if (enabled) for (const { schedule } of [feedback, corrections]) afterwards(() => schedule.go());
          return {};
        };
      },
    },
  },
});
