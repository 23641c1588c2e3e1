// Links to films, music and pictures, as this app's pages show them.

import { createMediaLinks } from '../../../page/media-links.ts';
import { parseTarget } from '../../../shared/addresses/share-target.ts';
import { closeDialogsBehind } from '../ground/close-dialogs-behind.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';

/** What stands in Tivora opens there, all else in the user's own browser. */
export function openLink(address: string): void {
  const target = parseTarget(address);
  if (!target) return void requestOrTell('open-share-service', address);
  const leave = closeDialogsBehind();
  const toProfile = target.type === 'public-share' && /user|profile/.test(target.kind);
  void requestOrTell('open-link', address).then((opened) => {
    // Another profile opens above the one in which the link stands, and all else behind it.
    if (opened && !toProfile && !opened.behind) leave();
  });
}

export const mediaLinks = createMediaLinks({
  server: () => appState()?.config.serverUrl,
  mediaURL: (file) => window.Tivora.mediaURL(file),
  open: openLink,
});

/** What a message list needs to show links. */
export const linksInList = { openLink, below: mediaLinks.previews };
