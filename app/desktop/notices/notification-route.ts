// Where the click on a notification leads.
import type { NotificationTarget } from '../../shared/notices/notification-link.ts';

export interface NotificationPlaces {
  /** The signed-in account's id. */
  account(): string | undefined;
  showMain(): void;
  setError(text: string): void;
  focusOperatorMessage(id: string): void;
  openUpdates(): void;
  openCommunity(): void;
  openConversation(id: string): void;
  /** The list of what people want from the member. */
  openNews(): void;
  openProfile(id: string): void;
  openLayer(id: string, item: string, comment?: string): void;
}

const OTHER_ACCOUNT = 'Diese Meldung gehört zu einem anderen Konto. Bitte mit diesem Konto anmelden.';

export function notificationRoute(
  { type, id, item, comment, owner }: NotificationTarget,
  places: NotificationPlaces,
): void {
  // Judged at the click: somebody else may have signed in since the notification came.
  if (owner && owner !== places.account()) {
    places.showMain();
    places.setError(OTHER_ACCOUNT);
    return;
  }
  switch (type) {
    case 'operator':
      places.showMain();
      places.focusOperatorMessage(id);
      break;
    case 'updates':
      places.showMain();
      places.openUpdates();
      break;
    case 'global':
      places.openCommunity();
      break;
    case 'messages':
      places.openConversation(id);
      break;
    case 'news':
      places.showMain();
      places.openNews();
      break;
    case 'profile':
      places.showMain();
      places.openProfile(id);
      break;
    case 'layer':
      places.openLayer(id, item, comment);
      places.showMain();
  }
}
