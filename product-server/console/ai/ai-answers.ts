// What operators are answered about services outside. To read it, none of these is asked.
import { exactOptional, maxLength, object, picklist, pipe, string, trim } from 'valibot';
import {
  type AI_ACTIONS,
  type AiActions,
  CREDENTIAL_SLOTS,
  KEY_LENGTH,
  PROJECT_LABEL_LENGTH,
} from '../../../app/shared/console/ai-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { revision } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import { HELP_SETTINGS, helpSettingsOf } from '../../support/help-settings.ts';
import type { Area } from '../console-answers.ts';
import { credentials, purposeAccounting } from './credentials.ts';
import { feedbackWorker } from './feedback-worker.ts';
import { helpAssistant, helpWorker } from './help-worker.ts';
import { ALONE, isAlone, issuesOf } from './issues.ts';

const trimmed = (most: number) => pipe(string(), trim(), maxLength(most));

export function aiArea(ground: Ground): Area<AiActions, typeof AI_ACTIONS> {
  const { ai, clock, codingAgent, help, settings, sourceJobs } = ground;
  const assistant = helpSettingsOf(settings);

  return {
    health: {
      ai() {
        const checkedAt = seconds(clock.now());
        const [message] = issuesOf(ground);
        return message ? { health: 'attention', checkedAt, message } : { health: 'ok', checkedAt };
      },
    },
    answers: {
      'admin-ai': {
        takes: object({ sourceDigest: exactOptional(string()) }),
        async run({ sourceDigest }, { rights }) {
          const agents = codingAgent.jobs();
          return {
            isAlone: isAlone(ground),
            issues: issuesOf(ground),
            ...(isAlone(ground) && { notice: ALONE }),
            projectStatus: codingAgent.status(),
            purposeAccounting: purposeAccounting(ground),
            credentials: credentials(ground),
            workers: [await feedbackWorker(ground), helpWorker(ground)],
            helpAssistant: helpAssistant(ground),
            accounting: { note: 'Jeder Versuch zählt, bevor etwas gesendet wird, auch über Neustarts.' },
            developmentWorker: await sourceJobs.worker(rights.role === 'owner', sourceDigest),
            registry: { active: agents.filter(({ fresh, state }) => fresh && state === 'working').length },
            agents,
            at: seconds(clock.now()),
          };
        },
      },
      'admin-ai-credential-save': {
        takes: object({
          slot: picklist(CREDENTIAL_SLOTS),
          mode: picklist(['replace', 'delete']),
          revision,
          apiKey: trimmed(KEY_LENGTH),
          projectLabel: trimmed(PROJECT_LABEL_LENGTH),
        }),
        run({ slot, mode, revision, apiKey, projectLabel }, { log }) {
          const target = { kind: 'ai-access', id: slot };
          log(target);
          if (mode === 'replace' && !apiKey) throw Refused.of('Bitte einen neuen Projektschlüssel eingeben.');
          const wanted = { key: mode === 'replace' ? apiKey : '', projectLabel };
          // Where there was no key, such as after a restore, another one alone starts nothing that costs money.
          const rests = mode === 'delete' || !ai.keys.open(slot);
          const { before, after } =
            slot === 'feedback' && rests
              ? ai.keys.change(slot, revision, { ...wanted, enabled: false })
              : ai.keys.change(slot, revision, wanted);
          log(target, before, after);
          return {};
        },
      },
      'admin-help-assistant-save': {
        takes: object({ ...HELP_SETTINGS.entries, revision: exactOptional(revision) }),
        run({ revision: seen, ...wanted }, { log }) {
          const target = { kind: 'setting', id: 'help-assistant' };
          log(target);
          const { revision, values } = assistant.now();
          if (wanted.walkthroughEnabled) {
            throw Refused.of('Rundgänge öffnen sich in Tivora nie von selbst. Das lässt sich nicht einschalten.');
          }
          if (wanted.voiceEnabled && !values.voiceEnabled && !help?.transcribe) {
            throw Refused.of('Auf diesem Server ist kein Dienst angeschlossen, der Sprache in Text umwandelt.');
          }
          const { before, after } = assistant.change(seen ?? revision, wanted);
          log(target, before, after);
          return {};
        },
      },
    },
  };
}
