// Messages that nobody wrote for the moment: a page reports an error, and gets what the rules have for it. They live
// in memory alone, as long as the pages that they are for.
import type { Surface } from '../../app/shared/support/help.ts';
import type { ErrorCode, OperatorEvent } from '../../app/shared/support/service-messages.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { newId } from '../new-id.ts';
import { seconds } from '../seconds.ts';
import { shortLived } from '../short-lived.ts';
import type { Said } from './message-shape.ts';

const HOUR = 3600;
const DAY = 24 * HOUR;

export interface AutomaticMessage extends Pick<Said['settings']['templates'][string], 'texts' | 'severity' | 'action'> {
  readonly id: string;
  readonly errorCode: ErrorCode;
  readonly published: number;
  readonly expires: number;
}

export function createAutomaticMessages(clock: Clock) {
  const events = shortLived<true>(clock, DAY * 1000);
  /** By whom they are for, the newest last. */
  const made = shortLived<readonly AutomaticMessage[]>(clock, DAY * 1000);
  const of = (scope: string) => made.get(scope) ?? [];

  return {
    of,
    /** Each event counts once, however often it is reported. */
    report(event: OperatorEvent, scope: string, platform: Surface, { settings }: Said): void {
      const { id, code, resolved } = event;
      if (events.get(`${scope} ${id}`)) return;
      events.set(`${scope} ${id}`, true);
      const rule = settings.rules[code];
      const template = rule && settings.templates[rule.template];
      if (resolved || !rule?.enabled || !template || !rule.platforms.includes(platform)) return;
      const now = seconds(clock.now());
      const since = (seconds: number) => of(scope).filter(({ published }) => published > now - seconds);
      if (since(rule.cooldownSeconds).some(({ errorCode }) => errorCode === code)) return;
      if (since(HOUR).length >= settings.maxAutomaticPerHour) return;
      const message = { id: newId(), errorCode: code, published: now };
      made.set(scope, [...since(DAY), { ...template, ...message, expires: now + rule.ttlSeconds }]);
    },
  };
}
