// Every question to the server's Second Layer, for whoever is signed in: busy servers are asked again, and an answer
// that comes after somebody else has signed in is nobody's.
import { randomBytes } from 'node:crypto';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { captureAccount, isSignedIn } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import {
  type Asker,
  type AskServer,
  askerOf,
  type ServerAction,
  type ServerReply,
  signInOf,
  TALKS_AWAY,
  toldOfTalks,
} from './ask-server.ts';
import { isRepeatable, isTalk } from './layer-action-sets.ts';

const BUSY = 503;
/** The pauses before the second and the third attempt, in milliseconds. A little chance keeps many apps apart. */
const PAUSES = [250, 500];
const CHANCE = 150;

export interface LayerRequestParts {
  readonly config: AppSettings;
  readonly ask: AskServer;
  /** Makes a request that may carry the token, and notices when the sign-in has ended. */
  withSession<Result>(session: ReturnType<typeof captureAccount>, request: () => Promise<Result>): Promise<Result>;
  random?(): number;
}

export interface LayerRequests {
  readonly device: string;
  request(action: ServerAction): Promise<ServerReply>;
  /** Whether others may see on which web pages this account is. Nothing until the server has told. */
  websiteVisible(): boolean | undefined;
  /** Goes straight to the server: this is the last word of an app that ends. */
  last(action: ServerAction): Promise<unknown>;
  /** From now on, nothing that is still under way has an effect. */
  close(): void;
}

export function createLayerRequests(parts: LayerRequestParts, clock: Timers = timers): LayerRequests {
  const { config, random = Math.random } = parts;
  const device = randomBytes(16).toString('hex');
  let closed = false;
  /** The reading mode, as told to the server for this sign-in. */
  let introduced: { readonly key: string; readonly done: Promise<unknown> } | undefined;
  let visible: { readonly key: string; readonly value: boolean } | undefined;

  const isStale = (from: Asker) => closed || signInOf(from) !== signInOf(config);
  const refuseStale = (from: Asker) => {
    if (isStale(from)) throw new UserError('Die Anmeldung wurde geändert. Bitte erneut öffnen.');
  };
  const ask = (from: Asker, action: ServerAction) =>
    parts.withSession(captureAccount(config), () => parts.ask(from, action));

  /** Tells the reading mode first, once for each sign-in: the server must not show somebody who reads anonymously. */
  async function introduce(from: Asker): Promise<void> {
    const key = signInOf(from);
    if (introduced?.key !== key) {
      const done = ask(from, { action: 'anonymous-mode', value: from.anonymous, device });
      introduced = { key, done };
    }
    const own = introduced;
    try {
      await own.done;
    } catch (error) {
      if (introduced === own) introduced = undefined;
      throw error;
    }
  }

  async function askWithRetries(from: Asker, action: ServerAction): Promise<ServerReply> {
    for (const pause of [...PAUSES, undefined]) {
      try {
        return await ask(from, action);
      } catch (error) {
        const busy = error instanceof UserError && error.status === BUSY;
        if (!busy || pause === undefined || !isRepeatable(action.action)) throw error;
        await new Promise<void>((go) => clock.after(pause + random() * CHANCE, go));
        if (isStale(from)) throw error;
      }
    }
    throw new Error('Unreachable');
  }

  return {
    device,
    async request(layerRequest) {
      const from = askerOf(config);
      const isMode = layerRequest.action === 'anonymous-mode';
      if (isSignedIn(from)) await introduce(from);
      refuseStale(from);
      const reply = await askWithRetries(from, isMode ? { ...layerRequest, device } : layerRequest).catch((error) => {
        // Maybe only the answer was lost: the next request tells the server again which mode holds here.
        if (isMode) introduced = undefined;
        if (!isTalk(layerRequest.action)) throw error;
        const busy = error instanceof UserError && error.status === BUSY;
        throw busy ? new UserError(TALKS_AWAY, { status: BUSY, cause: error }) : toldOfTalks(error);
      });
      refuseStale(from);
      const { prefs } = reply;
      if (isRecord(prefs) && typeof prefs.websiteVisible === 'boolean') {
        visible = { key: signInOf(from), value: prefs.websiteVisible };
      }
      return reply;
    },
    websiteVisible: () => (visible?.key === signInOf(config) ? visible.value : undefined),
    last: (action) => parts.ask(askerOf(config), action),
    close() {
      closed = true;
    },
  };
}
