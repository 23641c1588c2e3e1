// What one should know first about the services outside, a sentence each.
import type { Ground } from '../../endpoint.ts';
import { helpSettingsOf } from '../../support/help-settings.ts';

export type Needs = Pick<Ground, 'ai' | 'help' | 'assess' | 'develop' | 'settings'>;

/** Whether no service is connected. Most servers have none, and nothing is wrong with that. */
export const isAlone = ({ help, assess, develop }: Needs): boolean => !help && !assess && !develop;

export const ALONE = 'Auf diesem Server ist kein KI-Dienst angeschlossen. Es wird nichts gesendet.';

export function issuesOf(ground: Needs): string[] {
  if (isAlone(ground)) return [];
  const { ai, help, assess, settings } = ground;
  const { enabled, voiceEnabled, maxDailyCalls } = helpSettingsOf(settings).now().values;
  const worker = ai.keys.now('feedback');
  const lacks = (slot: 'help' | 'help-voice') => !ai.keys.now(slot).configured;
  const issues = {
    'Die Produkthilfe hat noch keinen eigenen Projektschlüssel.': help && enabled && lacks('help'),
    'Die Spracheingabe hat noch keinen eigenen Projektschlüssel.':
      help?.transcribe && voiceEnabled && lacks('help-voice'),
    'Die Produkthilfe hat ihr Tageslimit erreicht: Bis morgen antwortet die Anleitung.':
      help && enabled && ai.uses.now('help', 'day') >= maxDailyCalls,
    'Die Feedback-KI hat ihr Tageslimit erreicht: Der Rest wartet auf morgen.':
      assess && worker.enabled && ai.uses.now('feedback', 'day') >= worker.maxDailyCalls,
    'Wie die letzte Auswertung von Feedback ausging, weiß niemand. Sie wird nicht wiederholt.':
      ai.calls.latest('feedback')?.state === 'outcome-unknown',
  };
  return Object.entries(issues).flatMap(([sentence, isSo]) => (isSo ? [sentence] : []));
}
