// What the system tells of updates, and the way to try whether it does.
import type { Timers } from '../../../platform/time/timers.ts';
import type { NotificationTarget } from '../../shared/notices/notification-link.ts';
import type { Notices } from '../notices/notices-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import { type HandlersOf, nothing } from '../windows/handlers.ts';
import type { LogEvent } from './lifecycle-log.ts';
import { createUpdateNotifier, type UpdateNotifier } from './update-notifier.ts';

const UPDATES: NotificationTarget = { type: 'updates', id: '', item: '', owner: '' };

export interface UpdateNoticeParts {
  readonly config: Pick<AppSettings, 'lastNotifiedUpdateBuild'>;
  /** Asked for only when a notice is due: the notices need the updates themselves. */
  notices(): Pick<Notices, 'raise' | 'playSound' | 'tray'>;
  /** The system's own settings. Fails when nothing opens them. */
  openSettings(): Promise<void>;
  readonly clock: Timers & { now(): number };
  readonly log: LogEvent;
  readonly t: Translator;
  save(): void;
}

export interface UpdateNotices extends UpdateNotifier {
  readonly requests: HandlersOf<'test-notice' | 'notification-settings'>;
}

export function createUpdateNotices(parts: UpdateNoticeParts): UpdateNotices {
  const { clock, config, log, notices, t } = parts;
  const notifier = createUpdateNotifier({
    clock,
    t,
    report: log,
    show: (text) => notices().raise(text, UPDATES),
    fallback: (text) => notices().tray.balloon(text),
    rememberBuild(build) {
      config.lastNotifiedUpdateBuild = build;
      parts.save();
      log('update-notification-accepted');
    },
    onAccepted: () => notices().playSound('update'),
  });

  let closeTest = () => {};
  async function test() {
    closeTest();
    closeTest = () => {};
    const testNotification = notices().raise(
      {
        title: t('Tivora · Benachrichtigungstest'),
        body: t('Klicke hier, um die Update-Einstellungen in Tivora zu öffnen.'),
      },
      UPDATES,
    );
    notices().playSound('update');
    const close = await testNotification;
    if (close) {
      closeTest = close;
      return { ok: true } as const;
    }
    log('notification-test-failed');
    return { ok: false, error: 'Windows konnte die Testmeldung nicht annehmen.' } as const;
  }

  return {
    ...notifier,
    requests: {
      'test-notice': { check: nothing, run: test },
      'notification-settings': {
        check: nothing,
        run: () =>
          parts.openSettings().then(
            () => ({ ok: true }),
            () => ({ ok: false }),
          ),
      },
    },
  };
}
