// Giving links away and inviting friends, from inside the app.

import type { HostApp } from '../../../page/sharing/handing-over.ts';
import { copyText } from '../../../page/sharing/handing-over.ts';
import { type InvitationParts, joinTitle, openInvitations } from '../../../page/sharing/invitations.ts';
import { openShare, type ShareChoices } from '../../../page/sharing/share-dialog.ts';
import { createShareOptions } from '../../../page/sharing/share-options.ts';
import { locale, t } from '../../../page/texts.ts';
import { JOIN_PAGE, ourWords } from '../../../shared/account/invitation-text.ts';
import { request } from '../ground/bridge.ts';
import { closeForNextAuthor } from '../ground/close-with-account.ts';
import { committed } from '../ground/drafts.ts';
import { keepWords } from '../ground/kept-words.ts';
import { appState } from '../ground/state.ts';

const hostApp: HostApp = {
  open: (address) => request('open-share-service', address),
  copy: (text) => request('copy-share-text', text),
};
/** The web app has no main process to open and copy for it: the browser that it runs in does both. */
const app = () => (appState()?.capabilities.platform === 'web' ? undefined : hostApp);

export const TivoraInvitations = {
  open(parts: Omit<InvitationParts, 'from'>) {
    const dialog = openInvitations(app, {
      ...parts,
      from: appState()?.account?.username ?? '',
      async send(invitation) {
        const answer = await parts.send(invitation);
        if (answer.ok) committed(dialog.element);
        return answer;
      },
    });
    Object.assign(dialog.element.dataset, { editor: '', draftTitle: t('Freunde einladen') });
    // Anyone who agreed once did so for these addresses.
    keepWords(dialog, 'invitations', (field) => field !== 'consent');
    closeForNextAuthor(dialog);
    return dialog;
  },
  share: (url: string, title: string, choices?: ShareChoices) => openShare(app, url, title, choices),
  socialOptions: (url = JOIN_PAGE, title = joinTitle()) => createShareOptions(app, url, title),
  copyText: (url: string, title = '', includeTitle = false) => copyText(app, url, title, includeTitle),
  get defaultMessage() {
    return ourWords(locale());
  },
};
