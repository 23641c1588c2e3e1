// Tells of a new version once in each run: with a notification of the system, where none appears at the tray icon, and
// where that fails too, later.
import type { Timers } from '../../../platform/time/timers.ts';
import { versionLabel } from '../../shared/updates/release-info.ts';
import type { NoticeText } from '../notices/raise-notice.ts';
import type { Translator } from '../startup/native-ui-language.ts';
import type { LogEvent } from './lifecycle-log.ts';
import type { UpdateItem } from './release-feed.ts';

const TIMEOUT = 10_000;
const PAUSE = 300_000;

export interface UpdateNotifierParts {
  /** Shows a notification. Gives the way to take it back, or nothing when the desktop refused it. */
  show(text: NoticeText): Promise<(() => void) | undefined>;
  /** Shows the text at the tray icon. False when there is none. */
  fallback(text: NoticeText): boolean;
  rememberBuild(build: number): void;
  onAccepted(): void;
  readonly report: LogEvent;
  readonly t: Translator;
  readonly clock: Timers & { now(): number };
}

export interface UpdateNotifier {
  notify(item: UpdateItem | undefined): void;
  dispose(): void;
}

export function createUpdateNotifier(parts: UpdateNotifierParts): UpdateNotifier {
  const { clock, report, t } = parts;
  let announcing = 0;
  let accepted = 0;
  let failedAt = Number.NEGATIVE_INFINITY;
  let disposed = false;
  /** Takes the latest notification back. */
  let dropLatest = () => {};

  function announce(build: number, text: NoticeText): void {
    dropLatest();
    let open = true;
    const accept = (event: string) => {
      report(event);
      accepted = build;
      parts.rememberBuild(build);
      parts.onAccepted();
    };
    const onFailed = () => {
      if (!open) return;
      open = false;
      cancel();
      report('update-toast-unconfirmed');
      if (parts.fallback(text)) return accept('update-tray-notification-requested');
      announcing = 0;
      failedAt = clock.now();
    };
    const cancel = clock.after(TIMEOUT, onFailed);
    let close: (() => void) | undefined;
    dropLatest = () => {
      open = false;
      cancel();
      close?.();
    };
    parts.show(text).then((shown) => {
      if (!shown) return onFailed();
      // The notification comes too late: it was given up, or another one has taken its place.
      if (!open) return shown();
      open = false;
      close = shown;
      cancel();
      accept('update-toast-accepted');
    }, onFailed);
  }

  return {
    notify(item) {
      const { build = 0, version = '' } = item ?? {};
      const isNews = Number.isSafeInteger(build) && build > Math.max(accepted, announcing);
      if (disposed || !isNews || Math.abs(clock.now() - failedAt) < PAUSE) return;
      announcing = build;
      announce(build, {
        title: t('Tivora: Update verfügbar'),
        body: t('Version {version} ist bereit. Klicke hier, um das Update zu öffnen.', {
          version: versionLabel(version, build),
        }),
      });
    },
    dispose() {
      disposed = true;
      dropLatest();
    },
  };
}
