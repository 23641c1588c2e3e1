// Links to films, music and pictures, as this app's pages show them.

import { createMediaLinks } from '../../../page/media-links.ts';
import { parseTarget } from '../../../shared/addresses/share-target.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { appState } from '../ground/state.ts';

/** What stands in Tivora opens there, all else in the user's own browser. */
export const openLink = (address: string): void =>
  void requestOrTell(parseTarget(address) ? 'open-link' : 'open-share-service', address);

export const mediaLinks = createMediaLinks({
  server: () => appState()?.config.serverUrl,
  mediaURL: (file) => window.Tivora.mediaURL(file),
  open: openLink,
});

/** What a message list needs for them. */
export const linksInList = { openLink, below: mediaLinks.previews };
