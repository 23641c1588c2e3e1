// The public help assistant, as the console shows it.
import type { AiWorker, HelpAssistantOverview } from '../../../app/shared/console/ai-actions.ts';
import { GUIDE } from '../../../app/shared/support/guide/guide.ts';
import { releaseInfo } from '../../../app/shared/updates/release-info.ts';
import type { Ground } from '../../endpoint.ts';
import { hashOf } from '../../hash.ts';
import { seconds } from '../../seconds.ts';
import { openHelpOutside } from '../../support/help-outside.ts';
import { HELP_SERIAL, helpSettingsOf } from '../../support/help-settings.ts';

type Help = Pick<Ground, 'ai' | 'clock' | 'help' | 'published' | 'settings'>;

/** The revision changes with the guide. */
const REVISION = hashOf(JSON.stringify(GUIDE)).slice(0, 12);

export function helpAssistant(ground: Help): HelpAssistantOverview {
  const { ai, clock, help, published, settings } = ground;
  const { revision, values } = helpSettingsOf(settings).now();
  const remainingOf = (most: number, used: number) => Math.max(0, most - used);
  const questions = ai.uses.now('help', 'day');
  const spoken = ai.uses.now('voice-seconds', 'day');
  const source = (slot: 'help' | 'help-voice') => {
    const { configured, projectLabel } = ai.keys.now(slot);
    return configured ? ['Eigener Schlüssel', projectLabel].filter(Boolean).join(' · ') : '';
  };
  const version = published?.()?.version;
  return {
    settings: {
      ...values,
      serial: HELP_SERIAL,
      configured: ai.keys.now('help').configured,
      credentialSource: source('help'),
      voiceCredentialSource: source('help-voice'),
      credentialMigrationRequired: false,
    },
    revision,
    usage: {
      used: questions,
      remaining: remainingOf(values.maxDailyCalls, questions),
      monthlyTokensRemaining: remainingOf(values.monthlyTokenLimit, ai.uses.now('help-tokens', 'month')),
      at: seconds(clock.now()),
    },
    knowledge: { documents: GUIDE.length, version: releaseInfo.version, revision: REVISION },
    ...(version && { publicProductVersion: version }),
    preparedProductVersion: releaseInfo.version,
    voicePublished: openHelpOutside(ground).listens,
    voiceUsage: {
      usedSeconds: spoken,
      remainingSeconds: remainingOf(values.voiceDailySeconds, spoken),
      monthlyRemainingSeconds: remainingOf(values.voiceMonthlySeconds, ai.uses.now('voice-seconds', 'month')),
    },
    scope: 'Beantwortet Fragen zu Tivora mit der öffentlichen Anleitung. Fragen und Aufnahmen behält der Server nicht.',
    deploymentNote: help
      ? 'Ist ein Limit erreicht oder fehlt der Schlüssel, antwortet die Anleitung.'
      : 'Auf diesem Server ist kein Dienst angeschlossen: Es antwortet die Anleitung.',
    costNote:
      'Jede Frage zählt mit so vielen Tokens, wie sie höchstens verbrauchen durfte. Das ist kein Rechnungsbetrag.',
  };
}

/** The cockpit shows only this of the assistant; the rest is in its own panel. */
export function helpWorker(ground: Help): AiWorker {
  const { ai, clock } = ground;
  const { settings, usage, scope } = helpAssistant(ground);
  const isOn = openHelpOutside(ground).isOn;
  return {
    id: 'public-help',
    name: 'Tivora-KI',
    state: isOn ? 'ready' : 'paused',
    health: isOn && usage.remaining === 0 ? 'attention' : 'ok',
    scope,
    model: settings.model,
    enabled: settings.enabled,
    configured: settings.configured,
    configurationRevision: ai.keys.now('help').revision,
    lastRun: {},
    usage: {
      used: usage.used,
      remaining: usage.remaining,
      limit: settings.maxDailyCalls,
      day: new Date(clock.now()).toISOString().slice(0, 10),
      connectionTestsToday: 0,
      otherReservedAttemptsToday: usage.used,
    },
  };
}
