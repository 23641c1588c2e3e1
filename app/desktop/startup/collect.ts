// All requests and all fields of the state, from everybody who brings some. What nobody brings doesn't compile.

import { settingsRequests } from '../settings/open.ts';
import { settingsState } from '../settings/settings-state.ts';
import { type CallHandler, createCalls } from '../windows/gate.ts';
import { appRequests } from '../windows/open.ts';
import type { StateSource } from '../windows/snapshot.ts';
import { savedCopies } from '../workspace/open.ts';
import type { App } from './app.ts';
import { appFacts, windowFacts } from './app-facts.ts';

export function openCall(app: App): CallHandler {
  const call = createCalls({
    ...appRequests(app),
    ...app.sentWords.requests,
    ...savedCopies(app),
    ...settingsRequests(app),
    ...app.saveDrafts.requests,
    ...app.account.requests,
    ...app.browsers.requests,
    ...app.chat.requests,
    ...app.console.requests,
    ...app.layers.requests,
    ...app.support.requests,
    ...app.turns.requests,
    ...app.updates.requests,
    ...app.usage.requests,
    ...app.website.requests,
    ...app.workspace.requests,
  });
  return app.sentWords.follow(call);
}

export const openStateSource = (app: App): StateSource => ({
  state: () => ({
    ...appFacts(app),
    ...settingsState(app.config, app.profiles.key(), app.chat.hidden().list()),
    ...app.account.state(),
    ...app.browsers.state(),
    ...app.chat.state(),
    ...app.layers.state(),
    ...app.sentWords.state(),
    ...app.support.state(),
    ...app.updates.state(),
    ...app.workspace.state(),
  }),
  stateFor: (key) => ({ ...windowFacts(app, key), ...app.chat.stateFor(key), ...app.layers.stateFor(key) }),
});
