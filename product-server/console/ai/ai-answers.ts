// What operators are answered about services outside. Reading it asks none of them.
import { maxLength, object, picklist, pipe, string, transform } from 'valibot';
import {
  type AI_ACTIONS,
  type AiActions,
  type AiOverview,
  CREDENTIAL_SLOTS,
  KEY_LENGTH,
  PROJECT_LABEL_LENGTH,
} from '../../../app/shared/console/ai-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import { whole } from '../../shapes.ts';
import { HELP_SETTINGS, helpSettingsOf } from '../../support/help-settings.ts';
import type { Area } from '../console-answers.ts';
import { credentials, purposeAccounting } from './credentials.ts';
import { feedbackWorker } from './feedback-worker.ts';
import { helpAssistant, helpWorker } from './help-worker.ts';

const trimmed = (most: number) =>
  pipe(
    string(),
    transform((text) => text.trim()),
    maxLength(most),
  );

export function aiArea(ground: Ground): Area<AiActions, typeof AI_ACTIONS> {
  const { ai, clock, help, assess, develop, project, settings } = ground;
  const assistant = helpSettingsOf(settings);

  function issues({ workers = [] }: AiOverview): string[] {
    if (!help && !assess && !develop) {
      return ['Auf diesem Server ist kein KI-Dienst angeschlossen. Es wird nichts gesendet.'];
    }
    const { enabled, voiceEnabled } = assistant.now().values;
    const lacks = (slot: (typeof CREDENTIAL_SLOTS)[number]) => !ai.keys.now(slot).configured;
    return [
      help && enabled && lacks('help') && 'Die Produkthilfe hat noch keinen eigenen Projektschlüssel.',
      help?.transcribe &&
        voiceEnabled &&
        lacks('help-voice') &&
        'Die Spracheingabe hat noch keinen eigenen Projektschlüssel.',
      ...workers.map(
        ({ name, enabled, configured, usage }) =>
          enabled && configured && usage.remaining === 0 && `${name}: Das Tageslimit ist erreicht.`,
      ),
    ].filter((issue) => typeof issue === 'string');
  }

  return {
    answers: {
      'admin-ai': {
        takes: object({}),
        async run() {
          const agents = project.jobs();
          const overview: AiOverview = {
            projectStatus: project.status(),
            purposeAccounting: purposeAccounting(ground),
            credentials: credentials(ground),
            workers: [await feedbackWorker(ground), helpWorker(ground)],
            helpAssistant: helpAssistant(ground),
            accounting: { note: 'Jeder Versuch zählt, bevor etwas gesendet wird, auch über Neustarts.' },
            registry: { active: agents.filter(({ fresh, state }) => fresh && state === 'working').length },
            agents,
            at: seconds(clock.now()),
          };
          return { issues: issues(overview), ...overview };
        },
      },
      'admin-ai-credential-save': {
        takes: object({
          slot: picklist(CREDENTIAL_SLOTS),
          mode: picklist(['replace', 'delete']),
          revision: whole(0, Number.MAX_SAFE_INTEGER),
          apiKey: trimmed(KEY_LENGTH),
          projectLabel: trimmed(PROJECT_LABEL_LENGTH),
        }),
        run({ slot, mode, revision, apiKey, projectLabel }, { log }) {
          const target = { kind: 'ai-access', id: slot };
          log(target);
          if (mode === 'replace' && !apiKey) throw Refused.of('Bitte einen neuen Projektschlüssel eingeben.');
          const wanted = { key: mode === 'replace' ? apiKey : '', projectLabel };
          const { before, after } =
            slot === 'feedback' && mode === 'delete'
              ? ai.keys.change(slot, revision, { ...wanted, enabled: false })
              : ai.keys.change(slot, revision, wanted);
          log(target, before, after);
          return {};
        },
      },
      'admin-help-assistant-save': {
        takes: HELP_SETTINGS,
        run(wanted, { log }) {
          const target = { kind: 'setting', id: 'help-assistant' };
          log(target);
          const { revision, values } = assistant.now();
          if (wanted.walkthroughEnabled) {
            throw Refused.of('Rundgänge öffnen sich in Tivora nie von selbst. Das lässt sich nicht einschalten.', 409);
          }
          if (wanted.voiceEnabled && !values.voiceEnabled && !help?.transcribe) {
            throw Refused.of('Auf diesem Server ist kein Dienst angeschlossen, der Sprache in Text umwandelt.', 409);
          }
          const { before, after } = assistant.change(revision, wanted);
          log(target, before, after);
          return {};
        },
      },
    },
  };
}
