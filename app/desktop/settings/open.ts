// The settings file as the whole app sees it: one way to write it, and the requests that change what stands there.
import { markSessionWorkspace } from '../../shared/workspace/session-pages.ts';
import type { App } from '../startup/app.ts';
import { isInSight } from '../windows/open.ts';
import { createSave, type SaveSettings } from './save-settings.ts';
import { createSettingsRequests } from './settings-requests.ts';
import { keepPrivate, write } from './settings-store.ts';

export function openSave(app: App): SaveSettings {
  const { config, profiles, settings, shutdown, system } = app;
  /** Why the settings can't be written, as the user has read it last. */
  let reportedProblem = '';
  const save = createSave(
    {
      config,
      secrets: system.secrets,
      pairing: settings.pairing,
      markSession: () =>
        markSessionWorkspace(config.workspace, app.chat.rooms.sessionPages, app.chat.rooms.manualPages),
      snapshot: profiles.snapshot,
      write: (value) => write(settings.file, value),
      keepPrivate(isSignedOut) {
        const { anonymous, chatDisabled, chatIdentity, paused } = config;
        keepPrivate(settings.file, isSignedOut, profiles.key(), { anonymous, chatDisabled, chatIdentity, paused });
      },
      report(problem) {
        const { message } = problem;
        // Each change of a tab tries to save again: a user who has closed the error needn't read it each time.
        if (message === reportedProblem && !app.chat.error()) return;
        reportedProblem = message;
        console.error(problem);
        app.chat.setError(message);
      },
      recovered({ message }) {
        reportedProblem = '';
        app.chat.forgetError(message);
      },
    },
    app.clock,
  );
  shutdown.add('settings', () => {
    config.endedHidden = app.appWindows.main?.visible === false && !isInSight(app);
    save();
  });
  return save;
}

export const settingsRequests = (app: App): ReturnType<typeof createSettingsRequests> =>
  createSettingsRequests({
    config: app.config,
    profiles: app.profiles,
    save: app.save,
    push: app.push,
    setLoginItem: () => app.entries.startWithSystem(app.config.autoStart),
    accountBusy: app.account.busy,
    cancelBrowserSignIn: () => app.account.cancelBrowserSignIn(),
    reconnect: app.chat.reconnect,
  });
