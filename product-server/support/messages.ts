// All that the server tells users beside what they tell each other, and what came of it.

import { isNewer } from '../../app/shared/browsers/plugin-versions.ts';
import type { MessageTargets } from '../../app/shared/console/messages-actions.ts';
import type { OperatorClientInfo } from '../../app/shared/support/service-messages.ts';
import type { BackgroundWork } from '../background-work.ts';
import type { Ground } from '../endpoint.ts';
import { scheduleEvery } from '../schedule.ts';
import type { Setting } from '../settings.ts';
import { type AutomaticMessages, openAutomaticMessages } from './automatic-messages.ts';
import { FIRST_SETTINGS } from './first-rules.ts';
import { type MessageSettings, messageSettings } from './message-schema.ts';
import { openReceipts, type Receipts } from './receipts.ts';
import { createReceivers, type Receivers } from './receivers.ts';
import { openWrittenMessages, type WrittenMessages } from './written-messages.ts';

const HOUR = 3_600_000;

export interface Messages {
  readonly written: WrittenMessages;
  readonly automatic: AutomaticMessages;
  readonly receipts: Receipts;
  readonly receivers: Receivers;
  readonly settings: Setting<MessageSettings>;
  /** The privacy page tells for how long it is known who read a message. */
  readonly forgetting: BackgroundWork;
}

export function openMessages(ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'settings'>): Messages {
  const written = openWrittenMessages(ground);
  const automatic = openAutomaticMessages(ground);
  function forget(): void {
    written.forgetReaders();
    automatic.forgetOld();
  }
  return {
    written,
    automatic,
    forgetting: scheduleEvery(forget, () => HOUR),
    receipts: openReceipts(ground),
    receivers: createReceivers(ground.clock),
    settings: ground.settings.of('service-messages', messageSettings, FIRST_SETTINGS),
  };
}

export function isFor(
  { mode, userIds, platforms, minVersion, maxVersion }: MessageTargets,
  { platform, version }: Pick<OperatorClientInfo, 'platform' | 'version'>,
  account: string | undefined,
): boolean {
  if (mode === 'users' && !userIds.includes(account ?? '')) return false;
  if (!platforms.includes(platform)) return false;
  if (minVersion && (!version || isNewer(minVersion, version))) return false;
  return !maxVersion || (version !== null && !isNewer(version, maxVersion));
}
