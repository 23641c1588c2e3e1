// The pages that ask for messages, as they were when they last did.
import type { Surface } from '../../app/shared/support/help.ts';
import type { ErrorCode, OperatorClientInfo } from '../../app/shared/support/service-messages.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { createExpiringMap } from '../expiring-map.ts';

const DAY = 86_400_000;
const FRESH = 300_000;

export interface Receiver {
  readonly account: string | undefined;
  readonly platform: Surface;
  readonly version: string | null;
  readonly appRepair: 0 | 1;
  readonly lastError: ErrorCode | '';
  readonly seen: number;
}

export interface Receivers {
  /** Whether the page asked within the last day. */
  isKnown(client: string): boolean;
  heard(client: OperatorClientInfo, account: string | undefined, error: ErrorCode | undefined): void;
  /** The newest receiver comes last. */
  all(): readonly (readonly [client: string, receiver: Receiver])[];
  isFresh(receiver: Receiver): boolean;
}

export function createReceivers(clock: Clock): Receivers {
  const receiversByClient = createExpiringMap<Receiver>(clock, DAY);
  return {
    isKnown: (client) => receiversByClient.get(client) !== undefined,
    heard({ client, platform, version, capabilities: { appRepair } }, account, error) {
      const lastError = error ?? receiversByClient.get(client)?.lastError ?? '';
      receiversByClient.set(client, { account, platform, version, appRepair, lastError, seen: clock.now() });
    },
    all: () => [...receiversByClient.all()],
    isFresh: ({ seen }) => Math.abs(clock.now() - seen) <= FRESH,
  };
}
