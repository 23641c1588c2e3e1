// Help for who is stuck.
import { join } from 'node:path';
import { guideFile } from '../../shared/support/guide-file.ts';
import { UserError } from '../../shared/user-error.ts';
import { captureAccount } from '../settings/account-session.ts';
import type { App } from '../startup/app.ts';
import { resolveLanguage } from '../ui/i18n/language.ts';
import { answer, type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';
import { createHelpClient } from './help-client.ts';

export interface Support {
  readonly requests: HandlersOf<'help' | 'user-guide'>;
}

export function openSupport(app: App): Support {
  const { config, program, system } = app;
  const ask = createHelpClient(app.fetch);
  return {
    requests: {
      help: {
        check: unchecked,
        run: (input) => ask(input, { serverUrl: config.serverUrl, session: captureAccount(config) }),
      },
      'user-guide': {
        check: nothing,
        run: () =>
          answer(async () => {
            const language = resolveLanguage(app.language.preferred(), app.systemLanguage);
            await system.openPath(join(program.guide, guideFile(language))).catch((cause) => {
              throw new UserError('Die Anleitung konnte nicht geöffnet werden.', { cause });
            });
            return { ok: true as const };
          }),
      },
    },
  };
}
