// The operators' last rules. While there is no server, a page makes its own message by them.

import type { Surface } from '../../../shared/support/help.ts';
import {
  type ErrorCode,
  type OperatorMessage,
  type OperatorPollReply,
  type OperatorSettings,
  RULES_HOLD,
  SHORTEST_COOLDOWN,
} from '../../../shared/support/service-messages.ts';
import type { Language } from '../../../shared/texts/language.ts';
import { randomId } from './host.ts';

const HOUR = 3_600_000;

export function createRules({ now }: { readonly now: () => number }) {
  let known: Partial<OperatorPollReply> = {};
  let validUntil = 0;
  const last = new Map<ErrorCode, number>();
  let made: readonly number[] = [];
  const cooldownOf = (code: ErrorCode) => known.rules?.[code]?.cooldownSeconds ?? SHORTEST_COOLDOWN;

  return {
    get revision(): number {
      return known.settingsRevision ?? -1;
    },
    get pollSeconds(): number | undefined {
      return known.pollSeconds;
    },
    cooldownOf,
    /** What a reply leaves out is as before. */
    take(reply: OperatorPollReply): void {
      const { rules = known.rules, templates = known.templates } = reply;
      known = { ...reply, ...(rules && { rules }), ...(templates && { templates }) };
      const holds = reply.rulesValidUntil - reply.serverTime;
      validUntil = now() + Math.min(Math.max(holds || 0, 0), RULES_HOLD) * 1000;
    },
    forget(): void {
      known = {};
      validUntil = 0;
    },
    shown: (code: ErrorCode): void => void last.set(code, now()),
    messageFor(code: ErrorCode, surface: Surface, wanted: Language): OperatorMessage | undefined {
      const rule = known.rules?.[code];
      const template: OperatorSettings['templates'][string] | undefined = known.templates?.[rule?.template ?? ''];
      if (now() >= validUntil || !rule?.enabled || !template || !rule.platforms.includes(surface)) return undefined;
      if (now() - (last.get(code) ?? Number.NEGATIVE_INFINITY) < cooldownOf(code) * 1000) return undefined;
      made = made.filter((at) => now() - at < HOUR);
      if (made.length >= (known.maxAutomaticPerHour ?? 0)) return undefined;
      made = [...made, now()];
      last.set(code, now());
      const language = template.texts[wanted] ? wanted : 'de';
      const words = template.texts[language] ?? template.texts.de;
      const published = Math.floor(now() / 1000);
      const expires = published + Math.min(rule.ttlSeconds, RULES_HOLD);
      const { severity, action } = template;
      return {
        id: randomId(),
        kind: 'local',
        severity,
        action,
        ...words,
        language,
        errorCode: code,
        published,
        expires,
      };
    },
  };
}
