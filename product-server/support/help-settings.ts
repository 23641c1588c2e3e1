// How the help is set up: owners change it in the console, and it counts from the next question on.
import { boolean, maxLength, object, pipe, string, trim } from 'valibot';
import { HELP_BOUNDS, type HelpAssistantSettings, MODEL_LENGTH } from '../../app/shared/console/ai-actions.ts';
import { whole } from '../schemas.ts';
import type { Setting, Settings } from '../settings.ts';

/** The name by which operators and users speak of the assistant. */
export const HELP_SERIAL = 'KI.1.0.0.0';

const model = pipe(string(), trim(), maxLength(MODEL_LENGTH));
function bounded(name: keyof typeof HELP_BOUNDS) {
  const [least, most] = HELP_BOUNDS[name];
  return whole(least, most);
}

export const HELP_SETTINGS = object({
  enabled: boolean(),
  walkthroughEnabled: boolean(),
  model,
  voiceEnabled: boolean(),
  voiceModel: model,
  voiceDailySeconds: bounded('voiceDailySeconds'),
  voiceVisitorDailySeconds: bounded('voiceVisitorDailySeconds'),
  voiceMonthlySeconds: bounded('voiceMonthlySeconds'),
  maxDailyCalls: bounded('maxDailyCalls'),
  perVisitorDaily: bounded('perVisitorDaily'),
  monthlyTokenLimit: bounded('monthlyTokenLimit'),
  maxOutputTokens: bounded('maxOutputTokens'),
});

const START: HelpAssistantSettings = {
  enabled: true,
  walkthroughEnabled: false,
  model: '',
  voiceEnabled: false,
  voiceModel: '',
  voiceDailySeconds: 3600,
  voiceVisitorDailySeconds: 300,
  voiceMonthlySeconds: 36_000,
  maxDailyCalls: 500,
  perVisitorDaily: 30,
  monthlyTokenLimit: 5_000_000,
  maxOutputTokens: 800,
};

export const helpSettingsOf = (settings: Settings): Setting<HelpAssistantSettings> =>
  settings.of('help-assistant', HELP_SETTINGS, START);
