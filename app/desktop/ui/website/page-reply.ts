// What is said of a page that was opened, besides its address.
import { t } from '../../../page/texts.ts';
import type { SiteMode } from './site-view.ts';

/** Whether only the page's Second Layer was opened, because the chats are off. */
export const hasChatsOff = (reply: object): boolean => 'chatDisabled' in reply && reply.chatDisabled === true;

/** Whether nobody could say that there is such a website. */
export const isUnconfirmed = (reply: object): boolean =>
  'websiteUnconfirmed' in reply && reply.websiteUnconfirmed === true;

/** `isNative`: the window itself shows websites. */
export function unconfirmedHint(view: SiteMode, isNative: boolean): string {
  const opened = view === 'chat' ? t('Der Webseiten-Chat ist geöffnet.') : t('Der Second Layer ist geöffnet.');
  const website = isNative
    ? t('Falls die Webseite nicht angezeigt wird, kannst du sie über den Pfeil im Browser öffnen.')
    : t('Die Webseite kannst du über „Webseite“ im Browser öffnen.');
  return `${opened} ${website}`;
}
