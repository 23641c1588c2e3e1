// The keys as the console shows them, and what is counted for each of them here.
import type {
  AiOverview,
  AiPurpose,
  ApiCredentialSlot,
  CredentialSlot,
} from '../../../app/shared/console/ai-actions.ts';
import { AI_LINKS } from '../../../app/shared/console/ai-links.ts';
import type { Ground } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import { helpSettingsOf } from '../../support/help-settings.ts';
import { isAlone, type Needs } from './issues.ts';

const NAMES: Readonly<Record<CredentialSlot, string>> = {
  help: 'Antworten der Produkthilfe',
  'help-voice': 'Spracheingabe der Produkthilfe',
  feedback: 'Auswertung von Feedback',
};
const SLOTS = Object.keys(NAMES) as CredentialSlot[];

const changedAt = (at: number) => (at > 0 ? seconds(at) : undefined);

export function credentials(ground: Needs): NonNullable<AiOverview['credentials']> {
  const { ai } = ground;
  return {
    note: 'Jeder Schlüssel liegt verschlüsselt auf dem Server und wird nie wieder angezeigt. An der Prüfkennung erkennst du, ob es noch derselbe ist.',
    slots: SLOTS.map((id): ApiCredentialSlot => {
      const { configured, projectLabel, fingerprint, keyChanged, revision } = ai.keys.now(id);
      const updatedAt = changedAt(keyChanged);
      return {
        id,
        name: NAMES[id],
        configured,
        projectLabel,
        ...(configured && { fingerprint }),
        ...(updatedAt && { updatedAt }),
        testNote: 'Nicht geprüft. Speichern fragt niemanden: Ob der Schlüssel gilt, zeigt der erste Aufruf.',
        revision,
        ...(isAlone(ground) && { unused: true }),
      };
    }),
  };
}

export function purposeAccounting({
  ai,
  clock,
  settings,
}: Pick<Ground, 'ai' | 'clock' | 'settings'>): NonNullable<AiOverview['purposeAccounting']> {
  const help = helpSettingsOf(settings).now().values;
  const worker = ai.keys.now('feedback');
  const today = (of: 'help' | 'voice-seconds' | 'feedback', most: number) => {
    const used = ai.uses.now(of, 'day');
    return [used, Math.max(0, most - used)] as const;
  };
  const calls = (of: 'help' | 'feedback', most: number) => {
    const [used, remaining] = today(of, most);
    return { used, remaining };
  };
  const [usedSeconds, remainingSeconds] = today('voice-seconds', help.voiceDailySeconds);
  const usageBySlot: Readonly<Record<CredentialSlot, Pick<AiPurpose, 'model' | 'localUsage' | 'usageMeaning'>>> = {
    help: {
      model: help.model,
      localUsage: calls('help', help.maxDailyCalls),
      usageMeaning: 'Gezählt wird jede Frage, die nach außen ging, auch wenn keine Antwort kam.',
    },
    'help-voice': {
      model: help.voiceModel,
      localUsage: { usedSeconds, remainingSeconds },
      usageMeaning: 'Gezählt wird die Länge jeder Aufnahme, die nach außen ging.',
    },
    feedback: {
      model: worker.model,
      localUsage: calls('feedback', worker.maxDailyCalls),
      usageMeaning: 'Gezählt wird jede Rückmeldung, die nach außen ging, auch wenn keine Antwort kam.',
    },
  };
  return {
    purposes: SLOTS.map((id) => {
      const { configured, projectLabel, keyChanged } = ai.keys.now(id);
      const credentialUpdatedAt = changedAt(keyChanged);
      return {
        id,
        name: NAMES[id],
        projectLabel,
        configured,
        ...usageBySlot[id],
        observedAt: seconds(clock.now()),
        ...(credentialUpdatedAt && { credentialUpdatedAt }),
        dashboardUrl: AI_LINKS.usage,
      };
    }),
    costsApi: {
      note: 'Die Abrechnung des Anbieters liest dieser Server nicht.',
      requires:
        'Dafür wäre ein eigener Verwaltungsschlüssel der Organisation nötig; die Schlüssel der Funktionen genügen nicht.',
      documentation: AI_LINKS.costs,
    },
  };
}
