// What an area gets of the console around it: the reader's rights, the way to the server, and the status line.
import type { ConsolePage } from '../../../../shared/console/pages.ts';
import { host } from '../host.ts';
import type { Activation } from '../page.ts';
import type { Call } from './calls.ts';
import type { Notice } from './notice.ts';
import type { Session } from './session.ts';
import type { GivenPage } from './stage.ts';

export interface GivenParts {
  readonly session: Session;
  readonly call: Call;
  readonly notice: Notice;
  activation(): Activation | undefined;
  may(right: string): boolean;
  go(page: ConsolePage): void;
  failed(error: unknown): void;
  /** What failed here last is over. */
  worked(): void;
}

export const givenPage = ({ session, call, notice, activation, may, go, failed, worked }: GivenParts): GivenPage => ({
  get role() {
    return session.rights.role;
  },
  ask: session.askInside,
  call,
  may,
  maySensitive: (right) => may(right) && activation()?.ready === true,
  whenOpen: session.whenOpen,
  get offline() {
    return host.offline;
  },
  mayOpen: (page) => session.rights.pages.includes(page),
  go,
  rightsChanged: session.refreshRights,
  failed,
  trying() {
    const before = notice.shown;
    return () => {
      // A failure that came meanwhile is still to be read.
      if (notice.shown !== before) return;
      if (before?.error) notice.hide();
      worked();
    };
  },
});
