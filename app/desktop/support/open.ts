// Help for users who are stuck.
import { join } from 'node:path';
import { machine } from '../../../platform/system/machine.ts';
import { openOnce } from '../../../platform/system/open-once.ts';
import type { AppState } from '../../shared/app-state.ts';
import { guideFile } from '../../shared/site-pages.ts';
import { resolveLanguage } from '../../shared/texts/language.ts';
import { releaseInfo } from '../../shared/updates/release-info.ts';
import { UserError } from '../../shared/user-error.ts';
import { captureAccount } from '../settings/account-session.ts';
import type { App } from '../startup/app.ts';
import { answer, type HandlersOf, nothing, unchecked } from '../windows/handlers.ts';
import { installFeedback } from './feedback.ts';
import { createHelpClient } from './help-client.ts';
import { createMessages, type Messages } from './messages.ts';

export interface Support {
  readonly requests: HandlersOf<'help' | 'user-guide'> & ReturnType<typeof installFeedback> & Messages['requests'];
  state(): Pick<AppState, 'confirmedMessages'>;
}

export function openSupport(app: App): Support {
  const { config, program, system } = app;
  const ask = createHelpClient(app.fetch);
  const openGuide = openOnce(system.openPath);
  const feedback = installFeedback({
    config,
    fetch: app.fetch,
    version: program.version,
    designVersion: releaseInfo.designVersion ?? 'D1',
    platform: system.platform,
    ...machine(),
    engine: () => app.appWindows.shell?.engineVersion ?? '',
    windowOf: (key) => app.workspace.windowOf(key) ?? app.appWindows.main,
  });
  const messages = createMessages({
    config,
    now: Date.now,
    isFocused: () => app.appWindows.main?.focused === true,
    raise: (id) =>
      app.notices.raise(
        {
          title: app.t('Tivora · Wichtige Betriebsmeldung'),
          body: app.t('Eine wichtige Betriebsmeldung wartet in Tivora. Klicke hier, um sie zu öffnen.'),
        },
        { type: 'operator', id, item: '', owner: '' },
      ),
    save: () => app.save.quietly(),
    push: () => app.push(),
  });
  return {
    state: messages.state,
    requests: {
      ...feedback,
      ...messages.requests,
      help: unchecked((input) => ask(input, { serverUrl: config.serverUrl, session: captureAccount(config) })),
      'user-guide': {
        check: nothing,
        run: () =>
          answer(async () => {
            const language = resolveLanguage(app.language.preferred(), app.systemLanguage);
            await openGuide(join(program.guide, guideFile(language))).catch((cause) => {
              throw new UserError('Die Anleitung konnte nicht geöffnet werden.', { cause });
            });
            return { ok: true as const };
          }),
      },
    },
  };
}
