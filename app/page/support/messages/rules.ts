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
  let latestReply: Partial<OperatorPollReply> = {};
  let validUntil = 0;
  const lastShownAt = new Map<ErrorCode, number>();
  let recentMessageTimes: readonly number[] = [];
  const cooldownOf = (code: ErrorCode) => latestReply.rules?.[code]?.cooldownSeconds ?? SHORTEST_COOLDOWN;

  return {
    get revision(): number {
      return latestReply.settingsRevision ?? -1;
    },
    get pollSeconds(): number | undefined {
      return latestReply.pollSeconds;
    },
    cooldownOf,
    /** What a reply leaves out is as before. */
    take(reply: OperatorPollReply): void {
      const { rules = latestReply.rules, templates = latestReply.templates } = reply;
      latestReply = { ...reply, ...(rules && { rules }), ...(templates && { templates }) };
      const holds = reply.rulesValidUntil - reply.serverTime;
      validUntil = performance.now() + Math.min(Math.max(holds || 0, 0), RULES_HOLD) * 1000;
    },
    forget(): void {
      latestReply = {};
      validUntil = 0;
    },
    shown: (code: ErrorCode): void => void lastShownAt.set(code, performance.now()),
    messageFor(code: ErrorCode, surface: Surface, preferredLanguage: Language): OperatorMessage | undefined {
      const rule = latestReply.rules?.[code];
      const template: OperatorSettings['templates'][string] | undefined = latestReply.templates?.[rule?.template ?? ''];
      const at = performance.now();
      if (at >= validUntil || !rule?.enabled || !template || !rule.platforms.includes(surface)) return undefined;
      if (at - (lastShownAt.get(code) ?? Number.NEGATIVE_INFINITY) < cooldownOf(code) * 1000) return undefined;
      recentMessageTimes = recentMessageTimes.filter((before) => at - before < HOUR);
      if (recentMessageTimes.length >= (latestReply.maxAutomaticPerHour ?? 0)) return undefined;
      recentMessageTimes = [...recentMessageTimes, at];
      lastShownAt.set(code, at);
      const language = template.texts[preferredLanguage] ? preferredLanguage : 'de';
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
