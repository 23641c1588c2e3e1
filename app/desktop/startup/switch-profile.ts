// Somebody else is at this computer now, or nobody who is signed in.
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { isInOwnWindow, isInSight } from '../windows/open.ts';
import type { App } from './app.ts';

/**
 * All areas turn to the profile that belongs to the present server and account, in this order and in one turn: no
 * window ever sees half of it. Afterwards the app stands as if it had just been started with that profile.
 */
export function switchProfile(app: App, end?: SignInEnd): void {
  const wasInSight = isInSight(app);
  const wasInOwnWindow = isInOwnWindow(app);
  app.console.giveUp();
  app.browsers.profileChanged();
  app.website.profileChanged();
  const guest = app.config.profileOwner?.account ? undefined : app.profiles.key();
  app.profiles.switch(end);
  app.draftsAlong.changed(guest, app.profiles.key());
  app.workspace.windows.giveUp();
  app.layers.windows.giveUp();
  app.chat.profileChanged();
  app.layers.accountChanged();
  app.layers.firstPosts.profileChanged();
  app.layers.embedded.profileChanged();
  app.save.quietly();
  app.appWindows.renew();
  // The window in which somebody worked goes. The main one, which may be hidden, tells why.
  if (wasInOwnWindow) app.front.main();
  app.workspace.restore(wasInSight);
}
