// What operators are answered.
import { object } from 'valibot';
import type { CONSOLE_ACTIONS, ConsoleActions } from '../../app/shared/console/console-actions.ts';
import type { Answers } from '../actions.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { seconds } from '../seconds.ts';

export function consoleAnswers({ roleOf, clock }: Ground): Answers<ConsoleActions, typeof CONSOLE_ACTIONS> {
  const toCome = {
    takes: object({}),
    run: (): never => {
      throw Refused.of('Dieser Bereich ist noch nicht verfügbar.', 503);
    },
  };
  return {
    'admin-status': {
      takes: object({}),
      run: (_, { member }) => ({
        role: roleOf(member),
        permissions: { effective: {}, revision: '' },
        pages: [],
        twoFactor: { required: false, setupRequired: false },
        displaySettings: { pollMs: 5000, requestTimeoutMs: 15_000 },
        serverTime: seconds(clock.now()),
      }),
    },
    'admin-nav-health': toCome,
    'admin-refresh-all': toCome,
    'admin-users': toCome as never,
    'admin-user-detail': toCome as never,
    'admin-user-update': toCome as never,
    'admin-guests': toCome as never,
    'admin-restrict': toCome as never,
  };
}
